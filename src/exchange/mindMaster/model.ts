/** The parts of a MindMaster document that a map can hold. What is missing or of another type is absent. */

type Reader<T> = (json: unknown) => T | undefined;
type RecordOf<R extends Readonly<Record<string, Reader<unknown>>>> = {
  readonly [Name in keyof R]: ReturnType<R[Name]>;
};

function record<R extends Readonly<Record<string, Reader<unknown>>>>(readers: R): Reader<RecordOf<R>> {
  return (json) => {
    if (typeof json !== 'object' || json === null) return undefined;
    const members = Object.entries(readers).map(([name, read]) => [name, read(Reflect.get(json, name))]);
    // Each reader answers the type of its member.
    return Object.fromEntries(members) as RecordOf<R>;
  };
}

const text: Reader<string> = (json) =>
  typeof json === 'string' || typeof json === 'number' ? String(json) : undefined;
const number: Reader<number> = (json) => (typeof json === 'number' ? json : undefined);
const flag: Reader<boolean> = (json) => (typeof json === 'boolean' ? json : undefined);
const list: Reader<readonly unknown[]> = (json) => (Array.isArray(json) ? json : undefined);

const readStyle = record({
  fontSize: number,
  boxStyle: number,
  color: text,
  backgroundColor: text,
  borderColor: text,
  bold: flag,
  italic: flag,
  borderWidth: number,
});

const readBoundary = record({
  shape: number,
  fill_color: text,
  fill_opacity: text,
  stroke_color: text,
  stroke_width: number,
  stroke_style: number,
  stroke_opacity: text,
});

const readTheme = record({
  root_style: readStyle,
  root_children_style: readStyle,
  nodes_style: readStyle,
  background_color: text,
  line_color: text,
  background_image: record({ filename: text }),
});

/** Its subtopics are read one after the other, since documents may be deeper than calls can nest. */
export const readTopic = record({
  id: text,
  title: text,
  pos: list,
  floating: flag,
  icon: list,
  style: readStyle,
  note: text,
  link: text,
  image: record({ image_file_id: text }),
  children: list,
  boundary: readBoundary,
});

export const readMap = record({ root: readTopic, connections: list, images: list, theme: readTheme });
export const readConnection = record({ from_id: text, to_id: text, color: text, label: text });
export const readImageFile = record({ id: text, filename: text });

export type MMMap = RecordOfReader<typeof readMap>;
export type MMTopic = RecordOfReader<typeof readTopic>;
export type MMStyle = RecordOfReader<typeof readStyle>;
export type MMBoundary = RecordOfReader<typeof readBoundary>;
export type MMTheme = RecordOfReader<typeof readTheme>;
type RecordOfReader<R extends Reader<unknown>> = NonNullable<ReturnType<R>>;
