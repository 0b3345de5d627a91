import { Size } from './point.ts';
import { RectF } from './rect.ts';
import type { Thickness } from './thickness.ts';

/** Columns of cells: `grid[column][row]`, every column with the same number of rows. */
type GridCells = RectF[][];

/** Lays out cells in columns as wide as their widest and rows as tall as their tallest cell. */
export const Grid = {
  /** Cells without size; an empty cell takes no room. */
  create(columns: number, rows: number): GridCells {
    return Array.from({ length: columns }, () => Array.from({ length: rows }, () => new RectF()));
  },

  /** Moves every cell to the middle of its place and gives the size of the whole, without the offsets `start`. */
  getSizeAndSetPositions(grid: GridCells, start: Thickness): Size {
    const rowHeights: number[] = [];
    let width = 0;
    for (const column of grid) {
      const columnWidth = Math.max(...column.map((cell) => cell.width));
      for (const [row, cell] of column.entries()) {
        cell.x += start.left + width + (columnWidth - cell.width) / 2;
        rowHeights[row] = Math.max(rowHeights[row] ?? 0, cell.height);
      }
      width += columnWidth;
    }

    let height = 0;
    for (const [row, rowHeight] of rowHeights.entries()) {
      for (const column of grid) {
        const cell = column[row];
        if (cell) cell.y += start.top + height + (rowHeight - cell.height) / 2;
      }
      height += rowHeight;
    }
    return new Size(width, height);
  },
};
