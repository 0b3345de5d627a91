/** What the page's address asks the editor to open. */
import { base64urlsafe } from '../../foundation/texts/codecs.ts';
import type { ServiceIds } from './identity.ts';

/** The key of a map that the service has not stored yet. */
export const CREATION_ID = '00000000';

/** The ways in which the page can have been opened. */
export enum PageFlow {
  undefinedCreate = 0,
  anonymousCreate = 1,
  create = 2,
  edit = 3,
  demo = 4,
  demoFromTemplate = 5,
  createFromTemplate = 6,
  anonymousCreateFromTemplate = 7,
  read = 8,
}

export type Flow = keyof typeof PageFlow;

export interface Route {
  readonly flow: Flow;
  readonly mapKey: string;
  readonly instanceId: string;
  readonly templateId: string;
  /** The map's title; absent where the address names none. */
  readonly title?: string | undefined;
  readonly user?: 'demo' | 'anonymous';
}

interface RouteForm {
  readonly word: string;
  readonly flow: Flow;
  /** What the parts behind the word are, in their order. */
  readonly parts: readonly ('mapKey' | 'instanceId' | 'templateId' | 'title')[];
  readonly user?: 'demo' | 'anonymous';
}

/** The first word found counts, so the longer ones stand before those that they contain. */
const ROUTES: readonly RouteForm[] = [
  { word: 'DemoFromTemplate', flow: 'demoFromTemplate', parts: ['templateId'], user: 'demo' },
  { word: 'Demo', flow: 'demo', parts: [], user: 'demo' },
  {
    word: 'AnonymousCreateFromTemplate',
    flow: 'anonymousCreateFromTemplate',
    parts: ['templateId', 'mapKey'],
    user: 'anonymous',
  },
  { word: 'AnonymousCreate', flow: 'anonymousCreate', parts: ['mapKey'], user: 'anonymous' },
  { word: 'CreateFromTemplate', flow: 'createFromTemplate', parts: ['templateId', 'title'] },
  { word: 'Create', flow: 'create', parts: ['title'] },
  { word: 'Edit', flow: 'edit', parts: ['mapKey', 'instanceId', 'title'] },
  { word: 'Read', flow: 'read', parts: ['mapKey', 'instanceId', 'title'] },
];

const NOTHING_STORED: Route = {
  flow: 'undefinedCreate',
  mapKey: CREATION_ID,
  instanceId: CREATION_ID,
  templateId: '',
};

/** Addresses of demo maps are matched in any letter case, all others exactly. */
function indexOfRoute(path: string, { word, user }: RouteForm): number {
  const start = `/Editor/${word}`;
  return user === 'demo' ? path.toLowerCase().lastIndexOf(start.toLowerCase()) : path.lastIndexOf(start);
}

export function parseRoute(address: string): Route {
  const path = new URL(address).pathname;
  for (const form of ROUTES) {
    const index = indexOfRoute(path, form);
    if (index < 0) continue;
    const rest = path.slice(index + `/Editor/${form.word}/`.length).split('/');
    return readParts(form, rest.map(unescapePart));
  }
  return NOTHING_STORED;
}

function unescapePart(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}

/** The address that opens a stored map. */
export const addressOfMap = ({ mapKey, mapInstanceId }: ServiceIds, title: string): string =>
  `/Editor/Edit/${[mapKey, mapInstanceId, base64urlsafe.encode(title)].map(encodeURIComponent).join('/')}`;

/** The address that opens a new map again that only this browser has. */
export const addressOfNewMap = (key: string, title: string): string =>
  `/Editor/Create/${base64urlsafe.encode(title)}?map=${key}`;

/** The key under which the page's new map is to be stored, if its address names one. */
export const newMapKeyIn = (address: string): string | undefined =>
  new URL(address).searchParams.get('map') ?? undefined;

function readParts({ flow, parts, user }: RouteForm, texts: readonly string[]): Route {
  const found = Object.fromEntries(parts.map((part, index) => [part, texts[index] ?? '']));
  const { templateId = '', mapKey, instanceId = mapKey, title } = found;
  const kind = user && { user };
  // An address that has lost its end opens a new map; titles alone may be empty.
  if (parts.length > 1 && texts.length < parts.length) return { ...NOTHING_STORED, templateId, ...kind };
  return {
    flow,
    templateId,
    mapKey: mapKey || CREATION_ID,
    instanceId: instanceId || CREATION_ID,
    ...(title !== undefined && { title: base64urlsafe.decode(title) }),
    ...kind,
  };
}
