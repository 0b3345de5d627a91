import { expect, test, vi } from 'vitest';
import { atOnce } from '../foundation/piecemeal.ts';
import { Point } from '../foundation/point.ts';
import { useSlowClock } from '../foundation/testing/slowClock.ts';
import { createTopicByUser } from '../model/live/commands/createTopics.ts';
import { changeMapStylePiecemeal } from '../model/live/commands/mapStyle.ts';
import { moveTo } from '../model/live/commands/moveBranch.ts';
import { changeTopicImage } from '../model/live/commands/topicImages.ts';
import { edit, editPiecemeal, group, land } from '../model/live/edit.ts';
import type { PMapDocument } from '../model/live/map.ts';
import { PImage } from '../model/live/pictures/resources.ts';
import { selectOnly } from '../model/live/selection.ts';
import { getDB } from '../model/live/storage/saveMap.ts';
import { TRMainNameEnum, TRPropertyNameEnum } from '../model/properties/edits.ts';
import { PMoveTypeEnum, PUserWantedTopicType } from '../model/properties/viewEnums.ts';
import type { DMapDocument } from '../model/records/mapDocument.ts';
import { idOf } from '../model/records/testing/fullMap.ts';
import { differences, stateOf } from './testing/mapState.ts';
import { styledMap } from './testing/maps.ts';
import { openWithHistory } from './testing/openWithHistory.ts';

/** Topics close to each other, so that a new style moves them. */
function crowdedMap(): DMapDocument {
  const { map } = openWithHistory(styledMap(2));
  selectOnly(map, map.central);
  for (let count = 0; count < 12; count++) createTopicByUser(map, PUserWantedTopicType.child);
  return getDB(map);
}
const CROWDED = crowdedMap();
const STYLE = 20;

// A few topics take as many pieces as thousands would.
useSlowClock();

const write = (map: PMapDocument, text = 'A longer text than before') =>
  edit(map, TRPropertyNameEnum.property_Change_Topic_Text, () => map.topics[1]?.text.changeValue(text));
const move = ({ topics: [, topic] }: PMapDocument) =>
  topic && moveTo(topic, topic.box.center.plus(new Point(0, 300)), PMoveTypeEnum.withCallouts);

/** What may happen to a map at any moment, by somebody who has held it all the while. */
const MEANWHILE: Readonly<Record<string, (map: PMapDocument) => unknown>> = {
  'an edit': write,
  'edits that are told as one': (map) => {
    const told: number[] = [];
    map.journal.onChange(({ kind }) => told.push(kind));
    group(map, () => [write(map), write(map, 'B')], TRMainNameEnum.method_Create_CopyPaste);
    return told.slice(-1);
  },
  'an undo': ({ stack }) => atOnce(stack.undoPiecemeal()),
  'the end of a drag': (map) => land(map, { duration: 1, ease: (part) => part }, () => move(map)),
  'a change by others': (map) => map.journal.during(0, 'others', () => move(map)),
  'a save': (map) => getDB(map).topics.map(({ posReal }) => posReal),
  'a question for unsaved work': ({ stack }) => stack.reach,
  'a look at its topics': ({ topics }) => topics.map(({ box }) => String(box.center)),
};

test.each(Object.entries(MEANWHILE))(
  '%s finds the map whole while it gets a new style',
  (_name, meanwhile) => {
    const [whole, map] = [openWithHistory(CROWDED).map, openWithHistory(CROWDED).map];
    // What nobody has seen yet is only computed when it is read.
    expect(differences(stateOf(whole), stateOf(map))).toEqual([]);
    atOnce(changeMapStylePiecemeal(whole, STYLE));
    map.longEdit.start(changeMapStylePiecemeal(map, STYLE));
    expect(map.longEdit.isUnderWay).toBe(true);
    expect(meanwhile(map)).toEqual(meanwhile(whole));
    expect(differences(stateOf(whole), stateOf(map))).toEqual([]);
    for (const { stack } of [whole, map])
      for (let steps = 0; steps < 3; steps++) atOnce(stack.undoPiecemeal());
    expect(differences(stateOf(whole), stateOf(map))).toEqual([]);
  },
);

/** What the program keeps beside a map while it is open. Whatever else a map has belongs to its `MapContents`. */
const NO_CONTENTS = new Set<PropertyKey>([
  ...['map', 'itemType', 'ancestor', 'isSelected', 'lastUser', 'lastUserColor', 'lastUserAction', 'action'],
  ...['ports', 'surroundings', 'screen', 'longEdit', 'room', 'moved', 'alphas', 'attachments', '_metadata_'],
  ...['overlays', 'lastPlace', 'letGo', 'settleHand', 'eventSelectionChanged', 'eventPictureCame'],
]);

test('whoever looks at anything in a map finishes first what is being changed there', () => {
  const { map } = openWithHistory(styledMap(2));
  const names = new Set<PropertyKey>();
  for (let owner = map; owner !== Object.prototype; owner = Object.getPrototypeOf(owner))
    for (const name of Reflect.ownKeys(owner)) names.add(name);
  const isHalf = (name: PropertyKey) => {
    map.longEdit.start(changeMapStylePiecemeal(map, STYLE));
    return typeof Reflect.get(map, name) !== 'function' && map.longEdit.isUnderWay;
  };
  expect([...names].filter((name) => !NO_CONTENTS.has(name) && isHalf(name))).toEqual([]);
});

test('a picture that comes while its choice is being undone does not show', async () => {
  const { map, stack, pictures } = openWithHistory(styledMap(2));
  pictures.onDemand = true;
  selectOnly(map, map.central);
  changeTopicImage(map, new PImage(map, { guid: idOf('upload'), name: 'upload' }));
  const { central } = map;
  map.longEdit.start(stack.undoPiecemeal());
  expect([map.longEdit.isUnderWay, central?.myIImage?.guID]).toEqual([true, idOf('upload')]);
  await pictures.arrive();
  expect([map.longEdit.isUnderWay, central?.myIImage]).toEqual([false, null]);
});

test('after an error in the middle the map can be changed, and what was done can be undone', () => {
  const { map, stack } = openWithHistory(styledMap(2));
  const before = stateOf(map);
  const tell = vi.fn();
  vi.stubGlobal('reportError', tell);
  const work = editPiecemeal(map, TRPropertyNameEnum.property_Change_Topic_Text, function* () {
    map.topics[1]?.text.changeValue('Half');
    yield;
    throw new Error('Failed');
  });
  map.longEdit.start(work);
  write(map);
  expect(tell).toHaveBeenCalledOnce();
  expect(map.journal.notes).toBeUndefined();
  stack.undo();
  expect(map.topics[1]?.text.getValue()).toBe('Half');
  stack.undo();
  expect(differences(before, stateOf(map))).toEqual([]);
});
