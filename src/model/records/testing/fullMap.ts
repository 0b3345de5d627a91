/** A map that uses every stored member, and hangs every kind of item on every kind of parent. */
import { Guid } from '../../../foundation/guid.ts';
import { BoundaryShape, LayoutType, TopicShape, TopicType } from '../../properties/enums.ts';
import { type FieldTable, type ValuesOf, ValueType } from '../../properties/fieldKinds.ts';
import * as fields from '../../properties/fields.ts';
import type { BoundaryRecord, RelationshipRecord } from '../lineRecords.ts';
import { type MapRecord, mapSchema } from '../mapDocument.ts';
import type { IconLibraryRecord, ImageLibraryRecord } from '../pictureRecords.ts';
import { newRecord } from '../schema.ts';
import type { MapStyleRecord, TopicStyleRecord } from '../styleRecords.ts';
import type { TopicRecord } from '../topicRecord.ts';

/** The same name gives the same identifier, so that tests can ask for items by name. */
export const idOf = (name: string): Guid => Guid.from(name);

const UNKNOWN_ENUM_NUMBER: number = 77;
const A_PIXEL =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';

function sampleText(name: string): string {
  if (/color$/i.test(name)) return '0x1a2b3c7f';
  if (/polar$/.test(name)) return '1200,180';
  if (/^(m\d\d|offset|position|up|rotation|quaternion|width|height)[XYZW\d]?/.test(name))
    return '0.30000000000000004';
  if (/^(pos|free|control|imageSize)/.test(name)) return '120,-40';
  if (name === 'base64') return A_PIXEL;
  return `${name}: <b>"Ü" & 'ß'</b>\t\r\n 😀`;
}

/** A value for every stored field of a table. */
function filled<F extends FieldTable>(table: F, tag: string): ValuesOf<F> {
  const samples: Record<ValueType, (name: string) => unknown> = {
    [ValueType.string]: sampleText,
    [ValueType.boolean]: (name) => name.length % 2 === 0,
    [ValueType.int32]: (name) => name.length,
    [ValueType.enum]: () => UNKNOWN_ENUM_NUMBER,
    [ValueType.guid]: (name) => idOf(name === 'guid' ? tag : `${tag}.${name}`),
    [ValueType.dateTime]: () => Date.UTC(2024, 1, 29, 12, 30),
    [ValueType.complex]: () => undefined,
    [ValueType.JSON]: () => undefined,
    [ValueType.some]: () => undefined,
  };
  const stored = Object.entries(table).filter(([, row]) => row.place !== 'live');
  const values = stored.map(([name, row]) => [name, samples[row.code](name)]);
  // Each sample fits the code of its row.
  return Object.fromEntries(values) as ValuesOf<F>;
}

const font = (tag: string) => ({ ...filled(fields.FONT_FIELDS, `${tag} font`), name: 'Georgia', size: 14 });

function topic(name: string, topicType: TopicType, parent: string | undefined, level = 0): TopicRecord {
  return {
    ...filled(fields.TOPIC_FIELDS, name),
    _level: level,
    text: `${name}\nsecond line`,
    topicType,
    refId: parent === undefined ? undefined : idOf(parent),
    collapsed: name === 'B',
    visible: name !== 'B1',
    layout: LayoutType.freeLayoutType,
    shape: name === 'A' ? UNKNOWN_ENUM_NUMBER : TopicShape.ovalShape,
    imageId: idOf('picture'),
    link: `http://example.org/${name}\tAbout ${name};file://notes.txt;`,
    font: font(name),
    note: {
      ...filled(fields.NOTE_FIELDS, `${name} note`),
      html: `<p>${name}</p><img src="${idOf('picture')}">`,
      text: undefined,
      font: font(`${name} note`),
    },
    customProperties: [{ ...filled(fields.CUSTOM_PROPERTY_FIELDS, `${name} property`), data: 'MTI=' }],
    attachmentIds: [idOf('attachment')],
    boundaryIds: name === 'A' || name === 'B' ? [idOf('boundary')] : [],
    iconIds: [idOf('number 1'), idOf('loose icon')],
  };
}

function relationship(name: string, end1: string, end2: string): RelationshipRecord {
  return {
    ...filled(fields.RELATIONSHIP_FIELDS, name),
    ref1Id: idOf(end1),
    ref2Id: idOf(end2),
    visible: true,
    textNode: { ...filled(fields.TEXT_NODE_FIELDS, `${name} label`), font: font(`${name} label`) },
  };
}

function boundary(name: string, ...parents: string[]): BoundaryRecord {
  return {
    ...filled(fields.BOUNDARY_FIELDS, name),
    boundaryShape: BoundaryShape.wavesBoundaryShape,
    visible: true,
    parents: parents.map(idOf),
  };
}

