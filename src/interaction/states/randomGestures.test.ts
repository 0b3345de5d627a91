/*
 * Plays random sequences of drags, taps, keys, undos and redos on a small map, then checks that no
 * temporary overlay is left and that undoing everything restores the first state. Each turn brings
 * a move's name and its own seed, from which that move draws its places, modifier keys and
 * interruptions. Time runs on a little after each turn, so moves can also meet animations that are
 * still under way.
 */
import { expect, test } from 'vitest';
import { Point, type SurfacePoint } from '../../foundation/geometry/point.ts';
import { gameSeeds, SeededRandom } from '../../history/testing/draw.ts';
import { differences, stateOf } from '../../history/testing/mapState.ts';
import { playRandomly } from '../../history/testing/randomGame.ts';
import { ImageResource } from '../../model/live/pictures/resources.ts';
import { idOf } from '../../model/records/testing/fullMap.ts';
import { createHands, type Hands } from '../machine/testing/hands.ts';
import { IdleState } from './idleState.ts';

const seeds = gameSeeds(0, 20);

/** A place on a topic, on one of the open menus or handles, or anywhere. */
function anyPlace({ map, viewport }: Hands, draw: SeededRandom): SurfacePoint {
  const { quickMenu, reParentMenu, resizeImageMenu, tieMenu } = map.overlays;
  const topic = draw.oneOf(map.topics);
  // Without relationships there is no curve, and the places that depend on it drop out in the
  // filter below.
  const { bezier } = draw.oneOf(map.relationships) ?? {};
  const places = [
    quickMenu?.plus(new Point(draw.below(30) - 15, draw.below(30) - 15)),
    reParentMenu?.plus(new Point(30, 0)),
    resizeImageMenu?.bottomRight,
    tieMenu,
    bezier?.getControlPoint(1 + draw.below(2)),
    bezier?.middlePoint50,
    topic?.box.center,
    topic?.getQuickMenuPoint(true).plus(new Point(2, -5)),
    topic?.box.getFoldSignRect()?.getCenter(),
  ].filter((place) => place instanceof Point);
  // One time in five, or when nothing suitable is there, the place is anywhere on the page
  // instead.
  const place = draw.below(5) && draw.oneOf(places);
  return place ? viewport.pageFromMap(place).getCopy() : new Point(draw.below(1000), draw.below(700));
}

function press(hands: Hands, draw: SeededRandom) {
  // Shift and space are drawn anew at each press, so neither carries over from an earlier one.
  // Ctrl is left as the `ctrl` move has set it.
  Object.assign(hands.keys, { shift: !draw.below(6), space: !draw.below(10) });
  const finger = { isFinger: !draw.below(2) };
  const { x, y } = anyPlace(hands, draw);
  hands.hover(x, y);
  hands.gesture('touch', x, y, finger);
  if (!draw.below(5)) hands.gesture('hold', x, y, finger);
  return { x, y, finger };
}

/** Some drags are cancelled, and some are interrupted by an undo. */
function drag(hands: Hands, draw: SeededRandom, isFlick = false): void {
  const { x, y, finger } = press(hands, draw);
  const to = anyPlace(hands, draw);
  for (let step = 1; step <= 4; step++) {
    // Goes to the target in four equal steps: from x = 100 to x = 300, these are 150, 200, 250 and
    // 300.
    hands.gesture('drag', x + ((to.x - x) * step) / 4, y + ((to.y - y) * step) / 4, finger);
    // The drag goes on after the undo, so its state must cope with a map that has changed under
    // it.
    if (!draw.below(40)) hands.machine.commands.undo(hands.map);
    if (!draw.below(40)) {
      // A cancelled press gets no further events, neither a drag end nor a release.
      hands.machine.cancelPress();
      return;
    }
  }
  // The swipe must come before the end of the drag: a pan that is already gliding ignores
  // `dragend`, while any other would have gone back by then.
  if (isFlick) hands.gesture('swipe', to.x, to.y, { ...finger, angle: draw.below(360) });
  hands.gesture('dragend', to.x, to.y, finger);
  hands.gesture('release', to.x, to.y, finger);
}

function click(hands: Hands, draw: SeededRandom, name: 'tap' | 'doubletap'): void {
  const { x, y, finger } = press(hands, draw);
  hands.gesture(name, x, y, finger);
  hands.gesture('release', x, y, finger);
}

const MOVES: Readonly<Record<string, (hands: Hands, draw: SeededRandom) => void>> = {
  drag,
  flick: (hands, draw) => drag(hands, draw, true),
  tap: (hands, draw) => click(hands, draw, 'tap'),
  doubletap: (hands, draw) => click(hands, draw, 'doubletap'),
  undo: ({ machine, map }) => machine.commands.undo(map),
  redo: ({ machine, map }) => machine.commands.redo(map),
  relate: ({ machine, map }) => machine.commands.addRelationship(map),
  key: ({ type }, draw) =>
    type(draw.oneOf(['Tab', 'Enter', 'Ctrl+A', 'Ctrl+Shift+B', 'Ctrl+Shift+X', 'Shift+End']) ?? 'Up'),
  // Toggles the key, which then stays held over the following turns. The held keys change before
  // the event is sent, so that handlers see the new state.
  ctrl({ key, keys }) {
    keys.ctrl = !keys.ctrl;
    key(keys.ctrl ? 'kb_ctrl_down' : 'kb_ctrl');
  },
};

test.each(seeds)('undo takes back whatever hands do, and nothing sticks: seed %i', (seed) =>
  playRandomly({
    seed,
    turns: 40,
    names: Object.keys(MOVES),
    async play(turns) {
      const hands = createHands(
        { idle: (item) => new IdleState(item) },
        'C\n  A\n    A1\n    (note)\n  B\nF\n  F1',
      );
      const { map, machine, comeToRest, stack, frames, topic } = hands;
      // Gives one topic a picture of known size, so that the games can also meet the handles for
      // resizing.
      const image = new ImageResource(map, { guid: idOf('image') });
      image.picture = { naturalWidth: 100, naturalHeight: 50 };
      topic('B').setImage(image);
      comeToRest();
      const before = stateOf(map);
      for (const { name, seed } of turns) {
        // A fresh generator for each turn: what a turn draws doesn't depend on how many numbers
        // earlier turns have used.
        const draw = new SeededRandom(seed);
        MOVES[name]?.(hands, draw);
        frames.run(draw.below(500), 50);
      }
      // Quitting lets an open state finish in its own way, as the menu for a dropped topic does by
      // completing the move. Going idle then also leaves states that quitting doesn't end.
      machine.quit();
      machine.goIdle();
      comeToRest();
      const { reParentMenu, resizeImageMenu, tiePreview, relationshipPreview, selectionRectangle } =
        map.overlays;
      const shown = [reParentMenu, resizeImageMenu, tiePreview, relationshipPreview, selectionRectangle];
      // Comparing the list, not its length, shows in a failure what was left open.
      expect(shown.filter(Boolean)).toEqual([]);
      // Goes back to the start of the history, however many steps the moves have recorded, and
      // lets the map settle before it is compared.
      while (!stack.isAtStart) stack.undo();
      comeToRest();
      expect(differences(before, stateOf(map), 20)).toEqual([]);
    },
  }),
);
