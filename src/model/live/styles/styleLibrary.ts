import { randomBelow } from '../../../foundation/geometry/numbers.ts';
import { Guid } from '../../../foundation/guid.ts';
import type { Settings } from '../../../foundation/settings.ts';
import { copyOf, fromJson, newRecord } from '../../records/schema.ts';
import {
  type MapStyleRecord,
  mapStyleSchema,
  type StyleLibraryRecord,
  styleLibrarySchema,
} from '../../records/styleRecords.ts';

/** The number of the style that new maps have unless the settings name another. */
const USUAL_STYLE = 27;

/** The built-in map styles, handed in by the page as a plain object. Maps get copies of them. */
export class GlobalStyleLibrary {
  readonly #library: StyleLibraryRecord;

  constructor(
    data: unknown,
    private readonly settings: Settings,
    /** Addresses of previews by the identifier of the style. All others are beside the built-in pictures. */
    private readonly pictures: Readonly<Record<string, string>> = {},
  ) {
    this.#library = fromJson(styleLibrarySchema, data ?? {});
  }

  get #styles(): readonly MapStyleRecord[] {
    return this.#library.mapStyles;
  }

  get guid(): Guid {
    return this.#library.guid ?? Guid.empty;
  }

  /** As the library says. New maps go by `startStyle`. */
  get defaultStyleId(): Guid {
    return this.#library.defaultStyleId ?? Guid.empty;
  }

  /** A copy of the whole library. */
  toRecord(): StyleLibraryRecord {
    return copyOf(styleLibrarySchema, this.#library);
  }

  /** The style by its place in the library, if there is one. */
  getStyle(number: number): MapStyleRecord | undefined {
    const style = this.#styles[number];
    return style && copyOf(mapStyleSchema, style);
  }

  randomStyle(): MapStyleRecord | undefined {
    return this.getStyle(randomBelow(this.#styles.length));
  }

  /** The style of new maps. If the settings have a number that no style has, it is corrected there, too. */
  startStyle(): MapStyleRecord {
    const { settings } = this;
    if (!this.#styles[settings.defaultMapStyle]) settings.defaultMapStyle = USUAL_STYLE;
    return this.getStyle(settings.defaultMapStyle) ?? newRecord(mapStyleSchema);
  }

  /** The identifier of the style of that name, in any letter case; empty when there is none. */
  styleIdByName(name: string): Guid {
    const lower = name.toLowerCase();
    return this.#styles.find((style) => style.name?.toLowerCase() === lower)?.guid ?? Guid.empty;
  }

  /** The first style has the number 1. */
  styleIdByNumber(number: number): Guid {
    return this.#styles[number - 1]?.guid ?? Guid.empty;
  }

  /** For the page's panel, in the order of their numbers. */
  getStyles(): { name: string; value: string; path: string }[] {
    return this.#styles.map(({ name = '', guid = Guid.empty }) => {
      const path = this.pictures[guid] ?? `${this.settings.globalUri}ui/themes/${guid}.png`;
      return { name, value: guid, path };
    });
  }
}
