/**
 * The numbers by which the service tells why it does not do what a page asks. Pages from before an update know them, too, so they
 * never change.
 */

/** The `error` in replies to calls about maps. Other services may send further ones. */
export enum MapError {
  /** The user has to log in again. This service has no accounts, so it never says that. */
  loggedOut = 1,
  notThere = 2,
  /** The map is open in another window, or was opened there by force. */
  heldElsewhere = 3,
  /** The page is from before an update, and would misread what others change now. */
  outdated = 4,
}

/** The `error` in replies to `exchange`. */
export enum RoomError {
  /** The room has ended, or the page is from before an update: it has to open the map anew. */
  gone = 1,
  /** The room cannot take what was written on the page. */
  refused = 2,
}

/** The codes with which the service closes a WebSocket. */
export enum CloseCode {
  /** The standard code for a message that is too long. */
  tooLong = 1009,
  refused = 4400,
  gone = 4410,
}
