/*
 * Checks the layout of cells in columns and rows, once done in a single call and once in separate
 * steps that must end at the same places. Cells are moved in place, so each layout needs a grid of
 * its own.
 */
import { expect, it } from 'vitest';
import {
  alignPositionsX,
  alignPositionsY,
  Grid,
  getInvert,
  newGrid,
  setPositionsX,
  setPositionsY,
} from './grid.ts';
import { Size } from './point.ts';
import { Rect } from './rect.ts';
import { Thickness } from './thickness.ts';

it('centres cells in columns and rows', () => {
  const grid = [
    [new Rect(0, 0, 10, 5), new Rect(0, 0, 20, 8)],
    [new Rect(0, 0, 30, 4), new Rect(0, 0, 6, 6)],
  ];
  // Only left 1 and top 2 count. The columns are 20 and 30 wide, the rows 5 and 8 tall, so the
  // first cell lands at x = 1 + (20 - 10) / 2 = 6.
  expect(Grid.getSizeAndSetPositions(grid, new Thickness(1, 2, 9, 9)).toString()).toBe('50,13');
  const places = grid.flat().map((cell) => [cell.x, cell.y]);
  expect(places).toEqual([
    [6, 2],
    [1, 7],
    [21, 2.5],
    [33, 8],
  ]);
});

it('gives empty cells no room', () => {
  const grid = [[], [], [undefined, new Rect(0, 0, 7, 8)], []];
  expect(Grid.getSizeAndSetPositions(grid, new Thickness(5)).toString()).toBe('7,8');
  expect(grid[2]?.[1]?.toString()).toBe('5,5:12,13');
});

it('gives the same places step by step', () => {
  const filled = () => {
    const grid = newGrid(3, 2);
    const sizes = ['10,5', '20,8', '30,4', '6,6', '0,0', '7,9'].map(Size.parse);
    for (const [i, cell] of grid.flat().entries()) cell.setSize(sizes[i] ?? Size.empty);
    return grid;
  };
  const [atOnce, grid] = [filled(), filled()];
  Grid.getSizeAndSetPositions(atOnce, new Thickness(1, 2, 0, 0));
  // The rows hold the same cells as the columns, so moving them along y changes `grid` too.
  const rows = getInvert(grid);
  setPositionsX(grid, 1);
  setPositionsY(rows, 2);
  alignPositionsX(grid);
  alignPositionsY(rows);
  expect(grid).toEqual(atOnce);
});
