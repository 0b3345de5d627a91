/** What the environment can set, and where the service finds its own files. */
export interface ServiceSettings {
  host: string;
  port: number;
  /** Further names under which the service is reached, besides this machine's own. */
  names: string[];
  dataFolder: string;
  /** What people are called until they change their names. Empty: each gets the name of an animal. */
  person: string;
  /** A text-to-speech service, and the key for it. Without them, browsers read texts aloud. */
  speechUrl: string;
  speechKey: string;
  /** The built product: `page/`, `scripts/` and `pictures/` stand in it. */
  builtFolder: string;
  templateFolder: string;
}

/** Also takes the name out of an address, such as "https://maps.example.org:8443/". */
const hostNameIn = (text: string): string | [] =>
  /^(?:\w+:\/\/)?([^/:]+)/.exec(text.trim().toLowerCase())?.[1] ?? [];

export function readSettings(env: NodeJS.ProcessEnv = process.env): ServiceSettings {
  const port = Number(env.PORT || 8080);
  if (!Number.isInteger(port) || port < 0 || port > 65_535) {
    throw new Error(`PORT must be a number from 0 to 65535, and is "${env.PORT}".`);
  }
  return {
    host: env.HOST || '127.0.0.1',
    port,
    names: (env.HOST_NAMES ?? '').split(',').flatMap(hostNameIn),
    dataFolder: env.DATA_DIR || 'data',
    person: env.USER_NAME || '',
    speechUrl: env.SPEECH_URL ?? '',
    speechKey: env.SPEECH_KEY ?? '',
    builtFolder: 'dist',
    templateFolder: 'server/templates',
  };
}
