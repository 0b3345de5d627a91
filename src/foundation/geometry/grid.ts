import { Size } from './point.ts';
import { Rect } from './rect.ts';
import type { Thickness } from './thickness.ts';

/** Columns of cells: `grid[column][row]`. An empty cell takes no room, and columns may differ in length. */
type GridCells = (Rect | undefined)[][];

/** Lays out cells in columns as wide as their widest and rows as tall as their tallest cell. */
export const Grid = {
  /** Moves every cell to the middle of its place and gives the size of the whole, without the offsets `start`. */
  getSizeAndSetPositions(grid: GridCells, start: Thickness): Size {
    const rowHeights: number[] = [];
    let width = 0;
    for (const column of grid) {
      let columnWidth = 0;
      for (const cell of column) columnWidth = Math.max(columnWidth, cell?.width ?? 0);
      for (let row = 0; row < column.length; row++) {
        const cell = column[row];
        if (cell) cell.x += start.left + width + (columnWidth - cell.width) / 2;
        rowHeights[row] = Math.max(rowHeights[row] ?? 0, cell?.height ?? 0);
      }
      width += columnWidth;
    }

    let height = 0;
    for (let row = 0; row < rowHeights.length; row++) {
      const rowHeight = rowHeights[row] ?? 0;
      for (const column of grid) {
        const cell = column[row];
        if (cell) cell.y += start.top + height + (rowHeight - cell.height) / 2;
      }
      height += rowHeight;
    }
    return new Size(width, height);
  },
};

// These do the steps of the layout above one by one. What is done to columns along x is done along y to the rows that `getInvert`
// gives.

export const newGrid = (columns: number, rows: number): Rect[][] =>
  Array.from({ length: columns }, () => Array.from({ length: rows }, () => new Rect()));

/** The same cells by rows, as many as the first column has. */
export const getInvert = (grid: GridCells): GridCells =>
  Array.from(grid[0] ?? [], (_, row) => grid.map((column) => column[row]));

type Length = 'width' | 'height';

const longest = (line: GridCells[number], length: Length): number =>
  line.reduce((most, cell) => Math.max(most, cell?.[length] ?? 0), 0);

function setPositions(lines: GridCells, start: number, axis: 'x' | 'y', length: Length): void {
  let place = start;
  for (const line of lines) {
    for (const cell of line) if (cell) cell[axis] += place;
    place += longest(line, length);
  }
}

function alignPositions(lines: GridCells, axis: 'x' | 'y', length: Length): void {
  for (const line of lines) {
    const most = longest(line, length);
    for (const cell of line) if (cell) cell[axis] += (most - cell[length]) / 2;
  }
}

/** Moves each column behind the one before it. */
export const setPositionsX = (grid: GridCells, startX: number): void =>
  setPositions(grid, startX, 'x', 'width');
export const setPositionsY = (invertGrid: GridCells, startY: number): void =>
  setPositions(invertGrid, startY, 'y', 'height');

/** Moves each cell to the middle of its column. */
export const alignPositionsX = (grid: GridCells): void => alignPositions(grid, 'x', 'width');
export const alignPositionsY = (invertGrid: GridCells): void => alignPositions(invertGrid, 'y', 'height');
