import { buildAll } from '../../tools/build.ts';

/** Before the end-to-end tests: what they open is up to date, however they were started. */
export const setup = buildAll;
