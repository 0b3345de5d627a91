/** A topic's link list: several links in one text, each with an optional description. */
import { Guid } from '../../foundation/guid.ts';
import { parseAddress } from '../../foundation/texts/parseAddress.ts';

const BETWEEN_LINKS = ';';
const BEFORE_DESCRIPTION = '\t';

/** Escapes the separator inside a link. "%3B" counts as a separator too, but "%3b" does not. */
function keepWhole(link: string): string {
  return link.replace(/;|%3B/g, '%3b');
}

/**
 * The address to open. Servers split paths and questions at a ";", but not at its escape. An address that came with the escape
 * gets the ";" as well: nobody can tell any more, and then it is hardly ever read in another way.
 */
export const withoutEscapes = (address: string): string => address.replaceAll('%3b', BETWEEN_LINKS);

/** Links for calls, messages and places. The program that opens them on the device asks the user first. */
export const isForOtherProgram = (address: string): boolean =>
  /^(tel|callto|sips?|facetime(-audio)?|sms(to)?|geo):/i.test(address);

/**
 * The typed path of a file, maybe in quotes, as Windows copies it. Most have got the scheme of a web address, with which browsers
 * would look for a server with the name of the disk or folder.
 */
export const TYPED_PATH = String.raw`(?:https?://)?(?:["']|&quot;)?(?:[a-z]:[\\/]|\\\\|~/|/(?:home|media|mnt|run|Users|Volumes)/)`;
const NO_ADDRESS = new RegExp(String.raw`^(?:[a-z]+://[^/?#]*\s|${TYPED_PATH})`, 'i');

/** Whether a text can be opened as an address. With other texts some browsers throw, and others open an empty page. */
export const isAddress = (text: string): boolean =>
  parseAddress(text) !== undefined && !NO_ADDRESS.test(text);

interface LinkText {
  readonly address: string;
  readonly description: string;
}

/** Splits a list into its links. Each still has its description. */
export const linkParts = (list: string): string[] =>
  list.replaceAll('%3B', BETWEEN_LINKS).split(BETWEEN_LINKS).filter(Boolean);

export const joinLinkParts = (parts: readonly string[]): string =>
  parts.map((part) => part + BETWEEN_LINKS).join('');

/** Splits a list into addresses and descriptions, for all kinds of links. */
export function splitLinks(list: string): LinkText[] {
  return linkParts(list).map((part) => {
    const [address = '', description = ''] = part.split(BEFORE_DESCRIPTION);
    return { address, description };
  });
}

export function joinLinks(links: readonly LinkText[]): string {
  const texts = links.map(({ address, description }) =>
    keepWhole(description ? address + BEFORE_DESCRIPTION + description : address),
  );
  return joinLinkParts(texts);
}

/** One link of a list, by its kind. */
export class LinkTarget {
  /** Another map. */
  webMap: Guid | undefined;
  /** A topic of this map. */
  topic: Guid | undefined;
  mail: string | undefined;
  file: string | undefined;
  /** A web address. Like mail and file links it keeps its description. */
  url: string | undefined;

  /** `base` is the link's text as it was given. */
  private constructor(readonly base: string) {}

  get isWebUrl(): boolean {
    return this.url !== undefined;
  }

  get isFileUrl(): boolean {
    return this.file !== undefined;
  }

