import { Size } from './point.ts';
import type { RectF } from './rect.ts';
import type { Thickness } from './thickness.ts';

/** Columns of cells: `grid[column][row]`. An empty cell takes no room, and a column ends after its last other one. */
type GridCells = (RectF | undefined)[][];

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
