import { DOMParser } from '@xmldom/xmldom';
import { expect, it } from 'vitest';
import { loadOrder } from './loadOrder.ts';
import { type MapItemRecord, mapItemList } from './mapItems.ts';
import { fromXmlText, schemaOf, toXmlText } from './schema.ts';
import { fullMap } from './testing/fullMap.ts';

it('keeps the order and kinds of a mixed list, and skips what it does not know', () => {
  const schema = schemaOf<{ items: MapItemRecord[] }>('dataItems', { items: mapItemList });
  const items = loadOrder(fullMap()).items.map(({ kind, record }) => [kind, record.guid]);
  const xml = toXmlText(schema, { items: loadOrder(fullMap()).items });
  const read = fromXmlText(
    schema,
    xml.replace('<ovm:boundary ', '<ovm:other></ovm:other>$&'),
    new DOMParser(),
  );
  expect(read?.items.map(({ kind, record }) => [kind, record.guid])).toEqual(items);
});
