/** Looks up the topics of a map at the graph service, and adds the answer to the map. */
import type { MapPoint } from '../../foundation/geometry/point.ts';
import type { Settings } from '../../foundation/settings.ts';
import { delay } from '../../foundation/timers.ts';
import { isAlive } from '../../model/live/item.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import type { MindMap } from '../../model/live/map.ts';
import type { UploadRefusal } from '../pictureUploads.ts';
import { type Answer, readAnswer } from './answer.ts';
import { isUndone, KnownGraph, type MergedAnswer } from './known.ts';
import { applyLayout, readLayout } from './layout.ts';
import { hasNoText, prepareSpiderGraph } from './mapAsGraph.ts';
import { mergeAnswer } from './mergeAnswer.ts';
import {
  createExploreRequest,
  createLayoutRequest,
  createLookupRequest,
  type SpiderGraph,
  type SpiderRequest,
  type TessalyMetaData,
} from './records.ts';

export type GraphReply = { readonly result: unknown } | UploadRefusal;

/** Its calls never reject. */
export interface GraphService {
  /** Returns the graph with more nodes and edges. */
  construct(request: SpiderRequest): Promise<GraphReply>;
  /** Returns the graph with places for nodes that have none. */
  layout(request: SpiderRequest): Promise<GraphReply>;
}

type Kind = 'lookup' | 'explore';

export interface WebCloudParts {
  readonly settings: Pick<Settings, 'spiderOn' | 'vivoOn' | 'isAnonymousUser'>;
  readonly service: GraphService;
  activeMap(): MindMap | null;
  requestMetaData(): TessalyMetaData;
  /** Shows a progress message: first for the look-up itself, then for the layout. */
  beginProgress(kind: Kind | 'layouting'): void;
  endProgress(kind: Kind): void;
  /** Lets nobody change the map until `unblock`. */
  block(): void;
  unblock(): void;
  /** Moves the middle of the view to this point, at natural size; without a point, only changes the size. */
  centerView(map: MindMap, center?: MapPoint): Promise<void>;
  /** Resolves when the user is doing nothing on the map and has not typed for a while. */
  whenIdle(): Promise<void>;
  tell(paragraphs: readonly string[]): void;
}

const NOTHING_FOUND = 'Sorry, but nothing could be looked up.';
const NOT_PLACED = 'Sorry, but what has been found could not be arranged.';
const NO_GRAPH = 'The answer of the service could not be read.';
const MAP_GONE = 'The map was closed before the answer came.';

/** Time for new topics to fade in before they are moved, in milliseconds. */
const APPEARING = 300;
/** If the layout takes longer than this, in milliseconds, the view moves to the new topics first. */
const SHORT_WAIT = 700;

/** Ends a run. Contains the reason for the user. */
class Stop extends Error {
  constructor(readonly paragraphs: readonly string[]) {
    super(paragraphs.join(' '));
  }
}

type Ask = (graph: SpiderGraph) => SpiderRequest;

/** Only one look-up runs at a time. The map is blocked meanwhile. */
export class WebCloud {
  /** Ends the current run. */
  #stop: ((reason: Stop) => void) | undefined;
  #isWaitingForIdle = false;

  constructor(private readonly parts: WebCloudParts) {}

  /** Returns false when nothing is sent. `done` is called when all topics have their places. */
  lookup(done?: () => void): boolean {
    return this.#start('lookup', (graph) => createLookupRequest(this.parts.requestMetaData(), graph), done);
  }

  /** Asks for more about the selected topics that the service knows. `level` is 1 for little to 3 for everything. */
  explore(level: number, done?: () => void): boolean {
    const map = this.parts.activeMap();
    const known = map && new KnownGraph(map);
    const ssids = map?.selectedTopics.flatMap(({ id }) => known?.nodeOf(id)?.ssid ?? []) ?? [];
    if (ssids.length === 0) return false;
    const ask: Ask = (graph) => createExploreRequest(this.parts.requestMetaData(), graph, ssids, level);
    return this.#start('explore', ask, done);
  }

  /** For a central or floating topic that has just got its first text: looks it up when the user has stopped typing. */
  async tryAutomaticLookUp(topic: Topic): Promise<void> {
    const { settings, activeMap, whenIdle } = this.parts;
    const isAsked = settings.isAnonymousUser && this.#isOn && (topic.isCentral || topic.isFloating);
    if (!isAsked || this.#isWaitingForIdle) return;
    this.#isWaitingForIdle = true;
    await whenIdle();
    this.#isWaitingForIdle = false;
    if (activeMap() === topic.map && isAlive(topic) && !hasNoText(topic)) this.lookup();
  }

  /** To call when another map is shown: ends the current run, which belongs to the last one. */
  mapChanged(): void {
    this.#stop?.(new Stop([MAP_GONE]));
  }

  get #isOn(): boolean {
    const { spiderOn, vivoOn } = this.parts.settings;
    return spiderOn || vivoOn;
  }

  #start(kind: Kind, ask: Ask, done?: () => void): boolean {
    const map = this.parts.activeMap();
    if (!map || !this.#isOn || this.#stop) return false;
    void this.#run(map, kind, ask).then((isDone) => isDone && done?.());
    return true;
  }

  /** Returns whether the topics have got their places. */
  async #run(map: MindMap, kind: Kind, ask: Ask): Promise<boolean> {
    const { parts } = this;
    const stopped = new Promise<never>((_, reject) => {
      this.#stop = reject;
    });
    const unlessStopped = <T>(work: Promise<T>) => Promise.race([stopped, work]);
    let isAnnounced = true;
    const endProgress = () => {
      if (isAnnounced) parts.endProgress(kind);
      isAnnounced = false;
    };
    parts.beginProgress(kind);
    parts.block();
    try {
      const reply = await unlessStopped(parts.service.construct(ask(prepareSpiderGraph(map))));
      const brought = mergeAnswer(map, read(reply, NOTHING_FOUND));
      endProgress();
      parts.beginProgress('layouting');
      isAnnounced = true;
      const request = createLayoutRequest(parts.requestMetaData(), prepareSpiderGraph(map));
      const arranging = parts.service.layout(request);
      await unlessStopped(delay(APPEARING));
      const soon = await unlessStopped(Promise.race([arranging, delay(SHORT_WAIT)]));
      const [first] = newTopics(map, brought);
      // The layout is late or has failed. The new topics may be outside the window, so the view moves there.
      const isSeen = typeof soon === 'object' && 'result' in soon;
      if (first && !isSeen) await unlessStopped(parts.centerView(map, first.box.center));
      const places = await unlessStopped(arranging);
      // The user can undo the answer even while the map is blocked.
      if (isUndone(map, brought)) return false;
      const layout = readLayout(map, brought, read(places, NOT_PLACED));
      await unlessStopped(parts.centerView(map, layout.center));
      applyLayout(map, brought, layout);
      return true;
    } catch (error) {
      endProgress();
      if (!(error instanceof Stop)) throw error;
      parts.tell(error.paragraphs);
      return false;
    } finally {
      this.#stop = undefined;
      endProgress();
      parts.unblock();
    }
  }
}

const newTopics = (map: MindMap, { nodes }: MergedAnswer): Topic[] =>
  map.getTopics([...nodes.values()].flatMap(({ id, topic }) => (id === topic ? [] : topic)));

function read(reply: GraphReply, failure: string): Answer {
  if ('reason' in reply) throw new Stop([failure, reply.reason]);
  const answer = readAnswer(reply.result);
  if (!answer) throw new Stop([failure, NO_GRAPH]);
  return answer;
}
