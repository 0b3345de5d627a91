/** The open map in the form in which exported pages contain it. */
import { Guid } from '../../foundation/guid.ts';
import { base64 } from '../../foundation/texts/codecs.ts';
import type { MindMap } from '../../model/live/map.ts';
import { idOfAddress, rewriteSources } from '../../model/live/pictures/notePictures.ts';
import { mapRecord } from '../../model/live/storage/saveMap.ts';
import { type MapRecord, mapSchema, publicCopy } from '../../model/records/mapDocument.ts';
import { imageSchema } from '../../model/records/pictureRecords.ts';
import { newRecord, toXmlText } from '../../model/records/schema.ts';
import type { EmbeddedPictures } from './embeddedPictures.ts';

interface EmbeddedMap {
  /** Base64 of the map in XML. */
  readonly payload: string;
  /** Base64 of a small PNG picture; empty when it cannot be drawn. */
  readonly thumbnail: string;
}

/** Draws a map as a small PNG and returns it as Base64. */
export type DrawThumbnail = (map: MindMap) => string;

/** Adds the pictures in notes: to the map's library if a note refers to them by id, otherwise into the note itself. */
function withNotePictures(map: MindMap, record: MapRecord, pictures: EmbeddedPictures): MapRecord {
  const images = new Map(record.mapImages?.images.map((image) => [image.guid, image]));
  const inText = new Map<string, string>();
  for (const [source, data] of pictures.inNotes) {
    const id = idOfAddress(map, source);
    if (id === source) inText.set(source, data);
    else {
      const guid = Guid.from(id);
      images.set(guid, {
        ...(images.get(guid) ?? newRecord(imageSchema, { guid, name: guid })),
        base64: data,
      });
    }
  }
  return {
    ...record,
    mapImages: record.mapImages && { ...record.mapImages, images: [...images.values()] },
    topics: record.topics.map((topic) => {
      const html = topic.note?.html;
      if (!topic.note || !html) return topic;
      return {
        ...topic,
        note: { ...topic.note, html: rewriteSources(html, (source) => inText.get(source)) },
      };
    }),
  };
}

/** `pictures` may be left out only if the map contains its pictures already, as in an exported page. */
export function writeXmlF64(map: MindMap, draw: DrawThumbnail, pictures?: EmbeddedPictures): EmbeddedMap {
  const record = mapRecord(map, {
    thumbnail: () => draw(map),
    ...(pictures && { pictures: pictures.dataOf }),
  });
  const whole = pictures ? withNotePictures(map, record, pictures) : record;
  return {
    payload: base64.encode(toXmlText(mapSchema, publicCopy(whole), map.ports.settings.mapModelHost)),
    thumbnail: record._metaobj_?.thumb64 ?? '',
  };
}
