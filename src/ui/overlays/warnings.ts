import type { ConstraintWarning, LeavingAddresses } from '../hooks.ts';

/** What is told about a failed save or a lost map, and where the page goes afterwards. */
interface Notice {
  readonly paragraphs: readonly string[];
  /** An error leaves the page for this place; a warning has none, and the user closes it. */
  readonly leaveFor?: keyof LeavingAddresses;
  /** The map is discarded on the server, which also leaves the page. */
  readonly discards?: true;
}

const toLogin = 'You will be redirected to the Login page in 5 seconds ...';
const toMaps = 'You will be redirected to the User Space page in 5 seconds ...';
export const ALL_LOST = 'All your changes have been lost.';
const loggedOut = 'Sorry, but the map instance has been invalidated due to logout.';

const LOGGED_OUT: Notice = { paragraphs: [loggedOut, ALL_LOST, toLogin], leaveFor: 'landing' };

export const NO_CONNECTION: Notice = {
  paragraphs: [
    'Sorry, but we cannot save your map due to connection loss.',
    'You can continue working on your map and try to save it later when the connection to the server is established again.',
    'Note: Do not leave or close this page, otherwise you will lose all your changes.',
  ],
};

/** Shown without interrupting the user, since the service or the browser has all changes although a save has failed. */
export const CHANGES_KEPT =
  'Your map could not be saved just now. All your changes are kept, so you can go on: it is saved as soon as that is possible.';

const ERRORS: Readonly<Record<number, Notice>> = {
  1: {
    paragraphs: [
      'Sorry, but your session has expired or you have logged in from another instance.',
      ALL_LOST,
      toLogin,
    ],
    leaveFor: 'landing',
  },
  2: { paragraphs: [loggedOut, ALL_LOST, toMaps], leaveFor: 'userspace' },
  3: {
    paragraphs: [
      'Sorry, but the map instance has been invalidated due to forced opening of another map instance.',
      ALL_LOST,
      toMaps,
    ],
    leaveFor: 'userspace',
  },
  4: {
    paragraphs: [
      'Sorry, but the map instance has been invalidated due to a change of the storage state in your environment.',
      ALL_LOST,
      toMaps,
    ],
    leaveFor: 'userspace',
  },
  101: {
    paragraphs: [
      'Sorry, but the owner of this map removed you from collaboration, or your permission was changed.',
      'You will be redirected to the User Space page in 6 seconds ...',
    ],
    leaveFor: 'userspace',
    discards: true,
  },
};

export function noticeOf({
  unauthorized,
  noconnection,
  error,
  message,
}: ConstraintWarning): Notice | undefined {
  if (unauthorized) return LOGGED_OUT;
  if (noconnection) return NO_CONNECTION;
  if (message) return { paragraphs: message };
  return error === undefined ? undefined : ERRORS[error];
}
