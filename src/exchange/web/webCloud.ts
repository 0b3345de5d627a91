/** Looks the topics of a map up at the graph service, and lets the answer grow into the map. */
import type { MapPoint } from '../../foundation/point.ts';
import type { Settings } from '../../foundation/settings.ts';
import { TimeStuff } from '../../foundation/timers.ts';
import { isAlive } from '../../model/live/item.ts';
import type { PTopic } from '../../model/live/items/topic.ts';
import type { PMapDocument } from '../../model/live/map.ts';
import type { Refusal } from '../pictureUploads.ts';
import { type Answer, readAnswer } from './answer.ts';
import { type Brought, isUndone, Known } from './known.ts';
import { applyLayout, readLayout } from './layout.ts';
import { isSilent, prepareSpiderGraph } from './mapAsGraph.ts';
import { mergeAnswer } from './merge.ts';
import {
  createExploreRequest,
  createLayoutRequest,
  createLookupRequest,
  type SpiderGraph,
  type SpiderRequest,
  type TessalyMetaData,
} from './records.ts';

export type GraphReply = { readonly result: unknown } | Refusal;

/** Answers in every case. */
export interface GraphService {
  /** Says more about the nodes of a graph. */
  construct(request: SpiderRequest): Promise<GraphReply>;
  /** Finds places for nodes that have none. */
  layout(request: SpiderRequest): Promise<GraphReply>;
}

type Kind = 'lookup' | 'explore';

export interface CloudSurroundings {
  readonly settings: Pick<Settings, 'spiderOn' | 'vivoOn' | 'isAnonymousUser'>;
  readonly service: GraphService;
  activeMap(): PMapDocument | null;
  whoAsks(): TessalyMetaData;
  /** Shows that an answer is awaited: first with what there is to know, then with places for it on the map. */
  beginProgress(kind: Kind | 'layouting'): void;
  endProgress(kind: Kind): void;
  /** Keeps hands off the map. */
  block(): void;
  unblock(): void;
  /** Brings the middle of the view there; without a point, the view only takes its natural size. */
  look(map: PMapDocument, center?: MapPoint): Promise<void>;
  /** The user works on nothing, and has not typed for a while. */
  whenRested(): Promise<void>;
  tell(paragraphs: readonly string[]): void;
}

const NOTHING_FOUND = 'Sorry, but nothing could be looked up.';
const NOT_PLACED = 'Sorry, but what has been found could not be arranged.';
const NO_GRAPH = 'The answer of the service could not be read.';
const MAP_GONE = 'The map was closed before the answer came.';

/** New topics fade in before they move on, in milliseconds. */
const APPEARING = 300;
/** After this, people begin to wonder what has become of the answer. */
const SHORT_WAIT = 700;

/** Why a run has ended early, for the user. */
class Stop extends Error {
  constructor(readonly paragraphs: readonly string[]) {
    super(paragraphs.join(' '));
  }
}

type Ask = (graph: SpiderGraph) => SpiderRequest;

/** One run at a time; while it waits, nobody can work on the map. */
export class WebCloud {
  /** Ends the run that is under way. */
  #stop: ((reason: Stop) => void) | undefined;
  #isWaitingForRest = false;

  constructor(private readonly around: CloudSurroundings) {}

  /** False when nothing is sent. `done` is for programs that go on when everything has found its place. */
  lookup(done?: () => void): boolean {
    return this.#start('lookup', (graph) => createLookupRequest(this.around.whoAsks(), graph), done);
  }

  /** Goes on from those selected topics that the service knows. Levels: 1 for little, 3 for everything. */
  explore(level: number, done?: () => void): boolean {
    const map = this.around.activeMap();
    const known = map && new Known(map);
    const ssids = map?.selectedTopics.flatMap(({ guID }) => known?.nodeOf(guID)?.ssid ?? []) ?? [];
    if (ssids.length === 0) return false;
    const ask: Ask = (graph) => createExploreRequest(this.around.whoAsks(), graph, ssids, level);
    return this.#start('explore', ask, done);
  }

  /** After the first text of a topic that starts a tree, but never while somebody goes on typing. */
  async tryAutomaticLookUp(topic: PTopic): Promise<void> {
    const { settings, activeMap, whenRested } = this.around;
    const isAsked = settings.isAnonymousUser && this.#isOn && (topic.isCentral || topic.isFloat);
    if (!isAsked || this.#isWaitingForRest) return;
    this.#isWaitingForRest = true;
    await whenRested();
    this.#isWaitingForRest = false;
    if (activeMap() === topic.map && isAlive(topic) && !isSilent(topic)) this.lookup();
  }

  /** Another map is shown from now on. It must not wait for an answer that is not its own. */
  mapChanged(): void {
    this.#stop?.(new Stop([MAP_GONE]));
  }

  get #isOn(): boolean {
    const { spiderOn, vivoOn } = this.around.settings;
    return spiderOn || vivoOn;
  }

  #start(kind: Kind, ask: Ask, done?: () => void): boolean {
    const map = this.around.activeMap();
    if (!map || !this.#isOn || this.#stop) return false;
    void this.#run(map, kind, ask).then((isDone) => isDone && done?.());
    return true;
  }

  /** Answers whether the topics have got their places. */
  async #run(map: PMapDocument, kind: Kind, ask: Ask): Promise<boolean> {
    const { around } = this;
    const stopped = new Promise<never>((_, reject) => {
      this.#stop = reject;
    });
    const unlessStopped = <T>(work: Promise<T>) => Promise.race([stopped, work]);
    let isAnnounced = true;
    const endProgress = () => {
      if (isAnnounced) around.endProgress(kind);
      isAnnounced = false;
    };
    around.beginProgress(kind);
    around.block();
    try {
      const reply = await unlessStopped(around.service.construct(ask(prepareSpiderGraph(map))));
      const brought = mergeAnswer(map, read(reply, NOTHING_FOUND));
      endProgress();
      around.beginProgress('layouting');
      isAnnounced = true;
      const request = createLayoutRequest(around.whoAsks(), prepareSpiderGraph(map));
      const arranging = around.service.layout(request);
      await unlessStopped(TimeStuff.delay(APPEARING));
      const soon = await unlessStopped(Promise.race([arranging, TimeStuff.delay(SHORT_WAIT)]));
      const [first] = newTopics(map, brought);
      // Until it has a better place, or when it gets none, it may stand beyond the window.
      const isSeen = typeof soon === 'object' && 'result' in soon;
      if (first && !isSeen) await unlessStopped(around.look(map, first.box.center));
      const places = await unlessStopped(arranging);
      // Undo works all the time.
      if (isUndone(map, brought)) return false;
      const layout = readLayout(map, brought, read(places, NOT_PLACED));
      await unlessStopped(around.look(map, layout.center));
      applyLayout(map, brought, layout);
      return true;
    } catch (error) {
      endProgress();
      if (!(error instanceof Stop)) throw error;
      around.tell(error.paragraphs);
      return false;
    } finally {
      this.#stop = undefined;
      endProgress();
      around.unblock();
    }
  }
}

const newTopics = (map: PMapDocument, { nodes }: Brought): PTopic[] =>
  map.getTopicsByUID([...nodes.values()].flatMap(({ id, topic }) => (id === topic ? [] : topic)));

function read(reply: GraphReply, failure: string): Answer {
  if ('reason' in reply) throw new Stop([failure, reply.reason]);
  const answer = readAnswer(reply.result);
  if (!answer) throw new Stop([failure, NO_GRAPH]);
  return answer;
}
