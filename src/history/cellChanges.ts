/** Applies changes of values that a cell holds. How they glide follows from the table of edits. */
import { settleFollowers } from '../model/live/commands/followers.ts';
import { type IMapItem, isRelationship, isTopic, type MapItem } from '../model/live/item.ts';
import { branchOf, isMapItem } from '../model/live/walks.ts';
import { TRAnimateEnum } from '../model/properties/editEnums.ts';
import { TRPropertyNameEnum, toAnimateType } from '../model/properties/edits.ts';
import { cellOf } from '../model/properties/property.ts';
import { readValue } from '../model/properties/valueText.ts';
import type { TRPropertyValue } from './changeRecords.ts';
import { cellByNumber } from './propertyCells.ts';
import { isFade, type Replay } from './replay.ts';

const { property_Change_Topic_tieWidth: TIE_WIDTH, property_Change_Topic_tieShape: TIE_SHAPE } =
  TRPropertyNameEnum;

/** An unknown number or an unreadable value changes nothing. */
export function changeCell(item: IMapItem, change: TRPropertyValue, replay: Replay): void {
  const id = change.propertyName ?? 0;
  const cell = cellByNumber(item, id);
  const value = cell && readValue(cell.field.code, change.value);
  if (!cell || value === undefined) return;

  const isAuto = change.isAuto === true;
  // The next new relationship looks like the one that was formatted last.
  const remembered = isRelationship(item) && cellOf(replay.map.mementoRelationshipStyle, cell.name);
  const write = () => {
    cell.setValue(value, isAuto);
    if (remembered) remembered.setValue(value, isAuto);
    replay.settle(() => {
      // Somebody may have changed what it follows since the record was made.
      if (isAuto) cell.polish();
      settleFollowers(item, id);
    });
  };

  const animation = toAnimateType(id);
  if (!isMapItem(item)) write();
  else if (isFade(animation)) replay.changeInFade(item, write, fadingAlong(item, id));
  else if (animation !== TRAnimateEnum.color) write();
  else {
    const update = (color: string) => {
      cell.setValue(color, change.oldIsAuto === true);
      settleFollowers(item, id);
    };
    replay.recolor(item, { from: change.oldValue ?? '', to: String(value), update, onEnd: write });
  }
}

/** Ties show the look of other topics too. */
function fadingAlong(item: MapItem, id: number): Iterable<MapItem> {
  if (!isTopic(item)) return [];
  if (id === TIE_WIDTH) return branchOf(item);
  return id === TIE_SHAPE ? item.children : [];
}
