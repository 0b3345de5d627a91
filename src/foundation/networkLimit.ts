/** The status of an answer to a message that is too long. The service itself says why; a proxy on the way has no words for it. */
export const TOO_LONG = 413;

export const NETWORK_LIMIT =
  'Something between this page and the server, such as a proxy, refuses messages of this size. Please tell whoever runs the server.';
