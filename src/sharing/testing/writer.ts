/** Simulates people who write on a shared map at the same time, and notes which of their words may be missing at the end. */
import { mergeNotes } from '../../foundation/texts/mergeNotes.ts';
import type { SeededRandom } from '../../history/testing/draw.ts';
import { clipboard } from '../../model/live/clipboard/clipboard.ts';
import { cutSelected } from '../../model/live/clipboard/copyTree.ts';
import { paste } from '../../model/live/clipboard/paste.ts';
import { changeText } from '../../model/live/commands/changeText.ts';
import { createRelationship } from '../../model/live/commands/createLines.ts';
import { createSubtopic } from '../../model/live/commands/createTopics.ts';
import { deleteSelected } from '../../model/live/commands/deleteSelected.ts';
import { toggleFolded } from '../../model/live/commands/fold.ts';
import { changeLinks, writeNote } from '../../model/live/commands/notesAndLinks.ts';
import { canHangOn, reparentInPlace } from '../../model/live/commands/reparent.ts';
import { edit } from '../../model/live/edit.ts';
import { changeMapStyle } from '../../model/live/formats/mapStyle.ts';
import { isAlive, type MapObject } from '../../model/live/item.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import type { MindMap } from '../../model/live/map.ts';
import { select } from '../../model/live/testing/commands.ts';
import { branchWithCallouts } from '../../model/live/walks.ts';
import { EditKind } from '../../model/properties/edits.ts';
import {
  EMPTY_ROW,
  isSameLink,
  type LinkRow,
  readRows,
  withAddress,
  writeRows,
} from '../../ui/links/linkRows.ts';

export const wordsIn = (html: string): string[] =>
  html
    .replace(/<[^>]*>/g, ' ')
    .split(/\s+/)
    .filter(Boolean);

const linksOf = ({ link }: Topic) => readRows(link.getValue());

/** All words that people have written on a topic, so without its automatic text. */
export function wordsOnTopic(topic: Topic): string[] {
  const { text, note } = topic;
  const links = linksOf(topic).map((row) => row.text);
  return [text.isAutomatic() ? '' : text.getValue(), note.html.getValue(), ...links].flatMap(wordsIn);
}

export function wordsOn({ topics, relationships }: MindMap): Set<string> {
  const labels = relationships.flatMap(({ textNode }) => wordsIn(textNode.text.getValue()));
  return new Set([...topics.flatMap(wordsOnTopic), ...labels]);
}

/** The page that somebody has open. */
export interface OpenPage {
  readonly map: MindMap;
  /** What the person writes on, and the text that stood there when they began. */
  inHand: MapObject | undefined;
  seenText: string | undefined;
  /** Shows what others have changed while the user was busy. */
  endDrag(): void;
}

type Write = (word: string) => void;

const lineWith = (word: string) => `<p>${word}</p>`;

/** Writes a link as the links panel does: the row in which somebody types keeps its link, whatever others do to the list. */
function writeLink(topic: Topic, row: LinkRow, address: string): void {
  const rows = linksOf(topic);
  const index = rows.findIndex((other) => isSameLink(other, row));
  const typed = address ? [withAddress(row, address)] : [];
  changeLinks(topic.map, writeRows(rows.toSpliced(index < 0 ? rows.length : index, 1, ...typed)), [topic]);
}

/** What people may have open while others act. Each returns the function that writes a word when it closes. */
const TOOLS: readonly ((topic: Topic, draw: SeededRandom) => Write)[] = [
  function textBox(topic) {
    return (word) => changeText(topic, word);
  },
  function note(topic) {
    const before = topic.note.html.getValue();
    return (word) => {
      const note = mergeNotes(before + lineWith(word), topic.note.html.getValue(), before);
      writeNote(topic.map, note, topic);
    };
  },
  function links(topic, draw) {
    const row = draw.oneOf([EMPTY_ROW, ...linksOf(topic)]) ?? EMPTY_ROW;
    return (word) => writeLink(topic, row, word);
  },
];

type Act = (topic: Topic, writer: RandomWriter, draw: SeededRandom) => void;

/** Limits an act to small branches, and never takes the central topic. */
const onBranch =
  (act: Act): Act =>
  (topic, writer, draw) => {
    if (!topic.isCentral && branchWithCallouts(topic).length < 4) act(topic, writer, draw);
  };

