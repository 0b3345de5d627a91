import { Math2 } from '../../../foundation/geometry/numbers.ts';
import { GuidD } from '../../../foundation/guid.ts';
import type { Settings } from '../../../foundation/settings.ts';
import { copyOf, fromJson, newRecord } from '../../records/schema.ts';
import {
  type DMapStyle,
  type DStyleLibrary,
  mapStyleSchema,
  styleLibrarySchema,
} from '../../records/styleRecords.ts';

/** The number of the style that new maps have unless the settings name another. */
const USUAL_STYLE = 27;

/** The built-in map styles, handed in by the page as a plain object. Maps get copies of them. */
export class GlobalStyleLibrary {
  private readonly library: DStyleLibrary;

  constructor(
    data: unknown,
    private readonly settings: Settings,
    /** Addresses of previews by the identifier of the style. All others are beside the built-in pictures. */
    private readonly pictures: Readonly<Record<string, string>> = {},
  ) {
    this.library = fromJson(styleLibrarySchema, data ?? {});
  }

  private get styles(): readonly DMapStyle[] {
    return this.library.mapStyles;
  }

  get guid(): GuidD {
    return this.library.guid ?? GuidD.empty;
  }

  /** For other programs: new maps go by `startStyle`. */
  get defaultStyleId(): GuidD {
    return this.library.defaultStyleId ?? GuidD.empty;
  }

  /** The whole library, for hosts and other programs that list or store it. */
  getDB(): DStyleLibrary {
    return copyOf(styleLibrarySchema, this.library);
  }

  /** The style by its place in the library, if there is one. */
  getStyle(number: number): DMapStyle | undefined {
    const style = this.styles[number];
    return style && copyOf(mapStyleSchema, style);
  }

  /** For hosts and other programs. */
  randomStyle(): DMapStyle | undefined {
    return this.getStyle(Math2.randomLTInt(this.styles.length));
  }

  /** The style of new maps. If the settings have a number that no style has, it is corrected there, too. */
  startStyle(): DMapStyle {
    const { settings } = this;
    if (!this.styles[settings.defaultMapStyle]) settings.defaultMapStyle = USUAL_STYLE;
    return this.getStyle(settings.defaultMapStyle) ?? newRecord(mapStyleSchema);
  }

  /** The identifier of the style of that name, in any letter case; empty when there is none. */
  nameToGuid(name: string): GuidD {
    const lower = name.toLowerCase();
    return this.styles.find((style) => style.name?.toLowerCase() === lower)?.guid ?? GuidD.empty;
  }

  /** As other programs number the styles: the first one is 1. */
  intToGuid(number: number): GuidD {
    return this.styles[number - 1]?.guid ?? GuidD.empty;
  }

  /** For the page's panel, in the order of their numbers. */
  getStyles(): { name: string; value: string; path: string }[] {
    return this.styles.map(({ name = '', guid = GuidD.empty }) => {
      const path = this.pictures[guid] ?? `${this.settings.globalUri}ui/themes/${guid}.png`;
      return { name, value: guid, path };
    });
  }
}
