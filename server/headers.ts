// What browsers are told with every answer.
import type { FastifyReply, FastifyRequest } from 'fastify';

const policy = (rules: Record<string, string>): string =>
  Object.entries({ 'frame-ancestors': "'self'", 'base-uri': "'none'", 'form-action': "'self'", ...rules })
    .map(([subject, sources]) => `${subject} ${sources}`)
    .join('; ');

/** What a page may load and run. No other site can show a page in a frame, and lead a click on it. */
export const POLICIES = {
  /** Maps show pictures from anywhere, and take them along into files. The editors of notes and colours write styles. */
  editor: policy({
    'default-src': "'self'",
    'style-src': "'self' 'unsafe-inline'",
    'img-src': '* data: blob:',
    'media-src': '* data: blob:',
    'font-src': "'self' data:",
    'connect-src': "'self' * data: blob:",
    'object-src': "'none'",
  }),
  /** The page of maps. */
  list: policy({
    'default-src': "'none'",
    'script-src': "'self'",
    'style-src': "'unsafe-inline'",
    'img-src': "'self' data:",
    'connect-src': "'self'",
  }),
  /**
   * Pages that people have exported bring everything in themselves. They were made elsewhere, so they stand apart from the
   * service: no cookies, no storage, no calls but one (`sharedPolicy`). Their templates are treated like them. The sites that
   * their links lead to stand apart from nothing: people are logged in there.
   */
  shared:
    'sandbox allow-scripts allow-popups allow-popups-to-escape-sandbox allow-downloads allow-modals; ' +
    "default-src 'none'; " +
    "script-src 'unsafe-inline'; style-src 'unsafe-inline'; img-src data: blob:; font-src data:; frame-ancestors 'self'",
  /** Data and pictures. */
  other: policy({ 'default-src': "'none'", 'style-src': "'unsafe-inline'" }),
};

/** A shared page may call this one address, to be shared again with what somebody has written there. */
export const sharedPolicy = (address: string): string => `${POLICIES.shared}; connect-src ${address}`;

/** Their names change with their content: those of the page, and scripts that it asks for by a hash. */
const NEVER_CHANGES = /^\/(?:assets\/|scripts\/[^?]+\?)/;

export async function addHeaders({ url }: FastifyRequest, reply: FastifyReply): Promise<void> {
  reply.header('x-content-type-options', 'nosniff').header('referrer-policy', 'same-origin');
  // Whoever asks whether a page is still the same keeps what was told with it.
  if (reply.statusCode !== 304 && !reply.hasHeader('content-security-policy')) {
    const isPage = String(reply.getHeader('content-type')).startsWith('text/html');
    reply.header('content-security-policy', isPage ? POLICIES.editor : POLICIES.other);
  }
  if (reply.statusCode === 200 && NEVER_CHANGES.test(url)) {
    reply.header('cache-control', 'public, max-age=31536000, immutable');
  }
  if (reply.hasHeader('content-encoding')) reply.header('vary', 'accept-encoding');
}
