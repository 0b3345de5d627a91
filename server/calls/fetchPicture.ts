/**
 * Fetches a picture from an address that a user dropped on a map. The service stands inside a private network and the address
 * comes from anywhere, so only public addresses are asked, also after a redirect.
 */
import { lookup as resolveName } from 'node:dns';
import { get as getPlain, type IncomingMessage } from 'node:http';
import { get as getSecure } from 'node:https';
import { BlockList, isIP, type LookupFunction } from 'node:net';
import { networkInterfaces } from 'node:os';
import { MAX_PICTURE_BYTES } from '../../src/foundation/browser/sizeLimits.ts';
import { Refusal } from '../refusal.ts';

/** Milliseconds for the whole fetch, redirects included. */
const TIMEOUT = 15_000;
const MAX_REDIRECTS = 5;

const PRIVATE: readonly [string, number][] = [
  ['0.0.0.0', 8],
  ['10.0.0.0', 8],
  ['100.64.0.0', 10],
  ['127.0.0.0', 8],
  ['169.254.0.0', 16],
  ['172.16.0.0', 12],
  ['192.0.0.0', 24],
  ['192.168.0.0', 16],
  ['198.18.0.0', 15],
  ['224.0.0.0', 4],
  ['240.0.0.0', 4],
  ['::', 127],
  ['64:ff9b::', 96],
  ['64:ff9b:1::', 48],
  ['2002::', 16],
  ['fc00::', 7],
  ['fe80::', 10],
  ['ff00::', 8],
];

const familyOf = (ip: string) => (isIP(ip) === 6 ? 'ipv6' : 'ipv4');

const privateAddresses = new BlockList();
for (const [net, bits] of PRIVATE) privateAddresses.addSubnet(net, bits, familyOf(net));

export const isPrivateAddress = (ip: string): boolean => privateAddresses.check(ip, familyOf(ip));

/** Other services on this machine may trust requests from it. Its addresses are read each time, as they can change. */
export function isOwnAddress(
  ip: string,
  nets: Partial<Record<string, { address: string }[]>> = networkInterfaces(),
): boolean {
  const own = new BlockList();
  for (const { address } of Object.values(nets).flatMap((net) => net ?? [])) {
    own.addAddress(address, familyOf(address));
  }
  return own.check(ip, familyOf(ip));
}

type AddressTest = (ip: string) => boolean;

/** Resolves a name, and refuses it if any of its addresses is forbidden. The connection uses the addresses found here. */
function safeLookup(isForbidden: AddressTest): LookupFunction {
  return (name, options, done) => {
    resolveName(name, { ...options, all: true }, (error, found) => {
      const first = found?.[0];
      if (error || !first) return done(error ?? new Error(`${name} has no address`), '');
      if (found.some(({ address }) => isForbidden(address))) return done(refusal(), '');
      if (options.all) return done(null, found);
      return done(null, first.address, first.family);
    });
  };
}

const refusal = () => new Refusal(403, 'This address lies in a private network, or is the service’s own.');

function readUrl(text: string, base?: URL): URL {
  const url = URL.canParse(text, base?.href) ? new URL(text, base) : undefined;
  if (url?.protocol !== 'http:' && url?.protocol !== 'https:') {
    throw new Refusal(400, 'A picture address must begin with http:// or https://.');
  }
  return url;
}

/** Sends one request. Resolves to the picture's bytes, or to the address of a redirect. */
function ask(url: URL, isForbidden: AddressTest, signal: AbortSignal): Promise<Buffer | string> {
  const literal = url.hostname.replace(/^\[|\]$/g, '');
  if (isIP(literal) && isForbidden(literal)) throw refusal();
  const get = url.protocol === 'https:' ? getSecure : getPlain;
  const headers = { accept: 'image/png, image/jpeg' };
  return new Promise((resolve, reject) => {
    const request = get(url, { lookup: safeLookup(isForbidden), signal, headers }, (response) => {
      read(response)
        .then(resolve, reject)
        .finally(() => response.destroy());
    });
    request.on('error', reject);
  });
}

async function read(response: IncomingMessage): Promise<Buffer | string> {
  const { statusCode = 0, headers } = response;
  if (statusCode >= 300 && statusCode < 400 && headers.location) return headers.location;
  if (statusCode !== 200) throw new Refusal(502, `The address answered ${statusCode}.`);
  const parts: Buffer[] = [];
  let size = 0;
  for await (const part of response as AsyncIterable<Buffer>) {
    size += part.length;
    if (size > MAX_PICTURE_BYTES) throw new Refusal(413, 'The picture is too large.');
    parts.push(part);
  }
  return Buffer.concat(parts);
}

export async function fetchPicture(
  address: string,
  isForbidden: AddressTest = (ip) => isPrivateAddress(ip) || isOwnAddress(ip),
): Promise<Buffer> {
  const signal = AbortSignal.timeout(TIMEOUT);
  let url = readUrl(address);
  try {
    for (let asked = 0; asked <= MAX_REDIRECTS; asked++) {
      const answer = await ask(url, isForbidden, signal);
      if (typeof answer !== 'string') return answer;
      url = readUrl(answer, url);
    }
  } catch (error) {
    if (error instanceof Refusal) throw error;
    throw new Refusal(502, 'The picture could not be fetched from its address.');
  }
  throw new Refusal(502, 'The address redirects too often.');
}
