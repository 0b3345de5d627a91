/** Exported pages start their other scripts with it. */
import { ZipBe } from '../pageServices/zipBe.ts';

Object.assign(globalThis, { ZipBe });
