import { DOMParser, onErrorStopParsing } from '@xmldom/xmldom';
import { vi } from 'vitest';

/** Gives tests in Node an XML parser. Code that parses HTML has to be tested in a browser. */
export function useXmlParser(): void {
  const parser = new DOMParser({ onError: onErrorStopParsing });
  vi.stubGlobal('DOMParser', function Parser() {
    return parser;
  });
}
