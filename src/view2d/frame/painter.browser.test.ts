/*
 * Draws small maps onto real canvases and compares the pixels read back with expected colours,
 * which shows what reaches the screen rather than which calls were made. A picture of four
 * coloured quarters serves as background, so one pixel tells which part of it landed there and
 * whether it was mirrored or turned. Surfaces have ratio 1, so page pixels and canvas pixels
 * coincide. Pictures have to be loaded before a map is drawn, and the pixels are copied once,
 * after drawing.
 */
import { describe, expect, it } from 'vitest';
import { Matrix } from '../../foundation/geometry/matrix.ts';
import { Point } from '../../foundation/geometry/point.ts';
import { Rect } from '../../foundation/geometry/rect.ts';
import { Boundary } from '../../model/live/items/boundary.ts';
import { Relationship } from '../../model/live/items/relationship.ts';
import type { MindMap } from '../../model/live/map.ts';
import { selectionAdd } from '../../model/live/selection.ts';
import { openTestMap } from '../../model/live/testing/openTestMap.ts';
import { BackgroundPlacement, BackgroundTransform } from '../../model/properties/enums.ts';
import { type Pane, Surface } from '../canvas/surface.ts';
import { renderPng } from '../renderPng.ts';
import { drawToolTip } from './drawPreviews.ts';
import { drawMap, mapPictureOf } from './painter.ts';

/**
 * Wider than high, so that a square picture ends up differently when fitted (60 × 60), filling (80
 * × 80) and stretched (80 × 60).
 */
const PANE: Pane = { width: 80, height: 60, ratio: 1 };

function surfaceOf(pane: Pane): Surface {
  const surface = new Surface(document.createElement('canvas'));
  surface.resize(pane);
  return surface;
}

/** Reads the colours of a surface by place, in surface pixels. */
function pixelsOf({ canvas }: Surface) {
  // This is a copy, so whatever is drawn on the surface later doesn't show up in `at`.
  const data = canvas.getContext('2d')?.getImageData(0, 0, canvas.width, canvas.height).data ?? [];
  // Four bytes belong to a pixel, row by row: in a surface 80 wide, (37, 27) begins at 4 * (27 *
  // 80 + 37) = 8788. Alpha is dropped, so a transparent pixel reads as black; tests that expect
  // white have to paint it first.
  const at = (x: number, y: number) => [...data.slice(4 * (y * canvas.width + x)).slice(0, 3)].join();
  return { data, at };
}

async function load(address: string): Promise<HTMLImageElement> {
  const image = new Image();
  image.src = address;
  // Waits until the picture can be drawn at once, as drawing the map doesn't wait for it.
  await image.decode();
  return image;
}

/**
 * Written just as `at` joins the bytes, so they can be compared as strings and also be put into
 * `rgb()`.
 */
const [RED, GREEN, BLUE, YELLOW] = ['255,0,0', '0,255,0', '0,0,255', '255,255,0'];
const WHITE = '255,255,255';

/** A picture with red and green above, blue and yellow below. */
function quarters(width = 20, height = 20): Promise<HTMLImageElement> {
  const { canvas } = surfaceOf({ width, height, ratio: 1 });
  const context = canvas.getContext('2d');
  [RED, GREEN, BLUE, YELLOW].forEach((color, i) => {
    if (!context) return;
    context.fillStyle = `rgb(${color})`;
    // The remainder of `i` gives the column and `i >> 1` the row: the third colour, with i = 2,
    // begins at x = 0 and y = height / 2.
    context.fillRect(((i % 2) * width) / 2, (i >> 1) * (height / 2), width / 2, height / 2);
  });
  return load(canvas.toDataURL());
}

function emptyMap(): MindMap {
  const { map } = openTestMap('');
  // Makes places that no picture covers read as `WHITE`.
  map.bgColor.setValue('0xffffffff');
  return map;
}

