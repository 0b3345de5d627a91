/** HTTP status for a message that is too long. The service itself gives a reason, but a proxy on the way does not. */
export const PAYLOAD_TOO_LARGE = 413;

export const NETWORK_LIMIT_MESSAGE =
  'Something between this page and the server, such as a proxy, refuses messages of this size. Please tell whoever runs the server.';
