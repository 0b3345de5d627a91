import { resolve } from 'node:path';
import files from '@fastify/static';
import fastify from 'fastify';

export async function start(): Promise<void> {
  const app = fastify();
  await app.register(files, { root: resolve('dist/page') });
  app.get('/', (_request, reply) => reply.redirect('/Editor/Create/'));
  app.get('/Editor/*', (_request, reply) => reply.sendFile('editor.html'));
  const host = process.env.HOST ?? '127.0.0.1';
  const port = Number(process.env.PORT ?? 8080);
  const address = await app.listen({ host, port });
  console.log(`Tessaly listens on ${address}/`);
}
