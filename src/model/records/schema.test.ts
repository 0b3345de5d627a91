/*
 * Exercises the generic reading and writing of records with a small sample schema and with real
 * ones for fonts and boundaries. Records go through JSON and XML and must come back equal. The two
 * readers differ in strictness: JSON refuses most values of a wrong type and says where they are,
 * while XML treats unreadable attributes as absent and fails only when the text is not
 * well-formed.
 */
import { DOMParser, onErrorStopParsing } from '@xmldom/xmldom';
import { describe, expect, it } from 'vitest';
import { Guid } from '../../foundation/guid.ts';
import { type BoundaryRecord, boundarySchema } from './lineRecords.ts';
import { date, flag, guid, guidList, text, wholeNumber, withDefault } from './members.ts';
import { fromJsonText, fromXmlText, newRecord, schemaOf, toJsonText, toXmlText } from './schema.ts';
import { fontSchema } from './smallRecords.ts';

interface Sample {
  text?: string | undefined;
  id?: Guid | undefined;
  number?: number | undefined;
  flag?: boolean | undefined;
  date?: number | undefined;
  named: string;
  ids: Guid[];
}

/**
 * One member of each basic kind, plus one with a default, so that each case below can concentrate
 * on a single member.
 */
const sampleSchema = schemaOf<Sample>('sample', {
  text,
  id: guid,
  number: wholeNumber,
  flag,
  date,
  named: withDefault(text, 'nameless'),
  ids: guidList,
});

const ID = '12345678-abcd-4321-9876-0123456789ab';
/**
 * The parser is passed in, and it stops at the first error instead of repairing the text.
 */
const parser = new DOMParser({ onError: onErrorStopParsing });
const readXml = (xml: string) => fromXmlText(sampleSchema, xml, parser);
/**
 * What reading yields when no member is stored: the default and the empty list are present,
 * everything else is absent.
 */
const nothing = { named: 'nameless', ids: [] };

