/** Lists of text processors that write them as paragraphs: the bullet or number is text, and the level is in the style. */
import { make } from '../../dom.ts';
import { copyInline, nodesIn } from './inline.ts';

const LEVEL = /mso-list:\s*l\d+\s+level(\d)/i;
const SIGN = '[style*="mso-list:Ignore" i], [style*="mso-list: Ignore" i]';

interface Item {
  /** From 1. */
  readonly level: number;
  /** The bullet or number before the text. */
  readonly sign: string;
  readonly content: Node[];
}

export function itemOf(element: HTMLElement): Item | undefined {
  const level = LEVEL.exec(element.getAttribute('style') ?? '')?.[1];
  if (!level) return undefined;
  const mark = element.querySelector(SIGN);
  mark?.remove();
  const sign = mark?.textContent.trim().replace(/\s+/g, ' ') ?? '';
  const content = nodesIn(element).flatMap((node) => copyInline(node, false));
  // Lists in HTML have no numbers such as "2.1", "A.1" or "Art. 5", so these become a part of the text.
  if (/\w\W+\w/.test(sign)) content.unshift(new Text(`${sign} `));
  return { level: Number(level), sign, content };
}

/** Makes lists of the items that `itemOf` finds. Items that follow each other are in the same list. */
export class WordLists {
  #open: { readonly level: number; readonly list: HTMLElement }[] = [];

  constructor(private readonly target: HTMLElement) {}

  add({ level, sign, content }: Item): void {
    this.#open = this.#open.filter((outer) => outer.level <= level);
    if (this.#open.at(-1)?.level !== level) this.#begin(level, sign);
    this.#open.at(-1)?.list.append(make('li', '', ...content));
  }

  end(): void {
    this.#open = [];
  }

  #begin(level: number, sign: string): void {
    const [number] = /^\w{1,4}(?=[.)]\W*$)/.exec(sign) ?? [];
    const list = number ? make('ol') : make('ul');
    if (list instanceof HTMLOListElement && Number(number) > 1) list.start = Number(number);
    (this.#open.at(-1)?.list.lastElementChild ?? this.target).append(list);
    this.#open.push({ level, list });
  }
}
