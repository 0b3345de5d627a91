import { mkdtemp, rm, symlink } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { createService } from '../service.ts';
import { readSettings } from '../settings.ts';

export interface RunningService {
  address: string;
  dataFolder: string;
  get(path: string, init?: RequestInit): Promise<Response>;
  post(path: string, body?: unknown, headers?: Record<string, string>): Promise<Response>;
  /** Posts, and reads the JSON reply. */
  call(path: string, body?: unknown, headers?: Record<string, string>): Promise<Record<string, unknown>>;
  stop(): Promise<void>;
}

/** Runs the service on a free port, on an empty folder or a given one. */
export async function runService(
  folder?: string,
  settings: Partial<ReturnType<typeof readSettings>> = {},
): Promise<RunningService> {
  const dataFolder = folder ?? (await mkdtemp(join(tmpdir(), 'tessaly-')));
  // These tests need no build: the service finds the pages as they are in the code.
  const builtFolder = await mkdtemp(join(tmpdir(), 'tessaly-'));
  await symlink(resolve('src/ui'), join(builtFolder, 'page'), 'dir');
  const app = await createService({ ...readSettings({}), builtFolder, dataFolder, ...settings });
  const address = await app.listen({ host: '127.0.0.1', port: 0 });
  const post: RunningService['post'] = (path, body = '', headers = {}) =>
    fetch(address + path, {
      method: 'POST',
      redirect: 'manual',
      body: body instanceof FormData || typeof body === 'string' ? body : JSON.stringify(body),
      // The editor posts everything but files as a form.
      headers:
        body instanceof FormData
          ? headers
          : { 'content-type': 'application/x-www-form-urlencoded', ...headers },
    });
  return {
    address,
    dataFolder,
    get: (path, init) => fetch(address + path, { redirect: 'manual', ...init }),
    post,
    call: async (path, body, headers) => (await post(path, body, headers)).json(),
    stop: async () => {
      await app.close();
      await rm(builtFolder, { recursive: true, force: true });
      if (!folder) await rm(dataFolder, { recursive: true, force: true });
    },
  };
}

/** The smallest valid map: one with a single topic. */
export const someMap = (text = 'Root', more: object = {}) => ({
  typ: '',
  obj: '',
  guid: '11111111-2222-4333-8444-555555555555',
  name: 'MyMap',
  topics: [{ guid: '66666666-7777-4888-8999-aaaaaaaaaaaa', topicType: 1, text }],
  ...more,
});
