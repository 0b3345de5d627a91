import { buildAll } from '../../tools/build.ts';

/** Builds what is out of date before the end-to-end tests, however they were started. */
export const setup = buildAll;
