/** Items that somebody has deleted without knowing the last work on them: it brings them back. */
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
import { missedOn } from './work.ts';

/** The page where the work was done brings the item back, or any other when both people have left. */
function isMissed(values: SharedValues, company: Company, id: GuidD): boolean {
  const value = values.get({ id, aspect: ASPECT.is });
  const [work] = value ? missedOn(values, id, value) : [];
  const isHere = [work, value].some((each) => each && company.whoIs(each.page));
  return work !== undefined && (work.page === company.page || !isHere);
}

const concernedBy = (values: SharedValues, changed: readonly Thing[]): GuidD[] => [
  ...new Set(changed.flatMap((thing) => values.concernedBy(thing))),
];

/** Of what has changed, the items that this page still has. */
export function missedHere(
  map: PMapDocument,
  values: SharedValues,
  company: Company,
  changed: readonly Thing[],
): GuidD[] {
  const missed = concernedBy(values, changed).filter((id) => isMissed(values, company, id));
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
  const itemType = TRItemTypeEnum.topic;
  return concernedBy(values, changed)
    .filter((id) => isMissed(values, company, id) && !isKnownHere(id))
    .filter((id) => values.get({ id, aspect: ASPECT.is })?.itemType === itemType)
    .map((id) => ({ id, aspect: ASPECT.is, content: { itemType, text: BARE } }));
}
