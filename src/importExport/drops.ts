/** Adds what is dropped on the map, such as files and links, to the topic under the pointer, or as new topics. */
import { type MapPoint, Point, Size } from '../foundation/geometry/point.ts';
import { Rect } from '../foundation/geometry/rect.ts';
import { group } from '../model/live/edit.ts';
import { topicAt } from '../model/live/hitTests.ts';
import { isAlive } from '../model/live/item.ts';
import type { Topic } from '../model/live/items/topic.ts';
import type { MindMap } from '../model/live/map.ts';
import { setPlaceMark } from '../model/live/overlays.ts';
import type { ImageType } from '../model/properties/enums.ts';
import { hasEnding, IMPORTED } from './formatTable.ts';
import { ImportingContext } from './importingContext.ts';
import { TOPIC_GAP } from './outlines/outlinePlaces.ts';
import type { PictureUploads, StoredPicture } from './pictureUploads.ts';

/** The most notices that one message shows. */
const MAX_NOTICES = 5;

/** Of the mark that shows where a new topic would stand, in map units. */
const MARK_SIZE = new Size(122, 32);

/** A text, an address, the address of a picture, or the Base64 text of a picture file. */
const KINDS = ['text', 'link', 'image', 'imageBlob'] as const;

export interface Dropped {
  readonly kind: (typeof KINDS)[number];
  readonly value: string;
  /** Empty if it is not a picture. */
  readonly imageType: ImageType | '';
  /** The name of a dropped file. If the file is not a picture, `value` is this name, too. */
  readonly fileName?: string | undefined;
  /** Why only the name of a picture was taken. */
  readonly reason?: string;
}

/** The name of a dropped file is added to its event. */
export type DropEvent = DragEvent & { _fileName?: string };

interface DropParts {
  activeMap(): MindMap | null;
  /** Nothing else is going on at the map, it may be edited, and no guided tour is running. */
  isReady(): boolean;
  pointOn(map: MindMap, event: DragEvent): MapPoint;
  readonly uploads: PictureUploads;
  /** Brings what the work adds into sight. */
  showingNew(work: () => void): void;
  endProgress(): void;
  tell(paragraphs: readonly string[]): void;
}

/** Why only the name of this file was taken. */
function hintFor(name: string): string {
  const isOpened = /\.(ovmx|jsonl|html?)$/i.test(name) || IMPORTED.some((format) => hasEnding(name, format));
  if (!isOpened) return 'It is no PNG or JPEG picture.';
  const isRarelyMap = /\.(html?|json)$/i.test(name);
  return `"Open" in the menu makes a map of it${isRarelyMap ? ' if it was exported from one' : ''}.`;
}

/** What one dropped thing puts on a topic. */
interface Content {
  fill(context: ImportingContext): void;
  /** It always becomes a new topic, also when it is dropped on one. */
  readonly isNewTopic?: boolean;
  readonly notice?: string;
}

export function dropHandlers(parts: DropParts) {
  const mapAtHand = () => (parts.isReady() ? parts.activeMap() : null);
  return {
    /** Shows where a new topic would stand, as long as something is dragged over the empty map. */
    onDraggingHandler(event: DragEvent): boolean | undefined {
      const map = mapAtHand();
      if (!map) return undefined;
      const place = event.type === 'dragover' ? parts.pointOn(map, event) : null;
      setPlaceMark(map, place && !topicAt(map, place) ? Rect.at(place, MARK_SIZE) : null);
      return true;
    },

    /** `all` lists everything that was dropped at once, the first included. */
    onDroppedHandler(
      kind: Dropped['kind'],
      value: string,
      imageType: Dropped['imageType'],
      event: DropEvent,
      all: readonly Dropped[] = [{ kind, value, imageType, fileName: event._fileName }],
    ): boolean | undefined {
      const map = mapAtHand();
      if (!map) {
        parts.endProgress();
        return undefined;
      }
      const place = parts.pointOn(map, event);
      setPlaceMark(map, null);
      // Hosts may send kinds of their own.
      if (!KINDS.includes(kind)) return true;
      const target = topicAt(map, place);
      void takeIn(map, all, target, place, parts);
      return true;
    },
  };
}

async function takeIn(
  map: MindMap,
  all: readonly Dropped[],
  target: Topic | null,
  place: MapPoint,
  { activeMap, uploads, showingNew, endProgress, tell }: DropParts,
): Promise<void> {
  const wanted = target ? all.slice(0, 1) : all;
  const contents: Content[] = [];
  // One after the other: uploads at the same time would share a slow connection, and might all time out.
  for (const dropped of wanted) contents.push(await contentOf(dropped, uploads));
  if (wanted.some(({ kind, fileName }) => kind === 'image' || fileName !== undefined)) endProgress();
  // Another map may have been opened meanwhile, or the topic deleted.
  if (activeMap() !== map) return;
  const [first] = contents;
  if (target && isAlive(target) && first && !first.isNewTopic) {
    group(map, () => first.fill(new ImportingContext(map).with(target)));
  } else showingNew(() => addTopics(map, contents, place));
  const notices = contents.flatMap(({ notice }) => notice ?? []);
  if (wanted.length < all.length)
    notices.push(`A topic takes one file: only "${all[0]?.fileName}" was taken.`);
  const others = notices.length - MAX_NOTICES;
  if (others > 1) notices.splice(MAX_NOTICES, others, `The same goes for ${others} other files.`);
  if (notices.length > 0) tell(notices);
}

async function contentOf(
  { kind, value, imageType, fileName, reason }: Dropped,
  uploads: PictureUploads,
): Promise<Content> {
  const asLink = { fill: (context: ImportingContext) => void context.addLink(value) };
  if (kind === 'link') return asLink;
  if (kind === 'text' && fileName === undefined) return { fill: (context) => void context.text(value) };

  const asName = { fill: (context: ImportingContext) => void context.text(fileName), isNewTopic: true };
  if (kind === 'text' || imageType === '') {
    const why = reason ?? hintFor(fileName ?? '');
    return { ...asName, notice: `Only the name of "${fileName}" was added. ${why}` };
  }
  const stored = await (kind === 'image'
    ? uploads.postUrl('images', value)
    : uploads.postBlob('images', value));
  if (!('reason' in stored)) return { fill: (context) => showPicture(context, stored, imageType) };
  return kind === 'image'
    ? { ...asLink, notice: `The picture was added as a link. ${stored.reason}` }
    : { ...asName, notice: `Only the name of "${fileName}" was added. ${stored.reason}` };
}

/** Gives the picture its final size at once, before it has loaded. */
function showPicture(context: ImportingContext, { id, width, height }: StoredPicture, type: ImageType): void {
  context.image(id, type).imageSizeFromText(`${width},${height}`);
}

/** Adds a topic for each content, in one undo step: the first as near to the drop as there is room, the others below it. */
function addTopics(map: MindMap, contents: readonly Content[], place: MapPoint): void {
  group(map, () => {
    let corner = place;
    for (const { fill } of contents) {
      const context = new ImportingContext(map).floating();
      const { topic } = context;
      fill(context);
      if (!topic) continue;
      context.freePosition(corner, corner === place ? undefined : ['down']);
      corner = topic.box.rect.bottomLeft.plus(new Point(0, TOPIC_GAP));
    }
  });
}