describe('backgrounds', () => {
  const ORIGIN_AT_40_30 = Matrix.identity.translate(40, 30);
  const { centerBackground, normalBackground, flipBackgroundHorizontally } = BackgroundPlacement;
  const { flipBackgroundVertically, flipBackgroundHorizontallyAndVertically } = BackgroundPlacement;
  const { fitBackground, fillBackground, stretchBackground, fixedOnScreen } = BackgroundPlacement;

  // For a picture of 20 × 20, centred covers x from 30 to 50, so the corner stays white. Tiles
  // begin at the origin instead, where four of them meet: the pixel above and to the left is the
  // lower right quarter of its tile, yellow. Those fixed on the screen begin at the window's
  // corner, so x = 37 is 17 into a tile and y = 27 is 7 into it: green.
  it.each([
    // The expected colours around the map's origin, and at the corner of the window.
    ['centred', centerBackground, [RED, GREEN, BLUE, YELLOW], WHITE],
    ['tiled', normalBackground, [YELLOW, BLUE, GREEN, RED], BLUE],
    ['tiled and mirrored sideways', flipBackgroundHorizontally, [BLUE, YELLOW, RED, GREEN], YELLOW],
    ['tiled and upside down', flipBackgroundVertically, [GREEN, RED, YELLOW, BLUE], RED],
    ['tiled and turned', flipBackgroundHorizontallyAndVertically, [RED, GREEN, BLUE, YELLOW], GREEN],
    ['fitted', fitBackground, [RED, GREEN, BLUE, YELLOW], WHITE],
    ['filling', fillBackground, [RED, GREEN, BLUE, YELLOW], RED],
    ['stretched', stretchBackground, [RED, GREEN, BLUE, YELLOW], RED],
    ['fixed on the screen', fixedOnScreen, [GREEN, RED, YELLOW, BLUE], RED],
  ])('%s', async (_name, placement, around, corner) => {
    const map = emptyMap();
    map.backgroundImage.picture = await quarters();
    map.bgImagePlacement.setValue(placement);
    const surface = surfaceOf(PANE);
    drawMap(surface.pen, map, { matrix: ORIGIN_AT_40_30, pane: PANE });
    const { at } = pixelsOf(surface);
    // Three pixels from the origin on both axes: above left, above right, below left, below right,
    // the order of the colours in `quarters`.
    expect([at(37, 27), at(43, 27), at(37, 33), at(43, 33)]).toEqual(around);
    expect(at(2, 2)).toBe(corner);
  });

  it('turn with the map only if they are set to', async () => {
    const map = emptyMap();
    map.foregroundImage.picture = await quarters();
    const quarterTurn = Matrix.identity.rotate(Math.PI / 2).translate(40, 30);
    const { fixedOnMap, fixedOnMapSK } = BackgroundTransform;
    const topLeft = (transform: BackgroundTransform) => {
      map.fgImageTransform.setValue(transform);
      map.fgIsTransformable.setValue(false);
      const surface = surfaceOf(PANE);
      drawMap(surface.pen, map, { matrix: quarterTurn, pane: PANE });
      // Five pixels above and to the left of the origin. A quarter turn brings the map's lower
      // left there, which is blue; a picture that stays upright still shows its red quarter.
      return pixelsOf(surface).at(35, 25);
    };
    expect(topLeft(fixedOnMap)).toBe(RED);
    expect(topLeft(fixedOnMapSK)).toBe(BLUE);
  });
});

it('draws pictures much smaller without jags also where the browser has no setting for it', async () => {
  const { canvas } = surfaceOf({ width: 64, height: 64, ratio: 1 });
  // Black columns alternate with transparent ones, so over white the average is a grey of about
  // 127, while single pixels would give 0 or 255.
  for (let x = 0; x < 64; x += 2) canvas.getContext('2d')?.fillRect(x, 0, 1, 64);
  const stripes = await load(canvas.toDataURL());
  const surface = surfaceOf(PANE);
  const { pen } = surface;
  // Such a browser draws single pixels of the picture, without blending them.
  pen.context.imageSmoothingEnabled = false;
  const setting = Object.getOwnPropertyDescriptor(
    CanvasRenderingContext2D.prototype,
    'imageSmoothingQuality',
  );
  // The property sits on the prototype, which all contexts share, so it is put back before the
  // expectations: a failing one would otherwise leave it missing for later tests.
  Reflect.deleteProperty(CanvasRenderingContext2D.prototype, 'imageSmoothingQuality');
  pen.begin({ matrix: Matrix.identity, ratio: 1 });
  pen.fillRect(new Rect(0, 0, 20, 20), 'white');
  pen.image(stripes, new Rect(0, 0, 8, 8));
  Object.defineProperty(CanvasRenderingContext2D.prototype, 'imageSmoothingQuality', setting ?? {});
  const { at } = pixelsOf(surface);
  // `parseInt` stops at the first comma and so reads red alone. A precision of -1 accepts values
  // less than 5 away from 127.
  for (const x of [0, 3, 7]) expect(Number.parseInt(at(x, 4), 10)).toBeCloseTo(127, -1);
});

