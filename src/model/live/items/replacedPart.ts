import type { EditKind } from '../../properties/edits.ts';
import { ValueType } from '../../properties/fieldKinds.ts';
import { type Schema, toJsonText } from '../../records/schema.ts';
import type { MapObject } from '../item.ts';
import type { OpenStep } from '../ports.ts';

interface ReplacedPart<T> {
  kind: EditKind;
  schema: Schema<T>;
  before: T;
  after: T;
  oldIsAuto?: boolean;
  isAuto?: boolean;
}

/** Records in the step that a part of an item was replaced. Its old and new state are recorded as JSON. */
export function addReplacedPart<T>(step: OpenStep, item: MapObject, part: ReplacedPart<T>): void {
  const { kind, schema, before, after, oldIsAuto = false, isAuto = false } = part;
  step.addProperty(item, {
    kind,
    propertyType: ValueType.JSON,
    oldValue: toJsonText(schema, before),
    oldIsAuto,
    value: toJsonText(schema, after),
    isAuto,
  });
}
