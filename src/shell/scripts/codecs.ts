/** The text codecs as globals, for scripts of exported pages and of hosts. */
import { base64, base64urlsafe, utf8 } from '../../foundation/texts/codecs.ts';

Object.assign(globalThis, { utf8, base64, base64urlsafe });