/** What people can do, each with a random topic. */
const ACTS = {
  open: (topic, writer, draw) => writer.begin(topic, draw),
  text: (topic, writer) => changeText(topic, writer.newWord()),
  topic: (topic, writer) => changeText(createSubtopic(topic), writer.newWord()),
  note: (topic, writer) => writeNote(topic.map, lineWith(writer.newWord()), topic),
  link: (topic, writer) => writeLink(topic, EMPTY_ROW, writer.newWord()),
  unlink(topic, _, draw) {
    const row = draw.oneOf(linksOf(topic));
    if (row) writeLink(topic, row, '');
  },
  nameLine({ map }, writer, draw) {
    const line =
      draw.oneOf(map.relationships) ?? createRelationship(map, map.topics[0], draw.oneOf(map.topics));
    const name = () => line?.textNode.text.editValue(writer.newWord());
    edit(map, EditKind.property_Change_Relation_Text, name);
  },
  fold: (topic) => toggleFolded(topic),
  delete: onBranch((topic) => {
    select(topic.map, topic);
    deleteSelected(topic.map);
  }),
  move: onBranch((topic, _, draw) => {
    const { map } = topic;
    select(map, topic);
    cutSelected(map);
    const target = draw.oneOf(map.topics);
    if (target) select(map, target);
    paste(map);
  }),
  hang: onBranch((topic, _, draw) => {
    const parent = draw.oneOf(topic.map.topics);
    if (parent && topic.parent !== parent && canHangOn(topic, parent)) reparentInPlace(topic, parent);
  }),
  style: ({ map }, _, draw) => changeMapStyle(map, draw.below(28)),
  undo: ({ map }) => map.stack.undo(),
  redo: ({ map }) => map.stack.redo(),
} satisfies Readonly<Record<string, Act>>;

export type ActName = keyof typeof ACTS;

const FREQUENT_ACTS: readonly ActName[] = ['open', 'open', 'text', 'topic', 'note', 'link', 'delete'];
/** All acts. Those by which people disturb each other most are more frequent. */
export const ALL_ACTS: readonly ActName[] = [...FREQUENT_ACTS, ...(Object.keys(ACTS) as ActName[])];

export class RandomWriter {
  openPage: OpenPage | undefined;
  readonly typed = new Set<string>();
  /** Words that may be gone: somebody has deleted them knowingly, or was told of it. */
  readonly known = new Set<string>();
  /** The tool that is open, and how it writes when it closes. */
  #open: { readonly topic: Topic; readonly write: Write } | undefined;
  /** The words on the map when the tool was opened. */
  #seen: ReadonlySet<string> = new Set();
  #clipboard = { ...clipboard };

  constructor(readonly name: string) {}

  newWord(): string {
    const word = `${this.name}${this.typed.size}`;
    this.typed.add(word);
    return word;
  }

  begin(topic: Topic, draw: SeededRandom): void {
    const write = draw.oneOf(TOOLS)?.(topic, draw);
    if (!this.openPage || !write) return;
    this.#open = { topic, write };
    this.#seen = wordsOn(topic.map);
    Object.assign(this.openPage, { inHand: topic, seenText: topic.text.getValue() });
  }

  /** Closes the open tool, which writes a new word. */
  finish(): void {
    const open = this.#open;
    this.#open = undefined;
    if (!this.openPage || !open) return;
    this.#watch(this.#seen, () => isAlive(open.topic) && open.write(this.newWord()));
    this.openPage.inHand = undefined;
    this.openPage.endDrag();
  }

  act(name: ActName, draw: SeededRandom): void {
    this.finish();
    const topic = draw.oneOf(this.openPage?.map.topics ?? []);
    if (topic) this.#watch(wordsOn(topic.map), () => ACTS[name](topic, this, draw));
  }

  /** Runs an own step, and notes the words that it deletes, as far as this person had seen them. */
  #watch(seen: ReadonlySet<string>, work: () => void): void {
    const map = this.openPage?.map;
    if (!map) return;
    Object.assign(clipboard, this.#clipboard);
    const before = wordsOn(map);
    work();
    const after = wordsOn(map);
    for (const word of before) if (!after.has(word) && seen.has(word)) this.known.add(word);
    this.#clipboard = { ...clipboard };
  }
}