describe('a record', () => {
  it('is written member by member in its schema order, without what is absent', () => {
    // The members stand in another order than in the schema, so the expected texts show that the
    // schema decides.
    const font = { size: 12, name: 'Arial', bold: true };
    expect(toJsonText(fontSchema, font)).toBe('{"bold":true,"name":"Arial","size":12}');
    // The `\1` requires the schema location to repeat the namespace of the `ovm` prefix.
    expect(toXmlText(fontSchema, font)).toMatch(
      /^<\?xml version="1.0" encoding="utf-8"\?><ovm:font xmlns:xsi="[^"]+" xmlns:ovm="([^"]+)" xsi:schemaLocation="\1" bold="1" name="Arial" size="12"><\/ovm:font>$/,
    );
    expect(toJsonText(fontSchema, {})).toBe('{}');
  });

  it('starts with the empty identifier, and loses it when read without one', () => {
    const boundary: BoundaryRecord = newRecord(boundarySchema);
    // The new record also has an empty `parents` list, which is left out when written and comes
    // back as an empty list when read.
    expect(toJsonText(boundarySchema, boundary)).toBe(`{"guid":"${Guid.empty}"}`);
    expect(fromJsonText(boundarySchema, '{}')).toEqual({ parents: [] });
  });

  it('keeps every text through JSON, and all that XML allows through XML', () => {
    // XML parsers turn plain tabs and line breaks in attributes into spaces, so these survive only
    // if they are written as character references.
    const odd = `<a href="x">'&amp;'</a>\t1\r\n2\r 3\n \u0085\u2028é 😀`;
    const record = { ...nothing, text: odd, flag: false, number: -3, id: Guid.from(ID), ids: [Guid.empty] };
    expect(fromJsonText(sampleSchema, toJsonText(sampleSchema, record))).toEqual(record);
    expect(readXml(toXmlText(sampleSchema, record))).toEqual(record);
    // XML can't hold these control characters, half of a surrogate pair or U+FFFF, not even as
    // references. They are dropped and the rest of the text stays.
    const forbidden = { ...nothing, text: 'a\u000b\u0000b\ud83dc\uffff' };
    expect(readXml(toXmlText(sampleSchema, forbidden))).toEqual({ ...nothing, text: 'abc' });
  });

  it('never writes a number that it would refuse to read', () => {
    // The fraction is cut off, since reading refuses 12.7 as no whole number; a date that is NaN
    // is left out.
    const record = { ...nothing, number: 12.7, date: Number.NaN };
    expect(fromJsonText(sampleSchema, toJsonText(sampleSchema, record))).toEqual({ ...nothing, number: 12 });
  });
});

describe('reading JSON', () => {
  // Flags follow JavaScript's truthiness, so the text "false" is true. A null counts as missing
  // and gives the default or the empty list, and a root that is no object reads as a record
  // without members.
  it.each([
    ['{"id":"{12345678ABCD43219876-0123456789AB}"}', { id: ID }],
    ['{"number":5.0,"other":[1]}', { number: 5 }],
    ['{"flag":"false"}', { flag: true }],
    ['{"flag":""}', { flag: false }],
    ['{"flag":0}', { flag: false }],
    ['{"text":"","flag":null,"ids":null,"named":null}', { text: '' }],
    ['{"date":"1700000000000 ms"}', { date: 1_700_000_000_000 }],
    ['[{"text":"in a list"}]', {}],
    ['"text"', {}],
  ])('%s', (json, expected) => {
    expect(fromJsonText(sampleSchema, json)).toEqual({ ...nothing, ...expected });
  });

  it('takes what can be no date as the present time', () => {
    const before = Date.now();
    expect(fromJsonText(sampleSchema, '{"date":1.5}').date).toBeGreaterThanOrEqual(before);
  });

  // The reason starts with the path to the value: `ids.1` is the second entry of `ids`. A null
  // root has no path.
  it.each([
    ['{"number":"5"}', 'number is no whole number'],
    ['{"number":1.5}', 'number is no whole number'],
    ['{"text":5}', 'text is no text'],
    ['{"id":true}', 'id is no text'],
    ['{"ids":{}}', 'ids is no list'],
    [`{"ids":["${ID}",null]}`, 'ids.1 is no text'],
    ['null', 'is missing'],
  ])('refuses %s', (json, reason) => {
    expect(() => fromJsonText(sampleSchema, json)).toThrow(reason);
  });
});

describe('reading XML', () => {
  // Only 1 makes a flag true here, so "true" is false, unlike in JSON. Lists are found by the
  // literal prefix `ovm` and only among direct children, and foreign nodes inside them are
  // skipped.
  it.each([
    ['<any flag="true" number="12.7"/>', { flag: false, number: 12 }],
    ['<any flag=" 1" number="0x1A"/>', { flag: true, number: 26 }],
    ['<any flag="2" number="many" text=""/>', { flag: false, text: '' }],
    [
      `<any xmlns:ovm="m"><ovm:ids>-<ovm:no/><ovm:itemId>${ID}</ovm:itemId></ovm:ids><ovm:ids/></any>`,
      { ids: [ID] },
    ],
    [`<any xmlns:o="m"><o:ids><o:itemId>${ID}</o:itemId></o:ids></any>`, {}],
    [`<any xmlns:ovm="m"><b><ovm:ids><ovm:itemId>${ID}</ovm:itemId></ovm:ids></b></any>`, {}],
  ])('%s', (xml, expected) => {
    expect(readXml(xml)).toEqual({ ...nothing, ...expected });
  });

  it('refuses what is no XML, also when the parser answers with a page that says so', () => {
    expect(readXml('')).toBeUndefined();
    expect(() => readXml('<any>')).toThrow('well-formed');
    // Some parsers report an error as a document with a `parsererror` element instead of throwing,
    // so such an element is refused even deep inside.
    expect(() => readXml('<any><b><parsererror/></b></any>')).toThrow('well-formed');
  });
});
