import type { Rect } from '../../foundation/geometry/rect.ts';
import type { MindMap } from '../../model/live/map.ts';
import { type MapPicture, mostRenewed } from './mapPicture.ts';
import { mapPictureOf } from './painter.ts';
import { Touched } from './touched.ts';

export interface PictureUpdate {
  readonly picture: MapPicture;
  /** The areas that look different from the last frame, in map units; undefined if everything may. */
  readonly areas: readonly Rect[] | undefined;
}

/** In page pixels: a line that has moved by less isn't redrawn, since the difference can't be seen. */
const MIN_VISIBLE = 0.06;

/** Keeps the picture of the shown map: updates it by the map's journal, or rebuilds it if the journal can't tell the changes. */
export class CurrentPicture {
  #picture: MapPicture | undefined;
  #map: MindMap | undefined;
  #hadShadows = false;
  #ground: object | undefined;
  /** What the last frame showed differently from the map's real state, during an animation. */
  #shownLastFrame = new Touched();

  /** Makes the next frame rebuild the picture, after a change that isn't in the journal. */
  invalidate(): void {
    this.#picture = undefined;
  }

  /** `shown` is what this frame shows differently from the map's real state. `scale` is page pixels per map unit. */
  update(map: MindMap, shown: Touched, scale: number): PictureUpdate {
    const hasShadows = !map.ports.frames.skipShadow;
    // The background picture counts, since texts take a colour that can be read on it.
    const ground = map.backgroundImage.picture;
    const isSame = this.#map === map && this.#hadShadows === hasShadows && this.#ground === ground;
    const latest = map.journal.takeLatest();
    // With so many changes, a new picture is faster than an update.
    const isNearlyAll = latest?.some(({ boxes }) => boxes.size > mostRenewed(map));
    const picture = isSame && latest && !isNearlyAll ? this.#picture : undefined;
    const touched = new Touched(picture ? latest : []);
    touched.join(this.#shownLastFrame);
    touched.join(shown);
    this.#shownLastFrame = shown;
    const areas = picture?.renew(touched, MIN_VISIBLE / scale);
    if (!picture || !areas) this.#picture = mapPictureOf(map);
    this.#map = map;
    this.#hadShadows = hasShadows;
    this.#ground = ground;
    // Discards the changes that the update itself has made by recalculating lines and boundaries.
    map.journal.takeLatest();
    return { picture: this.#picture ?? mapPictureOf(map), areas };
  }

  /** For frames in which only the view has moved: returns the picture without reading the map. */
  unchanged(map: MindMap, scale: number): PictureUpdate | undefined {
    if (this.#map !== map || !this.#picture) return undefined;
    this.#picture.renewMovedTies(MIN_VISIBLE / scale);
    return { picture: this.#picture, areas: [] };
  }
}