function topicStyle(topicType: TopicType, level: number): TopicStyleRecord {
  const name = `style ${topicType}.${level}`;
  return { ...filled(fields.TOPIC_STYLE_FIELDS, name), topicType, level, font: font(name) };
}

function mapStyle(): MapStyleRecord {
  const { centralElement, calloutElement, floatingElement, styleTopicElement } = TopicType;
  return {
    ...filled(fields.MAP_STYLE_FIELDS, 'style'),
    boundaryStyle: filled(fields.BOUNDARY_STYLE_FIELDS, 'boundary style'),
    relationshipStyle: filled(fields.RELATIONSHIP_STYLE_FIELDS, 'relationship style'),
    topicStyles: [
      ...[1, 0, 2].map((level) => topicStyle(centralElement, level)),
      ...[calloutElement, floatingElement].flatMap((kind) => [topicStyle(kind, 0), topicStyle(kind, 1)]),
      topicStyle(styleTopicElement, 0),
    ],
  };
}

function iconLibrary(): IconLibraryRecord {
  const marker = { markerGuiD: idOf('numbers'), markerName: 'Numbers' };
  const noMarker = { markerGuiD: Guid.empty, markerName: '', markerOrder: undefined };
  const icon = (name: string) => ({ ...filled(fields.ICON_FIELDS, name), name });
  const group = (name: string) => ({
    guid: idOf(name),
    name,
    iconIds: [],
    iconMarkerIds: [],
    subGroupIds: [],
  });
  return {
    guid: idOf('icons'),
    iconGroups: [
      { ...group('Inner icons'), iconIds: [idOf('loose icon')] },
      { ...group('Outer icons'), iconMarkerIds: [idOf('numbers')], subGroupIds: [idOf('Inner icons')] },
    ],
    iconMarkers: [{ guid: idOf('numbers'), name: 'Numbers', iconIds: [idOf('number 1'), idOf('number 2')] }],
    icons: [
      { ...icon('number 1'), ...marker },
      { ...icon('number 2'), ...marker },
      { ...icon('loose icon'), ...noMarker },
    ],
  };
}

function imageLibrary(): ImageLibraryRecord {
  const image = (name: string) => ({ ...filled(fields.IMAGE_FIELDS, name), name });
  return {
    guid: idOf('images'),
    imageGroups: [
      { guid: idOf('Outer'), name: 'Outer', imageIds: [], subGroupIds: [idOf('Inner')] },
      { guid: idOf('Inner'), name: 'Inner', imageIds: [idOf('picture')], subGroupIds: [] },
    ],
    images: [image('picture'), image('background'), image('foreground')],
  };
}

/**
 * Central topic C with A, B and a callout; B is folded and hides B1. F floats, with F1. A relationship joins A and F,
 * a second one B and the first; a boundary encloses A and B. Both carry a callout, and the boundary a relationship.
 */
export function fullMap(): MapRecord {
  const { centralElement, topicElement, calloutElement, floatingElement } = TopicType;
  return newRecord(mapSchema, {
    ...filled(fields.MAP_FIELDS, 'map'),
    layout: LayoutType.freeLayoutType,
    hasCentral: true,
    fgimageTransparency: 40,
    _metadata_: '{"Owner":{"Name":"Ada"}}',
    backgroundImage: filled(fields.MAP_IMAGE_FIELDS, 'background'),
    foregroundImage: filled(fields.MAP_IMAGE_FIELDS, 'foreground'),
    mapIcons: iconLibrary(),
    mapImages: imageLibrary(),
    mapStyles: mapStyle(),
    _metaobj_: { thumb64: 'iVBORw0KGgo=' },
    attachments: [filled(fields.ATTACHMENT_FIELDS, 'attachment')],
    viewPresentations: [
      {
        ...filled(fields.PRESENTATION_FIELDS, 'presentation'),
        matrices: [filled(fields.MATRIX_FIELDS, '')],
        obj3DFrames: [{ ...filled(fields.FRAME_3D_FIELDS, ''), rotationOrder: 'YXZ' }],
      },
    ],
    boundaries: [boundary('boundary', 'A', 'B')],
    relationships: [
      relationship('second relationship', 'B', 'relationship'),
      relationship('relationship', 'A', 'F'),
      relationship('relationship of the boundary', 'boundary', 'F1'),
    ],
    topics: [
      topic('C', centralElement, undefined),
      topic('callout', calloutElement, 'C'),
      topic('callout of the relationship', calloutElement, 'relationship'),
      topic('callout of the boundary', calloutElement, 'boundary'),
      topic('F', floatingElement, undefined),
      topic('A', topicElement, 'C', 1),
      topic('B', topicElement, 'C', 1),
      topic('F1', topicElement, 'F', 1),
      topic('B1', topicElement, 'B', 2),
    ],
  });
}
