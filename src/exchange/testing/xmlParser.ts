import { DOMParser, onErrorStopParsing } from '@xmldom/xmldom';
import { vi } from 'vitest';

/** Lets code read XML in Node. It knows no HTML: what needs that is tested in a browser. */
export function useXmlParser(): void {
  const parser = new DOMParser({ onError: onErrorStopParsing });
  vi.stubGlobal('DOMParser', function Parser() {
    return parser;
  });
}
