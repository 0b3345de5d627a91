/** Searches for pictures at external services, for the page's panel. Services without an address in the settings are skipped. */
import type { Settings } from '../../foundation/settings.ts';
import {
  asList,
  asNumber,
  asRecord,
  asText,
  type JsonRecord,
  parseJsonp,
} from '../../foundation/texts/json.ts';

export interface FoundPhotos {
  /** How many pages of results there are. */
  readonly pages: number;
  readonly photos: readonly FoundPhoto[];
}

export interface FoundPhoto {
  /** Web addresses of the picture, small and large. */
  readonly thumb: string;
  readonly normal: string;
  readonly title: string;
}

export interface ImageProvider {
  /** Requests one page of so many results. */
  (amount: number, page: number, search: string): Promise<unknown>;
  /** Reads the service's answer. Returns undefined when it cannot be used. */
  model(result: unknown, amount: number): FoundPhotos | undefined;
}

export type SearchSettings = Pick<
  Settings,
  'clipArtSearchUrl' | 'photoSearchUrl' | 'photoSearchKey' | 'photoPictureHost'
>;

type Query = Readonly<Record<string, string | number>>;

async function ask(address: string, query: Query): Promise<unknown> {
  if (!address) return undefined;
  const url = new URL(address, location.href);
  for (const [name, value] of Object.entries(query)) url.searchParams.set(name, String(value));
  const response = await fetch(url, { credentials: 'omit', referrerPolicy: 'no-referrer' });
  return response.ok ? parseJsonp(await response.text()) : undefined;
}

/** Returns no photo unless both addresses are web addresses. */
function photo(thumb: unknown, normal: unknown, title: unknown): FoundPhoto[] {
  const [small, large] = [asText(thumb) ?? '', asText(normal) ?? ''];
  const isWeb = [small, large].every((address) => /^https?:\/\//i.test(address));
  return isWeb ? [{ thumb: small, normal: large, title: asText(title) ?? '' }] : [];
}

const pagesOf = ({ pages }: JsonRecord) => asNumber(Number(pages)) ?? 0;

/** `openclipart` for drawings, `flickr` for photos: by these names hosts and the page's list of providers know them. */
export function imageSearch(settings: SearchSettings) {
  const baseUrl = ({ farm, server, id, secret }: JsonRecord) =>
    `https://farm${farm}.${settings.photoPictureHost}/${server}/${id}_${secret}`;

  const openclipart: ImageProvider = Object.assign(
    (amount: number, page: number, query: string) => ask(settings.clipArtSearchUrl, { amount, page, query }),
    {
      model(result: unknown) {
        const { info, payload } = asRecord(result) ?? {};
        const about = asRecord(info);
        if (!about || !payload) return undefined;
        const photos = asList(payload).flatMap((value) => {
          const { svg, title } = asRecord(value) ?? {};
          const { png_thumb, png_full_lossy } = asRecord(svg) ?? {};
          return photo(png_thumb, png_full_lossy, title);
        });
        return { pages: pagesOf(about), photos };
      },
    },
  );

  const flickr: ImageProvider & { baseUrl: typeof baseUrl } = Object.assign(
    (per_page: number, page: number, text: string) => {
      const { photoSearchUrl, photoSearchKey: api_key } = settings;
      const query = { format: 'json', method: 'flickr.photos.search', api_key, text, per_page, page };
      return ask(api_key && photoSearchUrl, query);
    },
    {
      baseUrl,
      model(result: unknown) {
        const found = asRecord(asRecord(result)?.photos);
        if (!found) return undefined;
        const photos = asList(found.photo).flatMap((value) => {
          const record = asRecord(value) ?? {};
          // Called as a property, since a host may replace `baseUrl`.
          const address = flickr.baseUrl(record);
          return photo(`${address}_s.jpg`, `${address}_c.jpg`, record.title);
        });
        return { pages: pagesOf(found), photos };
      },
    },
  );
  return { openclipart, flickr };
}
