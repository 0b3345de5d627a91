import { finishIcons, type TopicIcon } from '../model/live/commands/icons.ts';
import { showTopicImages } from '../model/live/commands/topicImages.ts';
import type { MapItem } from '../model/live/item.ts';
import type { PTopic } from '../model/live/items/topic.ts';
import type { PMapDocument } from '../model/live/map.ts';
import type { PImage } from '../model/live/pictures/resources.ts';
import { selectionRemove } from '../model/live/selection.ts';
import { TRAnimateEnum } from '../model/properties/editEnums.ts';
import { TRMainNameEnum, toAnimateType } from '../model/properties/edits.ts';
import { animateAlphaIn, animateAlphaOutEnd } from '../presentation/liveliness/fades.ts';
import type { FrameLoop } from '../presentation/liveliness/frameLoop.ts';
import {
  type ColorChange,
  type FADING_LAYERS,
  multiAnimateColor,
  multiAnimatePosition,
  multiFadeOutFadeInAnimate,
  type PositionChange,
  registerAnimateColor,
  registerAnimateFadeOutFadeIn,
  registerAnimatePosition,
} from '../presentation/liveliness/itemAnimations.ts';
import { removeItem } from './removeItem.ts';

/** The animations that change items while these are faded out, with the layers that fade. */
const FADES: Partial<Record<TRAnimateEnum, keyof typeof FADING_LAYERS>> = {
  [TRAnimateEnum.fadeOutFadeIn]: 'all',
  [TRAnimateEnum.fadeOutFadeIn_01000]: 'tie',
  [TRAnimateEnum.fadeOutFadeIn_00110]: 'outline',
  [TRAnimateEnum.fadeOutFadeIn_00001]: 'text',
};
export const isFade = (animation: TRAnimateEnum): boolean => FADES[animation] !== undefined;

/** They change formats of all kinds, so no single animation fits. */
const CLEARS_FORMATS: ReadonlySet<number> = new Set([
  TRMainNameEnum.method_Clear_TextNode_TextFormating,
  TRMainNameEnum.method_Revise_TextNode_TextFormating,
  TRMainNameEnum.method_Clear_Selected_Formats,
  TRMainNameEnum.method_Revise_Selected_Formats,
]);

/**
 * One record on its way into the map. Its actions change items at once, or leave the change to the one animation that
 * closes the record and shows all items together.
 */
export class Replay {
  readonly loop: FrameLoop;
  /** Somebody else made the edit, or nothing fits to show it: every change is made at once. */
  readonly isImmediate: boolean;
  readonly removedIcons: TopicIcon[] = [];
  readonly addedIcons: TopicIcon[] = [];
  readonly images = new Map<PTopic, PImage>();
  readonly #animation: TRAnimateEnum;
  readonly #shown = new Set<MapItem>();
  #settlings: (() => void)[] | undefined = [];

  constructor(
    readonly map: PMapDocument,
    readonly kind: number,
    isForeign: boolean,
    /** Puts items that have come back to their old places among their siblings. */
    readonly restoreOrder: () => void,
  ) {
    this.loop = map.ports.frames;
    this.isImmediate = isForeign || CLEARS_FORMATS.has(kind);
    this.#animation = toAnimateType(kind);
  }

  /** A created item fades in with the others of its record, else on its own. */
  create(item: MapItem): void {
    if (this.#animation === TRAnimateEnum.alphaIn) this.#shown.add(item);
    else if (!this.isImmediate) animateAlphaIn(this.loop, [item]);
  }

  /** A restored item fades in with the others of its record, else it is just there again. */
  restore(item: MapItem): void {
    if (this.#animation === TRAnimateEnum.alphaIn) this.#shown.add(item);
  }

  /** The item fades out with the others of its record, else it goes at once. */
  delete(item: MapItem): void {
    selectionRemove(this.map, item);
    if (this.#animation === TRAnimateEnum.alphaOut && !this.isImmediate) this.#shown.add(item);
    else removeItem(item);
  }

  /** The item fades out with the others of its record, else on its own. */
  deleteCreated(item: MapItem): void {
    if (this.#animation === TRAnimateEnum.alphaOut || this.isImmediate) {
      this.delete(item);
      return;
    }
    selectionRemove(this.map, item);
    animateAlphaOutEnd(this.loop, [item], () => removeItem(item));
  }

  /** The change is made while the item is faded out; others may fade along. */
  changeInFade(item: MapItem, change: () => void, alongside: Iterable<MapItem> = []): void {
    if (isFade(this.#animation)) for (const faded of [item, ...alongside]) this.#shown.add(faded);
    if (isFade(this.#animation) && !this.isImmediate) registerAnimateFadeOutFadeIn(item, change);
    else change();
  }

  recolor(item: MapItem, change: ColorChange & { onEnd(): void }): void {
    if (this.isImmediate || this.#animation !== TRAnimateEnum.color) {
      change.onEnd();
      return;
    }
    registerAnimateColor(item, change);
    this.#shown.add(item);
  }

  move(topic: PTopic, change: PositionChange): void {
    if (this.isImmediate || this.#animation !== TRAnimateEnum.position) {
      change.update(change.to);
      return;
    }
    registerAnimatePosition(topic, change);
    this.#shown.add(topic);
  }

  /** Work that needs all values of the record in place, such as computing automatic ones. */
  settle(work: () => void): void {
    if (this.#settlings) this.#settlings.push(work);
    else work();
  }

  /** All actions have been applied. */
  close(): void {
    const settlings = this.#settlings ?? [];
    this.#settlings = undefined;
    for (const work of settlings) work();
    this.restoreOrder();
    this.map.needsRender();
    const animate = !this.isImmediate;
    const { removedIcons: removing, addedIcons: adding, restoreOrder: exchanged } = this;
    if (removing.length + adding.length > 0) finishIcons(this.map, { removing, adding, animate, exchanged });
    if (this.images.size > 0) showTopicImages(this.map, this.images, { animate });
    if (this.#shown.size > 0) this.#animate([...this.#shown]);
  }

  #animate(items: MapItem[]): void {
    const layers = FADES[this.#animation];
    if (layers) multiFadeOutFadeInAnimate(this.loop, items, layers, this.restoreOrder);
    else if (this.#animation === TRAnimateEnum.alphaIn) animateAlphaIn(this.loop, items);
    else if (this.#animation === TRAnimateEnum.color) multiAnimateColor(this.loop, items);
    else if (this.#animation === TRAnimateEnum.position) multiAnimatePosition(this.loop, items);
    else animateAlphaOutEnd(this.loop, items, () => items.forEach(removeItem));
  }
}
