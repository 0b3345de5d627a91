/*
 * Checks where a view puts known points of a map on the page, and at what scale, after it was
 * zoomed, panned, turned, fitted or moved aside for texts and panels. `open` builds a test map
 * with a view whose window, motion and free area the test controls. Movements glide, so a test
 * calls `frames.run` before it reads the final place, unless it opened the view with `isStill`. In
 * the default window of 1000 by 700 the origin starts at 500,350, and the expected numbers count
 * from there.
 */
import { describe, expect, it } from 'vitest';
import { Point, Size } from '../foundation/geometry/point.ts';
import { Rect } from '../foundation/geometry/rect.ts';
import { setMapStyle } from '../model/live/formats/mapStyle.ts';
import { RecordingStack } from '../model/live/testing/fakePorts.ts';
import { openTestMap } from '../model/live/testing/openTestMap.ts';
import type { Pane } from './canvas/surface.ts';
import { Viewport } from './viewport.ts';

const ORIGIN = new Point();

interface Opening {
  outline?: string;
  pane?: Partial<Pane>;
  /**
   * When true, movements arrive at once and no frames have to run.
   */
  isStill?: boolean;
  /**
   * The part of the page that the tools leave free. It is a function because a test may change the
   * answer after the view was made; null leaves the whole window.
   */
  freeArea?: () => Rect | null;
}

/**
 * The view is created inside `partsFor`, while the map is being opened, so it has to be carried
 * out through a variable. The returned `shown` is the very object that the view reads its window
 * from: a test resizes the window by writing to it.
 */
function open({ outline = '', pane = {}, isStill = false, freeArea }: Opening = {}) {
  const shown = { width: 1000, height: 700, ratio: 1, ...pane };
  let view: Viewport | undefined;
  const opened = openTestMap(outline, {
    partsFor: (map) => {
      view = new Viewport(
        map,
        () => shown,
        () => isStill,
        freeArea,
      );
      return { stack: new RecordingStack(), viewport: view };
    },
  });
  if (!view) throw new Error('The map has asked for no view');
  return { ...opened, view, shown };
}

