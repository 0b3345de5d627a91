import type { RectF } from '../foundation/rect.ts';
import type { PMapDocument } from '../model/live/map.ts';
import { type MapPicture, mostRenewed } from './mapPicture.ts';
import { pictureOf } from './painter.ts';
import { Touched } from './touched.ts';

export interface Renewed {
  readonly picture: MapPicture;
  /** Where it looks otherwise than in the last frame, in map units; nothing when that may be everywhere. */
  readonly areas: readonly RectF[] | undefined;
}

/** In page pixels: nobody sees a line that has moved by less. Only single pixels along it look a little otherwise. */
const UNSEEN = 0.06;

/** The picture of the map that is shown. It follows what the map's journal tells, and is made anew where that can't tell. */
export class CurrentPicture {
  #picture: MapPicture | undefined;
  #map: PMapDocument | undefined;
  #hadShadows = false;
  #ground: object | undefined;
  /** What the last frame showed otherwise than the map had it. */
  #passed = new Touched();

  /** Something may look otherwise that no journal tells of. */
  forget(): void {
    this.#picture = undefined;
  }

  /** `shown` is what this frame shows otherwise than the map has it. `scale` are page pixels for a map unit. */
  of(map: PMapDocument, shown: Touched, scale: number): Renewed {
    const hasShadows = !map.ports.frames.skipShadow;
    // Texts take a colour that can be read on the picture behind the map.
    const ground = map.backgroundImage.picture;
    const isSame = this.#map === map && this.#hadShadows === hasShadows && this.#ground === ground;
    const latest = map.journal.takeLatest();
    // Nobody needs to know which of thousands have changed.
    const isNearlyAll = latest?.some(({ boxes }) => boxes.size > mostRenewed(map));
    const picture = isSame && latest && !isNearlyAll ? this.#picture : undefined;
    const touched = new Touched(picture ? latest : []);
    touched.join(this.#passed);
    touched.join(shown);
    this.#passed = shown;
    const areas = picture?.renew(touched, UNSEEN / scale);
    if (!picture || !areas) this.#picture = pictureOf(map);
    this.#map = map;
    this.#hadShadows = hasShadows;
    this.#ground = ground;
    // Lines and outlines have been brought up to date meanwhile.
    map.journal.takeLatest();
    return { picture: this.#picture ?? pictureOf(map), areas };
  }

  /** While only the view moves, nobody needs to look at the map. */
  asItIs(map: PMapDocument, scale: number): Renewed | undefined {
    if (this.#map !== map || !this.#picture) return undefined;
    this.#picture.lookCloser(UNSEEN / scale);
    return { picture: this.#picture, areas: [] };
  }
}
