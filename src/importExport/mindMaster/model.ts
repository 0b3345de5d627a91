/** Reads the parts of a MindMaster document that a map can hold. Members of a wrong type become undefined. */

type Reader<T> = (json: unknown) => T | undefined;
/**
 * Derives the type from the table of readers, so a new member needs only a reader. Each member can
 * be undefined, as every reader may return that.
 */
type RecordOf<R extends Readonly<Record<string, Reader<unknown>>>> = {
  readonly [Name in keyof R]: ReturnType<R[Name]>;
};

/**
 * Builds a reader for objects out of readers for their members. The result is a new object with
 * exactly the listed names: `{ "title": 7, "x": 1 }` read as a topic has the title '7', no `x`,
 * and undefined for the rest. A nested member of a wrong type is lost alone, without spoiling the
 * object around it.
 */
function record<R extends Readonly<Record<string, Reader<unknown>>>>(readers: R): Reader<RecordOf<R>> {
  return (json) => {
    // The type of null is also 'object', and Reflect.get would throw on it. Arrays do pass, and
    // give a record whose members are undefined.
    if (typeof json !== 'object' || json === null) return undefined;
    const members = Object.entries(readers).map(([name, read]) => [name, read(Reflect.get(json, name))]);
    // Each reader returns the type of its member.
    return Object.fromEntries(members) as RecordOf<R>;
  };
}

/**
 * Numbers are accepted and turned into text, so that the id 2 and the id '2' refer to the same
 * thing.
 */
const text: Reader<string> = (json) =>
  typeof json === 'string' || typeof json === 'number' ? String(json) : undefined;
/**
 * Checks the type but no range. A font size of 1e300 passes here and is dropped when it is
 * converted.
 */
const number: Reader<number> = (json) => (typeof json === 'number' ? json : undefined);
const flag: Reader<boolean> = (json) => (typeof json === 'boolean' ? json : undefined);
/**
 * The entries stay unknown, so each has to go through a reader of its own before use.
 */
const list: Reader<readonly unknown[]> = (json) => (Array.isArray(json) ? json : undefined);

/**
 * Shared by the three styles of a theme and the style of a single topic, so that one can be laid
 * over the other.
 */
const readStyle = record({
  fontSize: number,
  boxStyle: number,
  color: text,
  backgroundColor: text,
  borderColor: text,
  bold: flag,
  italic: flag,
  borderWidth: number,
});

/**
 * Opacities are read as text, which accepts both 0.5 and '0.5'; they become numbers when the
 * colours are converted.
 */
const readBoundary = record({
  shape: number,
  fill_color: text,
  fill_opacity: text,
  stroke_color: text,
  stroke_width: number,
  stroke_style: number,
  stroke_opacity: text,
});

const readTheme = record({
  root_style: readStyle,
  root_children_style: readStyle,
  nodes_style: readStyle,
  background_color: text,
  line_color: text,
  background_image: record({ filename: text }),
});

/**
 * Holds only a reference. It is text like the `id` in `readImageFile`, so the two can be compared
 * directly.
 */
const readImage = record({ image_file_id: text });

/** Children are read later by a loop, since recursion could overflow the stack in deep documents. */
export const readTopic = record({
  id: text,
  title: text,
  pos: list,
  floating: flag,
  icon: list,
  style: readStyle,
  note: text,
  link: text,
  image: readImage,
  children: list,
  boundary: readBoundary,
});

/**
 * A result does not prove that there is a root: `{}` and `{ "root": 5 }` both give a record with
 * an undefined `root`, which has to be checked afterwards.
 */
export const readMap = record({ root: readTopic, connections: list, images: list, theme: readTheme });
export const readConnection = record({ from_id: text, to_id: text, color: text, label: text });
export const readImageFile = record({ id: text, filename: text });

/**
 * Removes the undefined that a reader returns for something that is no object. The members keep
 * theirs.
 */
type RecordOfReader<R extends Reader<unknown>> = NonNullable<ReturnType<R>>;

// The editor never reads the members below. They complete the types of a whole document. Dates are texts.

export interface MMAttachment {
  id: number;
}

export interface MMAttachmentFile {
  id: number;
  filename: string;
  size: number;
  createdAt: string;
  contentType: string;
}

export interface MMComment {
  id: number;
  created_at: string;
  updated_at: string;
  text: string;
  user_id: number;
}

export interface MMPadding {
  top: number;
  right: number;
  bottom: number;
  left: number;
}

export interface MMSlideNode {
  id: number;
}

export interface MMSlide {
  id: number;
  next_slide_id: number | null;
  nodes: MMSlideNode[];
  padding: MMPadding;
  transition: number;
  updated_at: string;
}

export interface MMTask {
  from: unknown;
  until: unknown;
  resource: unknown;
  effort: unknown;
  notify: number;
}

export interface MMVideo {
  url: string;
  title: string;
}

export interface MMVote {
  idea_id: number;
  user_id: number;
  vote: number;
  voted_at: string;
}

/**
 * Adds members to the type alone. `record` does not copy them, so they are undefined at run time
 * even if the document has them, and optional here for that reason.
 */
type With<R extends Reader<unknown>, Unread> = RecordOfReader<R> & Readonly<Partial<Unread>>;

export type MMMap = With<
  typeof readMap,
  {
    map_version: string;
    attachments: MMAttachmentFile[];
    slides: MMSlide[];
    layout: number;
    /** Added by the service: its data on the map as JSON text, and the number of this format. */
    _metadata_: string;
    _import_: number;
  }
>;

export type MMTopic = With<
  typeof readTopic,
  {
    rank: number;
    created_at: string;
    updated_at: string;
    task: MMTask;
    attachments: MMAttachment[];
    video: MMVideo;
    comments: MMComment[];
    votes: MMVote[];
  }
>;

export type MMStyle = With<typeof readStyle, { id: number; gradient: number; boxShadow: boolean }>;

export type MMBoundary = RecordOfReader<typeof readBoundary>;

export type MMTheme = With<
  typeof readTheme,
  { id: number; name: string; bg_repeat: boolean; line_style: number; line_organicity: number }
>;

type Ends =
  'cp_from_x' | 'cp_from_y' | 'cp_to_x' | 'cp_to_y' | 'cp_scale_x' | 'cp_scale_y' | 'cp_zoom_factor';

export type MMConnection = With<typeof readConnection, { id: number } & Record<Ends, number | null>>;

export type MMImage = With<typeof readImage, { id: number; url: string; width: number; height: number }>;

export type MMImageFile = With<
  typeof readImageFile,
  { size: number; createdAt: string; contentType: string }
>;