describe('Viewport', () => {
  // At a density of 2 the surface point 200,100 is 100,50 on the page, which is 400 left of the
  // middle and 300 above it.
  it('starts with the origin in the middle; page pixels and surface pixels differ by the density', () => {
    const { view } = open({ pane: { ratio: 2 } });
    expect(view.pageFromMap(ORIGIN)).toEqual(new Point(500, 350));
    expect(view.mapFromSurface(new Point(1000, 700)).equals(ORIGIN)).toBe(true);
    expect(view.mapFromSurface(new Point(200, 100))).toEqual(new Point(-400, -300));
  });

  // The limits are ten steps either way. After 3 steps, 5 and 5 more would make 13 but stop at 10;
  // 25 steps back would lead to -15 but stop at -10.
  it('zooms by steps about a point that stays in place, within limits', () => {
    const { view } = open();
    const point = new Point(100, 50);
    const before = view.pageFromMap(point);
    view.zoomMap(3, point);
    expect(view.scale).toBeCloseTo(1.1 ** 3);
    expect(view.pageFromMap(point).equals(before)).toBe(true);
    view.zoomMap(5, ORIGIN);
    view.zoomMap(5, ORIGIN);
    expect(view.scale).toBeCloseTo(1.1 ** 10);
    view.zoomMap(-25, ORIGIN);
    expect(view.scale).toBeCloseTo(1.1 ** -10);
    expect(view.currentZoom).toBeCloseTo(-10);
  });

  // The scale 0.1 is below the lower limit of 1.1 ** -10, about 0.39. Merely clamping to the limit
  // would enlarge the map when somebody zooms out, so the scale stays; zooming in goes on from 0.1
  // rather than jumping to the limit.
  it('never zooms the wrong way from a scale beyond the limits', () => {
    const { view } = open();
    view.setMatrix(view.getCurrentMatrix().scale(0.1, 0.1));
    view.zoomMap(-1, ORIGIN);
    expect(view.scale).toBeCloseTo(0.1);
    view.zoomMap(1, ORIGIN);
    expect(view.scale).toBeCloseTo(0.11);
    view.zoomMapRemember(ORIGIN);
    view.zoomMapPinch(0.5);
    expect(view.scale).toBeCloseTo(0.11);
    view.zoomMapPinch(2);
    expect(view.scale).toBeCloseTo(0.22);
  });

  // The factor counts from the scale at `zoomMapRemember`, not from the last pinch: after 0.7, a
  // factor of 1 gives 2 again and not 1.4. The other rows ask for 0.2 and 3, beyond the limits of
  // about 0.39 and 2.59, and end a little inside them.
  it.each([
    [1, 0.2, 0.42684],
    [2, 1, 2],
    [2, 1.5, 2.34371],
  ])('pinches from the scale %f by %f to %f, whatever came in between', (scale, factor, expected) => {
    const { view } = open();
    view.setMatrix(view.getCurrentMatrix().scale(scale, scale));
    const center = new Point(30, 40);
    const before = view.pageFromMap(center);
    view.zoomMapRemember(center);
    view.zoomMapPinch(0.7);
    view.zoomMapPinch(factor);
    expect(view.scale).toBeCloseTo(expected);
    expect(view.pageFromMap(center).equals(before)).toBe(true);
  });

  // At the scale 1.21 the text would be at 500 + 900 * 1.21 = 1589, outside the window, so the
  // view has to move for it. No frames run here: each result is read right after its call.
  it('jumps instead of gliding for people who want less motion, and still returns from a text', () => {
    const { view } = open({ isStill: true });
    view.zoomMapAnimate(2, ORIGIN);
    expect(view.scale).toBeCloseTo(1.21);
    const [before, text] = [view.pageFromMap(ORIGIN), new Point(900, 0)];
    const place = view.makeRoomForText(text, false);
    expect([view.pageFromMap(text).equals(place), view.pageFromMap(ORIGIN).equals(before)]).toEqual([
      true,
      false,
    ]);
    view.panMapBack(ORIGIN);
    expect(view.pageFromMap(ORIGIN).equals(before)).toBe(true);
  });

  // The point is given in surface pixels, the answer is the shift in page pixels. 30 from the
  // right and 10 from the top both pan by 4, while 50 from an edge is already too far. At double
  // density 98 is 49 on the page, just near enough.
  it('pans along with a drag near the edges', () => {
    const { view } = open();
    expect(view.panNearEdge(new Point(970, 10))).toEqual(new Point(-4, 4));
    expect(view.pageFromMap(ORIGIN)).toEqual(new Point(496, 354));
    expect(view.panNearEdge(new Point(50, 300))).toEqual(ORIGIN);
    // The same distance from the edge, on a display of double density.
    expect(open({ pane: { ratio: 2 } }).view.panNearEdge(new Point(98, 600))).toEqual(new Point(4, 0));

    // The shift follows the page and not the axes of the map, so a quarter turn doesn't change its
    // direction.
    const turned = open({ isStill: true }).view;
    turned.rotateMap(Math.PI / 2);
    turned.panNearEdge(new Point(970, 300));
    expect(turned.pageFromMap(ORIGIN).equals(new Point(496, 350))).toBe(true);
  });

  // The 200 added to each side length are a margin of 100 map units all around. `rect` belongs to
  // the live topic, so changing it changes what the next fit has to show.
  it('fits the whole map with a margin, and shows an empty one in its natural size at any density', () => {
    const { view, topic, frames, shown } = open({ outline: 'C', pane: { ratio: 2 } });
    const { rect } = topic('C').box;
    rect.setPosition(new Point(1000, 0));
    view.fitWholeMap();
    frames.run(1100);
    const scale = Math.min(shown.width / (rect.width + 200), shown.height / (rect.height + 200));
    expect(view.scale).toBeCloseTo(scale);
    expect(view.pageFromMap(rect.getCenter()).equals(new Point(500, 350))).toBe(true);

    // With a width of 4000 the scale would be 1000 / 4200, and the margin of 100 units would
    // shrink to about 24 page pixels. The check for more than 80 therefore needs a margin that is
    // measured on the page.
    rect.setSize(new Size(4000, 100));
    view.fitWholeMap();
    frames.run(1100);
    // The map doesn't reach under the tools at the edge.
    expect(view.pageFromMap(rect.topLeft).x).toBeGreaterThan(80);

    const empty = open({ pane: { ratio: 2 } });
    empty.view.fitWholeMap();
    empty.frames.run(1100);
    expect([String(empty.view.pageFromMap(ORIGIN)), empty.view.scale]).toEqual(['500,350', 1]);
  });

  // A resized window alone moves nothing: the origin stays at 500,350 until `keepMiddle` takes the
  // new size into account. Then the middle is 200,400.
  it('aims at the present middle after the window has changed', () => {
    const { view, frames, shown } = open();
    [shown.width, shown.height] = [400, 800];
    expect(view.pageFromMap(ORIGIN)).toEqual(new Point(500, 350));
    view.keepMiddle();
    view.centerMapAt(new Point(10, 20));
    frames.run(300);
    expect(view.pageFromMap(new Point(10, 20)).equals(new Point(200, 400))).toBe(true);
    // The answer is given before the glide has begun, yet tells where the second point will be at
    // its end.
    const told = view.panToText(ORIGIN, new Point(5, 5));
    frames.run(300);
    expect(view.pageFromMap(ORIGIN).equals(new Point(70, 360))).toBe(true);
    expect(told.equals(view.pageFromMap(new Point(5, 5)))).toBe(true);
    view.panMapBack(ORIGIN);
    frames.run(300);
    expect(view.pageFromMap(new Point(10, 20)).equals(new Point(200, 400))).toBe(true);
    Object.assign(shown, { width: 800, height: 400 });
    view.keepMiddle();
    expect(view.pageFromMap(new Point(10, 20)).equals(new Point(400, 200))).toBe(true);
  });

  // The middle of the window is 180,370, that of the free area 60 + 150, 60 + 300 = 210,360; hence
  // the shift by 30,-10. `view.center` also means the map point in the middle of the free area.
  // The fit divides the free width of 300, not the 360 of the window.
  it('fits and centres the map in what the tools of a small window leave free, also when they come later', () => {
    let free: Rect | null = null;
    const pane = { width: 360, height: 740 };
    const { view, topic } = open({ outline: 'C', pane, isStill: true, freeArea: () => free });
    const middle = () => view.pageFromMap(topic('C').box.center);
    const before = middle();
    free = new Rect(60, 60, 300, 600);
    view.keepMiddle();
    expect(middle().minus(before)).toEqual(new Point(30, -10));
    view.fitWholeMap();
    expect(middle().equals(new Point(210, 360))).toBe(true);
    expect(view.scale).toBeCloseTo(300 / (topic('C').box.rect.width + 200));
    view.centerMapAt(topic('C').box.center);
    expect([middle().equals(new Point(210, 360)), view.center.equals(topic('C').box.center)]).toEqual([
      true,
      true,
    ]);
  });

  // Each call gives the place announced for the text and, after going back, that of the origin.
  // The text at 690 is lifted to 652, and since 690 is still inside the window, the view returns.
  // The last text would be at -50, out of sight, so the view keeps its shift of 98 and the origin
  // stays at 448. That call has to come last, as the others count from the untouched start.
  it('makes room for a text box, and goes back unless the text would be out of sight then', () => {
    const { view, frames } = open();
    const write = (text: Point, hasScreenKeyboard = false) => {
      const place = view.makeRoomForText(text, hasScreenKeyboard);
      frames.run(300);
      expect(view.pageFromMap(text).distanceTo(place)).toBeLessThan(0.001);
      view.panMapBack(text);
      frames.run(300);
      return [place, view.pageFromMap(ORIGIN)].map(String);
    };
    expect(write(new Point(100, 300))).toEqual(['600,650', '500,350']);
    expect(write(new Point(100, 340))).toEqual(['600,652', '500,350']);
    expect(write(new Point(100, 100), true)).toEqual(['600,302', '500,350']);
    expect(write(new Point(100, -400))).toEqual(['600,48', '500,448']);
  });

  // The calls build on each other. The second area would be at 1100,-50 and comes to 816,72, so
  // that its right end is 84 from the edge. This leaves the origin at 216,472; the third area is
  // then too far left only, and its y stays 472.
  it('moves only as far as necessary to show a place beside the tools', () => {
    const { view, frames } = open();
    const shownAt = (x: number, y: number) => {
      view.bringIntoSight(new Rect(x, y, 100, 20));
      frames.run(300);
      return view.pageFromMap(new Point(x, y)).toString();
    };
    expect(shownAt(0, 0)).toBe('500,350');
    expect(shownAt(600, -400)).toBe('816,72');
    expect(shownAt(-900, 0)).toBe('84,472');
  });

  // The columns after the name are the middle of topic A, whether the window is small, whether the
  // view stays untouched, and whether A is in sight. At 700 a shift is enough; at 1100 the map
  // must shrink; at 2500 showing everything would need a scale below 0.5, so A is left outside.
  it.each<[string, Point, boolean, boolean, boolean]>([
    ['where it stands, when that is in sight', new Point(100, 50), false, true, true],
    ['in its natural size, when that has room', new Point(700, 0), false, false, true],
    ['whole, and smaller, when it is larger than the window', new Point(1100, 0), false, false, true],
    ['readable around its middle, when it is far larger', new Point(2500, 0), false, false, false],
    ['readable around its middle, in a small window', new Point(2500, 0), true, false, false],
  ])('opens a map %s', (_, place, isSmall, staysThere, isWhole) => {
    const freeArea = isSmall ? () => new Rect(60, 60, 300, 600) : undefined;
    const { view, topic } = open({ outline: 'C\n  A', ...(freeArea && { freeArea }) });
    topic('A').box.setCenter(place);
    const before = view.getCurrentMatrix();
    view.showOpened();
    expect(view.getCurrentMatrix().equals(before)).toBe(staysThere);
    const window = new Rect(0, 0, 1000, 700);
    expect(window.contains(view.pageFromMap(topic('A').box.center))).toBe(isWhole);
    expect(view.scale).toBeGreaterThan(0.5);
    expect(view.scale === 1).toBe(place.x < 1000);
  });

  // A at 800 would be at 1300 on the page if the view stayed as it was. The small pan then counts
  // as a move by the user, after which `followPicture` leaves the view alone.
  it('shows a map whole again that has grown with its pictures, unless somebody has moved the view', () => {
    const { view, topic } = open({ outline: 'C\n  A' });
    const isSeen = () => new Rect(0, 0, 1000, 700).contains(view.pageFromMap(topic('A').box.center));
    view.showOpened();
    topic('A').box.setCenter(new Point(800, 0));
    view.followPicture();
    expect(isSeen()).toBe(true);
    view.panMap(new Point(10, 0));
    topic('A').box.setCenter(new Point(1300, 0));
    view.followPicture();
    expect(isSeen()).toBe(false);
  });

  // The free area begins at 60, so the first topic starts 12 beside it.
  it('opens a large map in a small window without an empty half beside its first topic', () => {
    const { view, topic } = open({ outline: 'C\n  A', freeArea: () => new Rect(60, 60, 300, 600) });
    topic('A').box.setCenter(new Point(2500, 0));
    view.showOpened();
    expect(view.pageFromMap(topic('C').box.rect.topLeft).x).toBeCloseTo(72);
  });

  // With 12 kept free on both sides, 72 to 378 can be used, which is 306. Parent and topic
  // together take 280 in the first row and fit as they are. In the second they take 600, which
  // gives 306 / 600 = 0.51. In the third they take 1100 and would need 0.28, so the topic alone
  // goes to 72 and its parent ends up at -928.
  it.each([
    ['together with its parent', 80, [72, 352], 1],
    ['with its parent, smaller', 400, [72, 378], 0.51],
    ['alone, when texts could not be read otherwise', 900, [-928, 172], 1],
  ])('shows a topic of a small window %s', (_, x, [start, end], scale) => {
    const freeArea = () => new Rect(60, 0, 330, 800);
    const { view } = open({ pane: { width: 390, height: 800 }, isStill: true, freeArea });
    const parent = new Rect(-100, 0, 200, 20);
    // Puts both out of sight first, so that the view has to move in every row.
    view.panMap(new Point(-2000, 0));
    view.bringIntoSight(new Rect(x, 0, 100, 20), parent);
    expect(view.pageFromMap(parent.topLeft).x).toBeCloseTo(start ?? 0);
    expect(view.pageFromMap(new Point(x + 100, 0)).x).toBeCloseTo(end ?? 0);
    expect(view.scale).toBeCloseTo(scale);
  });

  // `x` is where the new style puts topic A, and the last value is the scale at the start, 1 if
  // left out. Showing A at 3000 takes about 0.27. From the scale 1 the view stops at 0.5 and
  // leaves A cut off, but from 0.4, already below that, it shrinks all the way.
  it.each([
    ['as it is', 350, { isWhole: true, scale: 1 }],
    ['elsewhere', 600, { isWhole: true, scale: 1 }],
    ['smaller', 1000, { isWhole: true, scale: expect.closeTo(0.81) }],
    ['readable', 3000, { isWhole: false, scale: 0.5 }],
    ['smaller where nothing could be read', 3000, { isWhole: true, scale: expect.closeTo(0.27) }, 0.4],
  ])(
    'shows %s what a new style moves out of sight, and comes back with the old sizes',
    (_, x, shown, scale = 1) => {
      const { map, view, topic } = open({ outline: 'C\n  A\n  B', isStill: true });
      const [C, A, B] = [topic('C').box, topic('A').box, topic('B').box];
      A.setPosition(new Point(300, 0));
      // A topic that was out of sight before doesn't count.
      B.setPosition(new Point(-3000, 0));
      view.setMatrix(view.getCurrentMatrix().scaleAtPrepend(scale, scale, 0, 0));
      const start = view.getCurrentMatrix();
      map.journal.onChangeLast((changes) => view.keepInSight(changes));
      // Writes the map's present styles back and moves A in the same record, as a style with other
      // sizes would do.
      const tryStyle = (place: number) =>
        map.journal.record(0, 'edit', () => {
          setMapStyle(map, map.mapStyles.toRecord());
          A.setPosition(new Point(place, 0));
        });
      tryStyle(x);
      const [left, right] = [view.pageFromMap(C.rect.topLeft).x, view.pageFromMap(A.rect.bottomRight).x];
      expect({ isWhole: left > 0 && right < 1000, scale: view.scale }).toEqual(shown);
      // Even where A has no room, the central topic at the beginning must stay in sight.
      expect(left).toBeGreaterThan(0);
      // After a detour by 700, the old place of A must bring back exactly the matrix from before
      // the first style, not one computed anew.
      tryStyle(700);
      tryStyle(300);
      expect(view.getCurrentMatrix()).toEqual(start);
    },
  );

  // The item is at 500 to 600 on the page, under a panel that reaches from 100 to 600. Opening the
  // panel twice must not replace the remembered view by the one already moved aside. A pan by the
  // user drops that memory, so `panMapBack` then changes nothing.
  it('goes back when nothing covers the item any more, unless somebody has moved the map', () => {
    const { view } = open({ isStill: true });
    const openPanel = () => view.uncover(new Rect(0, 0, 100, 20), new Rect(100, 200, 500, 400));
    const before = view.getCurrentMatrix();
    openPanel();
    openPanel();
    expect(view.getCurrentMatrix().equals(before)).toBe(false);
    view.panMapBack(ORIGIN);
    expect(view.getCurrentMatrix().equals(before)).toBe(true);
    openPanel();
    view.panMap(new Point(5, 0));
    const moved = view.getCurrentMatrix();
    view.panMapBack(ORIGIN);
    expect(view.getCurrentMatrix().equals(moved)).toBe(true);
  });

  // The panel ends at 600, so the item goes to 616, with a gap of 16. Turning the window takes it
  // to 400,416, below the new height of 400. The next result has the y of 200, the middle of the
  // new window, so room is made from where the item was before the first panel.
  it('makes room beside a panel again when the item is out of view after the window was turned', () => {
    const { view, shown } = open({ isStill: true, pane: { width: 400, height: 800 } });
    const item = new Rect(0, 0, 100, 20);
    view.uncover(item, new Rect(0, 0, 400, 600));
    expect(view.pageFromMap(ORIGIN)).toEqual(new Point(200, 616));
    Object.assign(shown, { width: 800, height: 400 });
    view.keepMiddle();
    view.uncover(item, new Rect(0, 0, 500, 300));
    expect(view.pageFromMap(ORIGIN)).toEqual(new Point(516, 200));
  });

  // The steps share one view, each starting where the last one ended. In the second the ways out
  // are 516 to the left, 116 to the right, 186 up and 266 down, each with a gap of 16; the
  // shortest leads to 616,350.
  it('moves an area out from under a cover on the page by the shortest way', () => {
    const { view, frames } = open();
    type Cover = [number, number, number, number];
    const bringBeside = (area: Rect, cover: Cover) => {
      view.uncover(area, new Rect(...cover));
      frames.run(300);
      return view.pageFromMap(area.topLeft).toString();
    };
    const shownAt = (...cover: Cover) => bringBeside(new Rect(0, 0, 100, 20), cover);
    expect(shownAt(100, 0, 300, 700)).toBe('500,350');
    expect(shownAt(100, 200, 500, 400)).toBe('616,350');
    // There is no room at all.
    expect(shownAt(0, 0, 1000, 700)).toBe('616,350');
    // The area is wider than what the tools leave free, but has room below.
    expect(bringBeside(new Rect(0, 0, 900, 20), [100, 0, 500, 400])).toBe('84,416');
    // Only its beginning has room.
    expect(bringBeside(new Rect(0, 0, 900, 20), [0, 0, 600, 700])).toBe('616,416');
    // The two pans take the area from 616 to 84 and on to -50, so that the left edge cuts it in
    // half.
    view.panMap(new Point(-532, 0));
    // An area that is cut off by an edge is moved too, but one that is out of sight stays there.
    view.panMap(new Point(-134, 0));
    // At 84 the area would be under the cover, which begins at 200, so it also goes up: 200 - 16 -
    // 20 = 164.
    expect(shownAt(100, 200, 500, 400)).toBe('84,164');
    // Now the area ends at -16, wholly outside, and nothing moves.
    view.panMap(new Point(-200, 0));
    expect(shownAt(100, 200, 500, 400)).toBe('-116,164');
  });

  // The second step counts from the goal of the first, not from the scale reached so far;
  // otherwise the end would fall short of 1.21. It also starts from the present scale, without a
  // jump.
  it('goes as far with two quick steps as with two slow ones', () => {
    const { view, frames } = open();
    view.zoomMapAnimate(1, ORIGIN);
    frames.run(100);
    const between = view.scale;
    view.zoomMapAnimate(1, ORIGIN);
    expect(view.scale).toBe(between);
    frames.run(300);
    expect(view.scale).toBeCloseTo(1.1 ** 2);
  });

  // Zooming about the origin keeps it at 500, so its whole shift comes from the pan. That is given
  // in map units and therefore grows with the scale at which the glide stopped.
  it('stops gliding when the user moves it', () => {
    const { view, frames } = open();
    view.resetMatrixSkewRotate();
    view.zoomMapAnimate(5, ORIGIN);
    frames.run(100);
    const between = view.scale;
    view.panMap(new Point(10, 0));
    frames.run(300);
    expect(view.scale).toBe(between);
    expect(view.pageFromMap(ORIGIN).x).toBeCloseTo(500 + 10 * between);
  });

  // The pan puts the origin at 600,350, which is 100 to the right of the middle; a quarter turn
  // counter-clockwise takes it to 100 above, 500,250. Setting the map upright keeps it there and
  // only removes turn and skew, so 7 units to the right are 7 pixels again.
  it('turns the map counter-clockwise about the middle of the window, skews it, and sets it upright', () => {
    const { view, frames } = open();
    view.panMap(new Point(100, 0));
    view.rotateMap(Math.PI / 2);
    frames.run(2100);
    expect(view.pageFromMap(ORIGIN).equals(new Point(500, 250))).toBe(true);
    view.skewMapX(0.2);
    frames.run(2100);
    view.resetMatrixSkewRotate();
    frames.run(1100);
    expect(view.pageFromMap(ORIGIN).equals(new Point(500, 250))).toBe(true);
    expect(view.pageFromMap(new Point(7, 0)).equals(new Point(507, 250))).toBe(true);
  });
});
