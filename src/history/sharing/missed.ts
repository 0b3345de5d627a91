/** Items that somebody has deleted without knowing the last words on them: these bring them back. */
import type { GuidD } from '../../foundation/guid.ts';
import type { PMapDocument } from '../../model/live/map.ts';
import { TRItemTypeEnum } from '../../model/properties/editEnums.ts';
import { ELayoutType } from '../../model/properties/enums.ts';
import { newRecord, toJsonText } from '../../model/records/schema.ts';
import { topicSchema } from '../../model/records/topicRecord.ts';
import { endsCutOff, linesCutOff } from './needed.ts';
import type { Draft } from './readStep.ts';
import type { Company } from './thisPage.ts';
import { ASPECT, type SharedValues, type Thing } from './values.ts';
import { unheardWordsOn } from './words.ts';

/** The page where the words were written brings the item back, or any other when both people have left. */
function isMissed(values: SharedValues, company: Company, { id, aspect }: Thing): boolean {
  const value = aspect === ASPECT.is ? values.get({ id, aspect }) : undefined;
  const words = value && unheardWordsOn(values, id, value);
  const isHere = [words, value].some((each) => each && company.whoIs(each.page));
  return words !== undefined && (words.page === company.page || !isHere);
}

/** Of what has changed, the items that this page still has. */
export function missedHere(
  map: PMapDocument,
  values: SharedValues,
  company: Company,
  changed: readonly Thing[],
): GuidD[] {
  const missed = changed.filter((thing) => isMissed(values, company, thing)).map(({ id }) => id);
  const lines = linesCutOff(map, values, company).map(({ guID }) => guID);
  return [...missed, ...lines, ...endsCutOff(values, company, changed)];
}

/** A topic of which only the values are known. */
const BARE = toJsonText(topicSchema, newRecord(topicSchema, { layout: ELayoutType.freeLayoutType }));

/** Topics that nobody has any more. All that was ever told of them comes with them. */
export function missedEverywhere(
  values: SharedValues,
  company: Company,
  changed: readonly Thing[],
  isKnownHere: (topic: GuidD) => boolean,
): Draft[] {
  return changed
    .filter((thing) => isMissed(values, company, thing))
    .map(({ id, aspect }) => ({ id, aspect, itemType: values.get({ id, aspect })?.itemType }))
    .filter(({ id, itemType }) => itemType === TRItemTypeEnum.topic && !isKnownHere(id))
    .map(({ id, aspect, itemType }) => ({ id, aspect, content: { itemType, text: BARE } }));
}
