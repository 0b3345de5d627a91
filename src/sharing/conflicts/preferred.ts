import { isPropertyEdit, movesOrReparents, PropertyId } from '../../model/properties/edits.ts';
import type { ValueDraft } from '../readStep.ts';
import {
  type ArrivedValue,
  ASPECT,
  isPlace,
  type SharedValue,
  type SharedValues,
  type ValueKey,
} from '../values.ts';
import { isList } from './lists.ts';

/** Whether one of two values can be preferred. Lists and notes are joined, and whether an item exists depends on its words. */
const canBePreferred = (valueKey: ValueKey): boolean =>
  isPlace(valueKey) ||
  valueKey.aspect === ASPECT.parent ||
  (Number(valueKey.aspect) > 0 && !isList(valueKey));

const LINE_COLOR = String(PropertyId.property_Change_Topic_lineColor);

/**
 * Whether somebody has chosen this value: topics also move to make room, branches get a colour by themselves where they are hung
 * or pasted, and an undo restores older values.
 */
const isPreferred = (valueKey: ValueKey, { kind, isBack = false }: SharedValue): boolean =>
  isPlace(valueKey)
    ? movesOrReparents(kind)
    : !isBack && (valueKey.aspect !== LINE_COLOR || isPropertyEdit(kind));

/**
 * What was chosen on this page, if somebody else has replaced it without knowing of it, and with a value that nobody chose.
 * `isArranged` tells of a place here whether it belongs to an order that the user has given to a column.
 */
export function preferredHere(
  values: SharedValues,
  page: string,
  valueKey: ArrivedValue,
  rivals: () => readonly (SharedValue | undefined)[],
  isArranged: (place: SharedValue) => boolean = () => false,
): ValueDraft | undefined {
  // Only the value that held until now can have been replaced just now.
  if (valueKey.before?.page !== page) return undefined;
  const now = values.get(valueKey);
  if (!now || now.page === page || !canBePreferred(valueKey) || isPreferred(valueKey, now)) return undefined;
  const mine = rivals()
    .filter((value) => value !== undefined)
    .filter((value) => value.page === page && (isPreferred(valueKey, value) || isArranged(value)));
  const last = mine.sort((a, b) => b.time - a.time)[0];
  const { id, aspect } = valueKey;
  const content = last && { text: last.text, isAuto: last.isAuto, home: last.home, lineAt: last.lineAt };
  return content && { id, aspect, content, kind: last.kind };
}
