/*
 * Runs commands on a small map built from an indented outline, then checks the machine's state,
 * the map's relationships or the recorded steps.
 */
import { expect, it } from 'vitest';
import { Point } from '../foundation/geometry/point.ts';
import { selectionAdd, selectOnly } from '../model/live/selection.ts';
import { EditKind } from '../model/properties/edits.ts';
import { createHands } from './machine/testing/hands.ts';

it('connects two selected items at once; otherwise the user picks the other end', () => {
  const { machine, map, topic } = createHands({}, 'C\n  A\n  B');
  selectOnly(map, topic('A'));
  machine.commands.addRelationship(map);
  expect(machine.isInState('HoverCreateRelationshipState')).toBe(true);
  // With A alone there was no second end, so the state changed; now exactly two items are
  // selected, and A becomes `ref1`, B `ref2`.
  selectionAdd(map, topic('B'));
  machine.commands.addRelationship(map);
  expect(map.relationships.map(({ ref1, ref2 }) => [ref1, ref2])).toEqual([[topic('A'), topic('B')]]);
});

it('some commands end what the user is doing first: a dragged topic is recorded before it is deleted', () => {
  const { machine, gesture, keys, map, topic, steps } = createHands({}, 'C\n  A');
  const { x, y } = topic('A').box.center;
  selectOnly(map, topic('A'));
  machine.go('DragTopicState', topic('A'), new Point(x, y), 0, keys);
  // No release follows: `deleteSelected` calls `machine.quit()` before it deletes, so the move
  // becomes a step of its own, ahead of the deletion.
  gesture('drag', 600, 500);
  machine.commands.deleteSelected(map);
  expect(steps).toEqual([[EditKind.method_Switch_Topic_Position], [EditKind.method_Delete_Selected]]);
});
