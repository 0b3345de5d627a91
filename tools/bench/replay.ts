/** Records the canvas calls of a picture and repeats them: what they cost without the program around them. */
type Call = (context: CanvasRenderingContext2D, args: readonly unknown[]) => void;

interface Recorded {
  call: Call;
  args: readonly unknown[];
}

const calls = new Map<string, Call>();

/** Direct code for each kind of call, so that looking it up by name does not count as drawing. */
function compiled(code: string): Call {
  const known = calls.get(code);
  if (known) return known;
  // A function made from its text cannot tell its type.
  const call = new Function('context', 'args', `context.${code}`) as Call;
  calls.set(code, call);
  return call;
}

const argumentList = (count: number) => Array.from({ length: count }, (_, i) => `args[${i}]`).join();

/** Draws on the context as it is, and remembers every call and setting. */
export function recordOn(context: CanvasRenderingContext2D): {
  context: CanvasRenderingContext2D;
  calls: readonly Recorded[];
} {
  const recorded: Recorded[] = [];
  const recorder = new Proxy(context, {
    get(target, name) {
      const member: unknown = Reflect.get(target, name, target);
      if (typeof member !== 'function') return member;
      return (...args: unknown[]) => {
        recorded.push({ call: compiled(`${String(name)}(${argumentList(args.length)})`), args });
        return Reflect.apply(member, target, args);
      };
    },
    set(target, name, value) {
      recorded.push({ call: compiled(`${String(name)} = args[0]`), args: [value] });
      return Reflect.set(target, name, value, target);
    },
  });
  return { context: recorder, calls: recorded };
}

export function replay(context: CanvasRenderingContext2D, recorded: readonly Recorded[]): void {
  for (const { call, args } of recorded) call(context, args);
}
