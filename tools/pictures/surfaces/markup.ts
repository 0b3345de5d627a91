/** The frame of patterns that are drawn as markup. */

export const svg = (width: number, height: number, ground: string, content: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}"><rect width="100%" height="100%" fill="${ground}"/>${content}</svg>`;

/** A shape near an edge is drawn again beyond the opposite edge. */
export function around(width: number, height: number, content: string): string {
  let copies = '';
  for (const dx of [-width, 0, width]) {
    for (const dy of [-height, 0, height]) copies += `<use href="#s" x="${dx}" y="${dy}"/>`;
  }
  return `<defs><g id="s">${content}</g></defs>${copies}`;
}