  /** The first letters tell the kind. Returns undefined for a link to another map that names none. */
  static parseUrl(text: string): LinkTarget | undefined {
    const link = new LinkTarget(text);
    const lower = text.toLowerCase();
    if (lower.startsWith('webmap')) {
      const id = lower.split('/')[1];
      if (id === undefined) return undefined;
      link.webMap = Guid.from(id);
    } else if (lower.startsWith('topic')) {
      link.topic = Guid.from(lower.replaceAll('topic:', '').split(/[#\t]/)[0] ?? '');
    } else if (lower.startsWith('file')) link.file = text;
    else if (lower.startsWith('mailto')) link.mail = text;
    else link.url = text;
    return link;
  }

  static parseUrls(text: string | undefined): LinkTarget[] {
    if (!text) return [];
    return linkParts(text).flatMap((part) => LinkTarget.parseUrl(part) ?? []);
  }

  writeUrl(): string {
    if (this.webMap && !Guid.isEmpty(this.webMap)) {
      return `webmap:WebOrvella/${this.webMap.toUpperCase()}/Map.ovmx`;
    }
    if (this.topic && !Guid.isEmpty(this.topic)) return `topic:${this.topic.toUpperCase()}#t`;
    return keepWhole(this.mail || this.file || this.url || '');
  }

  static writeUrls(links: readonly LinkTarget[]): string {
    const texts = links.map((link) => link.writeUrl()).filter(Boolean);
    return joinLinkParts(texts);
  }

  /** The address of the first link that other programs can follow. */
  static oneWithoutDescription(text: string | undefined): string | undefined {
    if (!text) return text;
    const [address] = LinkTarget.parseUrls(text).flatMap(({ url, mail, file }) => url ?? mail ?? file ?? []);
    return address && withoutEscapes(address.split(BEFORE_DESCRIPTION)[0] ?? '');
  }

  /** Returns the list as it is if it has this web link already. */
  static addOneLinkAtBeginning(links: string, linkToAdd: string): string {
    if (!linkToAdd) return links;
    const added = keepWhole(linkToAdd);
    if (!links) return added;
    const present = LinkTarget.parseUrls(links);
    if (present.some((link) => link.url === added)) return links;
    return LinkTarget.writeUrls([...LinkTarget.parseUrls(added), ...present]);
  }
}

function partition(links: readonly LinkTarget[]): { web: LinkTarget[]; others: LinkTarget[] } {
  return { web: links.filter((link) => link.isWebUrl), others: links.filter((link) => !link.isWebUrl) };
}

/** Takes the web links out of a list of links, and puts changed ones back. */
export const linkMerging = {
  allWebLinks(link: string | undefined): string | undefined {
    return link && LinkTarget.writeUrls(partition(LinkTarget.parseUrls(link)).web);
  },

  /** The first web link, with its description. */
  oneWebLink(link: string | undefined): string | undefined {
    return link && partition(LinkTarget.parseUrls(link)).web[0]?.url;
  },

  /** The new list, then what the old one holds besides web links. */
  mergeAllWebLinks(oldLink: string, newLink: string): string {
    if (!oldLink) return newLink;
    return LinkTarget.writeUrls([
      ...LinkTarget.parseUrls(newLink),
      ...partition(LinkTarget.parseUrls(oldLink)).others,
    ]);
  },

  /** The old list with one link in the place of its first web link; without a new link it loses all its web links. */
  mergeLink(oldLink: string, newLink: string): string {
    const replacement = keepWhole(newLink);
    if (!oldLink) return replacement;
    const { web, others } = partition(LinkTarget.parseUrls(oldLink));
    if (!replacement) return LinkTarget.writeUrls(others);
    const otherWeb = web.slice(1).filter((link) => link.url !== replacement);
    return LinkTarget.writeUrls([...LinkTarget.parseUrls(replacement), ...otherWeb, ...others]);
  },
};

/**
 * An address with the key of a map, at which this service opens it or gives its file, whatever name the service has there. Ends with
 * a letter or digit of the address, since a text may go on without a blank.
 */
const MAP_ADDRESS = String.raw`(?:https?://[^\s"'<>/]+)?/(?:Editor/(?:Edit|Read|Create(?:FromTemplate)?)|UserSpace/(?:Open|File))/[^\s"'<>]{0,200}?[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}(?:(?:[/?#=%~+-]|&amp;)+\w+)*`;
const MAP_ADDRESSES = new RegExp(MAP_ADDRESS, 'gi');
const HIDDEN_LINK = new RegExp(String.raw`^\s*(?:file|webmap|${TYPED_PATH})|${MAP_ADDRESS}`, 'i');

/**
 * The links that everybody may see. File paths are left out, since they reveal something about the author's computer, and so
 * are links to other maps, since anybody who knows a map's key can edit it.
 */
export function publicLinks(list: string): string {
  const parts = linkParts(list);
  const known = parts.filter((part) => !HIDDEN_LINK.test(part));
  return known.length < parts.length ? joinLinkParts(known) : list;
}

/**
 * Where a link or picture in a note leads. Imported notes have quotes of any kind, or none. Texts between tags and other attributes are
 * found as well, so that nothing in them is taken for a link.
 */
const TARGET =
  /(?:^|>)[^<]*|\s(?:href|src)\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s"'>]+))|=\s*(?:"[^"]*"|'[^']*'|[^\s>]+)/gi;

/** A note without links to files, and without the addresses of other maps. The words of the links stay. */
export const publicNote = (html: string | undefined): string | undefined =>
  html
    ?.replace(TARGET, (found, ...[double, single, plain]) =>
      HIDDEN_LINK.test(double ?? single ?? plain ?? '') ? '' : found,
    )
    .replace(MAP_ADDRESSES, '');

/** Lets links to copied topics lead to the copies. */
export const linksToCopies = (list: string, copies: ReadonlyMap<Guid | undefined, Guid>): string =>
  list.replace(/(?<=^|;)topic:([\da-f-]+)/gi, (link, id: string) => {
    const copy = copies.get(Guid.from(id));
    return copy ? `topic:${copy.toUpperCase()}` : link;
  });
