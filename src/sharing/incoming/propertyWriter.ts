/** Writes shared properties into the live map, one by one; `updateDependents` then computes what follows from all of them. */
import { parseBool } from '../../foundation/geometry/numbers.ts';
import { Guid } from '../../foundation/guid.ts';
import { WHOLE_PARTS } from '../../history/mapChanges.ts';
import { showTopicImage } from '../../model/live/commands/topicImages.ts';
import { updateDependentValues } from '../../model/live/formats/dependentValues.ts';
import { isRelationship, isTopic, type MapObject } from '../../model/live/item.ts';
import { CustomProperty } from '../../model/live/items/customProperties.ts';
import type { Relationship } from '../../model/live/items/relationship.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import type { MindMap } from '../../model/live/map.ts';
import { cellByNumber } from '../../model/live/propertyCells.ts';
import { setFolded } from '../../model/live/visibility.ts';
import { type Cell, cellOf } from '../../model/properties/cell.ts';
import { PropertyId } from '../../model/properties/edits.ts';
import { readCellValue } from '../../model/properties/valueText.ts';
import { readHandle } from '../../model/records/positions.ts';
import { CONTROL_POINTS, type SharedValue } from '../values.ts';

export class PropertyWriter {
  readonly #written: { item: MapObject; id: number; cell: Cell<unknown> }[] = [];
  readonly #renamed = new Set<Topic>();

  constructor(private readonly map: MindMap) {}

  write(item: MapObject, id: number, { text, isAuto = false }: SharedValue): void {
    const part = item === this.map && WHOLE_PARTS[id];
    const cp = isRelationship(item) && CONTROL_POINTS[id];
    if (part) part.replace(this.map, text);
    else if (cp) moveControlPoint(item, cp, text, isAuto);
    else if (isTopic(item) && id === PropertyId.property_Change_Topic_IsCollapsed) {
      setFolded(item, parseBool(text), isAuto);
    } else this.#writeCell(item, id, text, isAuto);
  }

  #writeCell(item: MapObject, id: number, text: string | undefined, isAuto: boolean): void {
    const cell = cellByNumber(item, id);
    const value = cell && readCellValue(cell.field.code, text);
    if (!cell || value === undefined) return;
    cell.setValue(value, isAuto);
    // The next new relationship looks like the one that was formatted last, by whomever.
    if (isRelationship(item)) cellOf(this.map.nextRelationshipStyle, cell.name)?.setValue(value, isAuto);
    if (isTopic(item) && id === PropertyId.property_Change_Topic_image) {
      showTopicImage(item, this.map.mapImages.getImage(Guid.from(text ?? '')));
    }
    if (item instanceof CustomProperty) this.#renamed.add(item.list.topic);
    this.#written.push({ item, id, cell });
  }

  updateDependents(): void {
    for (const { item, id, cell } of this.#written) {
      // If the value is automatic, what it is computed from may have changed as well.
      cell.recompute();
      updateDependentValues(item, id);
    }
    for (const topic of this.#renamed) topic.notifyCustomProperties();
  }
}

function moveControlPoint(
  line: Relationship,
  cp: 1 | 2,
  text: string | undefined,
  isAutomatic: boolean,
): void {
  line.setControlOffset(cp, isAutomatic ? null : readHandle(text));
  line.setControlPointAutomatic(cp, isAutomatic);
}

/** Puts the handles of a line where their texts say, as far as they are wanted. */
export function roundHandles(line: Relationship, isWanted: (property: number) => boolean): void {
  for (const cp of [1, 2] as const) {
    const cell = cp === 1 ? line.control1polar : line.control2polar;
    if (isWanted(cell.field.id)) moveControlPoint(line, cp, cell.getValue(), cell.isAutomatic());
  }
}
