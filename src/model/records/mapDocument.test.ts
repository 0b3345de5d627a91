import { DOMParser, onErrorStopParsing } from '@xmldom/xmldom';
import { describe, expect, it } from 'vitest';
import { Guid } from '../../foundation/guid.ts';
import { type MapRecord, mapSchema, publicCopy } from './mapDocument.ts';
import {
  copyOf,
  fromJsonText,
  fromXmlText,
  newRecord,
  type Schema,
  toJson,
  toJsonText,
  toXmlText,
} from './schema.ts';
import { fullMap, idOf } from './testing/fullMap.ts';
import { topicSchema } from './topicRecord.ts';

const readXml = (xml: string) => fromXmlText(mapSchema, xml, new DOMParser({ onError: onErrorStopParsing }));

/** The names of all members that occur somewhere in a JSON value. */
function namesIn(json: unknown, names = new Set<string>()): Set<string> {
  if (typeof json !== 'object' || json === null) return names;
  for (const [name, value] of Object.entries(json))
    namesIn(value, Array.isArray(json) ? names : names.add(name));
  return names;
}

describe('a stored map', () => {
  it('comes back whole from JSON', () => {
    const map = fullMap();
    const read = fromJsonText(mapSchema, toJsonText(mapSchema, map));
    expect(read).toEqual(map);
    expect(toJsonText(mapSchema, read)).toBe(toJsonText(mapSchema, map));
  });

  it('comes back whole from XML', () => {
    const map = fullMap();
    expect(readXml(toXmlText(mapSchema, map))).toEqual(map);
  });

  it('begins with the envelope that hosts expect', () => {
    const empty = newRecord(mapSchema);
    expect(toJsonText(mapSchema, empty)).toBe(`{"typ":"","obj":"","guid":"${Guid.empty}"}`);
    expect(toJsonText(mapSchema, { ...empty, met: 'OnCreateMap' })).toMatch(/^{"met":"OnCreateMap","typ":""/);
    expect(fromJsonText(mapSchema, '{"met":"x","typ":"y","obj":"z","error":0}')).toEqual({
      ...empty,
      guid: undefined,
    });
  });

  it('reads a selection and never writes it', () => {
    const map = fromJsonText(mapSchema, `{"selection":["${idOf('A')}"]}`);
    expect(map.selection).toEqual([idOf('A')]);
    expect(copyOf(mapSchema, map).selection).toEqual([]);
    expect(toXmlText(mapSchema, map)).not.toContain('selection');
  });

  it('goes public without what the service noted about its owner, and what links tell of files and other maps', () => {
    const [map, topic] = [fullMap(), `topic:${idOf('A')}#t`];
    const [first] = map.topics;
    const addresses = [
      `http://maps.example:80/Editor/Edit/${idOf('B')}/${idOf('A')}/x`,
      `http://maps.example:80/UserSpace/File/${idOf('B')}`,
      `http://maps.example:80/Editor/CreateFromTemplate/plan/x?map=${idOf('B')}`,
      `maps.example/UserSpace/Open/${idOf('B')}`,
    ];
    if (first) {
      first.link = `mailto:a@b.example;file:///home/x;http://C:\\x;D:/x;http:///Users/x;http:///media/x;http://"C:\\x";http://'~/x';${topic};webmap:WebOrvella/${idOf('B')}/Map.ovmx;${addresses.join(';')}`;
      first.note = {
        ...first.note,
        html: `<p>See <a href="${addresses[0]}" target="_blank">B</a>, ${addresses[1]}.Then ${addresses[1]}、${addresses[1]}&nbsp;and <a href='file:///home/x'>x</a><a href="&quot;C:\\x&quot;">y</a><img src="file:///C:/x"> <a href="http://b.example">b</a>, title="1>0" src="files"</p><a title=">" href="file:x">x</a>`,
      };
    }
    const copy = publicCopy(map);
    const xml = toXmlText(mapSchema, copy);
    expect(xml).not.toContain('Ada');
    expect(xml).not.toContain('_metaobj_');
    expect(copy.topics[0]?.link).toBe(`mailto:a@b.example;${topic};`);
    expect(copy.topics[0]?.note?.html).toBe(
      '<p>See <a target="_blank">B</a>, .Then 、&nbsp;and <a>x</a><a>y</a><img> <a href="http://b.example">b</a>, title="1>0" src="files"</p><a title=">">x</a>',
    );
  });

  it('is refused whole when one member deep inside is wrong, or the text ends early', () => {
    const json = toJsonText(mapSchema, fullMap());
    expect(() => fromJsonText(mapSchema, json.replace(/"alert":\d+/, '"alert":"5"'))).toThrow(
      'topics.0.alert is no whole number',
    );
    expect(() => fromJsonText(mapSchema, json.slice(0, -1))).toThrow(SyntaxError);
  });
});

describe('a stored topic', () => {
  it('always tells its level, which never fails', () => {
    expect(toJsonText(topicSchema, newRecord(topicSchema))).toBe(
      `{"_level":0,"guid":"${Guid.empty}","refId":"${Guid.empty}"}`,
    );
    for (const level of ['"3"', '1.5', 'null']) {
      expect(fromJsonText(topicSchema, `{"_level":${level}}`)._level).toBe(0);
    }
  });
});

it('has a sample that uses every member', () => {
  const schemaNames = (schema: Schema<MapRecord>) => schema.members.map(([name]) => name);
  const used = namesIn(toJson(mapSchema, { ...fullMap(), met: 'OnCreateMap' }));
  expect(schemaNames(mapSchema).filter((name) => !used.has(name))).toEqual(['selection']);
});
