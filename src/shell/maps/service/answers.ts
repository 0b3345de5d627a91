/** Handles failed calls to the service: leaves the page, or tells the user. */
import { type MapRecord, mapSchema } from '../../../model/records/mapDocument.ts';
import { fromJson } from '../../../model/records/schema.ts';
import type { ConstraintWarning, ProgressKind, UiHooks } from '../../../ui/hooks.ts';
import type { AppNavigator, Destination } from '../navigator.ts';
import type { CallName, Done, Reply, ReplyRecord } from './client.ts';

/** Where the page goes after errors with which it can't stay: those of `MapError`, and further ones of other services. */
const LEAVES_FOR: { readonly [N in CallName]?: Readonly<Record<number, Destination>> } = {
  load: { 1: 'landing', 2: 'userSpace', 10: 'userSpace' },
  template: { 1: 'landing', 2: 'userSpace', 3: 'landing', 4: 'landing' },
  firstSave: { 1: 'landing', 2: 'userSpace' },
};

/** Errors after which a map cannot be saved any more. The page has its own texts for them, and leaves by itself. */
const SAVES_NO_MORE: ReadonlySet<number> = new Set([1, 2, 3, 4]);

export const NOT_SAVED = 'Sorry, but your map could not be saved.';
export const NOT_OPENED = 'Sorry, but the map could not be opened.';
export const NO_ADDRESS = 'The server did not say where the map is.';
/** What to tell the user when a call fails. All other calls open maps. */
const FAILURES: { readonly [N in CallName]?: string } = {
  save: NOT_SAVED,
  firstSave: NOT_SAVED,
  discard: 'Sorry, but your map could not be closed.',
};
export const NO_ANSWER = 'The server does not answer. Please check your connection and try again.';

function warningFor(call: CallName, reply: Exclude<Reply, Done>): ConstraintWarning {
  const what = FAILURES[call] ?? NOT_OPENED;
  if (reply.kind === 'loggedOut') return { unauthorized: true };
  if (reply.kind === 'error') {
    const { error } = reply;
    if (call === 'save' && SAVES_NO_MORE.has(error)) return { error };
    return { message: [what, `The server answered with error ${error}.`] };
  }
  if (reply.reason) return { message: [what, reply.reason] };
  return what === NOT_SAVED ? { noconnection: true } : { message: [what, NO_ANSWER] };
}

export class Answers {
  constructor(
    private readonly navigator: Pick<AppNavigator, 'goTo'>,
    private readonly ui: Pick<UiHooks, 'onProgressFinishing' | 'showConstraintWarning'>,
  ) {}

  /** Returns whether the call succeeded. If not, leaves the page, or ends the message `progress` and tells the user why. */
  accept(call: CallName, progress: ProgressKind, reply: Reply): reply is Done {
    if (reply.kind === 'done') return true;
    const destination = reply.kind === 'error' ? LEAVES_FOR[call]?.[reply.error] : undefined;
    if (destination) this.navigator.goTo(destination);
    else this.reportFailure(call, progress, reply);
    return false;
  }

  /** The map in an answer. Any JSON object can be read as an empty map, which would then be saved over the stored one. */
  mapIn(reply: ReplyRecord, progress: ProgressKind): MapRecord | undefined {
    try {
      if (reply.guid || reply.topics) return fromJson(mapSchema, reply);
    } catch (error) {
      console.error(error);
    }
    this.warn(progress, { message: [NOT_OPENED, 'The server sent something that is no map.'] });
    return undefined;
  }

  reportFailure(call: CallName, progress: ProgressKind, reply: Exclude<Reply, Done>): void {
    this.warn(progress, warningFor(call, reply));
  }

  warn(progress: ProgressKind, warning: ConstraintWarning): void {
    this.ui.onProgressFinishing(progress, progress === 'loading');
    this.ui.showConstraintWarning(warning);
  }
}