it('draws the same picture again without asking the items', () => {
  const { map, topic } = openTestMap('C\n  A\n    (note)\n  B\nF');
  topic('B').rotation.setValue(30);
  new Boundary(map, [topic('A')]);
  const relationship = new Relationship(map, topic('A'), topic('F'));
  relationship.textNode.text.setValue('because');
  selectionAdd(map, topic('B'));
  selectionAdd(map, relationship);
  const pane = { width: 600, height: 400, ratio: 1 };
  // Made once, after all items are set up, and handed to each `drawMap`. Without it, `drawMap`
  // would create a new picture by default, and the colour changed below could show.
  const picture = mapPictureOf(map);
  const draw = () => {
    const surface = surfaceOf(pane);
    drawMap(surface.pen, map, { matrix: Matrix.identity.scale(0.8, 0.8), pane }, picture);
    return pixelsOf(surface).data;
  };
  const first = draw();
  // Compared here, since `expect` would print a million numbers if they differ.
  const isSame = () => draw().every((value, i) => value === first[i]);
  expect(isSame()).toBe(true);
  topic('A').lineColor.setValue('0xff0000ff');
  expect(isSame()).toBe(true);
});

it('renders PNGs of the exact size with the whole map and the whole background, and nothing that lies over them', async () => {
  const { map, topic } = openTestMap('C\n  A');
  map.bgColor.setValue('0xffffffff');
  map.backgroundImage.picture = await quarters(1000, 10);
  map.bgImagePlacement.setValue(BackgroundPlacement.stretchBackground);
  topic('A').box.setPosition(topic('C').box.position.plus(topic('C').box.size.toPoint().times(20)));
  map.overlays.selectionRectangle = new Rect(-9000, -9000, 20_000, 20_000);
  // Rendered before anything is selected, hovered or dragged, as the reference for the second PNG.
  // The selection rectangle is already there, so comparing the two can't reveal it.
  const unselected = renderPng(map, { width: 300.7, height: 200 });
  selectionAdd(map, topic('A'));
  // The fold sign of a hovered topic must not be in the PNG.
  map.overlays.hoveredTopic = topic('C');
  // Nor may it show that one topic is being dropped on another.
  Object.assign(map.overlays, { draggedTopics: new Set([topic('A')]), dropTarget: topic('C') });
  expect(renderPng(map, { width: 300.7, height: 200 })).toBe(unselected);
  expect(topic('A').isSelected).toBe(true);
  const png = await load(unselected);
  expect([png.naturalWidth, png.naturalHeight]).toEqual([300, 200]);
  const surface = surfaceOf({ width: 300, height: 200, ratio: 1 });
  surface.canvas.getContext('2d')?.drawImage(png, 0, 0);
  const { at } = pixelsOf(surface);
  // One pixel inside each corner: the stretched background has to reach all four, although topic A
  // lies far from the centre.
  expect([at(1, 1), at(298, 1), at(1, 198), at(298, 198)]).toEqual([RED, GREEN, BLUE, YELLOW]);
});

it('shows the whole tip beside the pointer, also in the corner of the window', () => {
  const surface = surfaceOf({ width: 300, height: 100, ratio: 1 });
  const pane: Pane = { width: 300, height: 100, ratio: 1 };
  const map = emptyMap();
  drawMap(surface.pen, map, { matrix: Matrix.identity, pane });
  // Only two pixels from the right and lower edges, so the tip has to move to be seen whole.
  const tip = { label: 'Words', position: new Point(298, 98), block: false };
  drawToolTip(surface.pen, map, tip, pane);
  const { at } = pixelsOf(surface);
  // The right edge of the tip, above the pointer.
  const column = Array.from({ length: 100 }, (_, y) => at(292, y));
  expect(column.filter((color) => color !== WHITE).length).toBeGreaterThan(20);
});
