import { byId, make } from './dom.ts';

/** The map is printed without the tools. Some browsers print nothing of its canvas, but a copy of it. */
export function printMapAlone(): void {
  let copy: HTMLCanvasElement | undefined;
  window.addEventListener('beforeprint', () => {
    const map = byId('myCanvas') as HTMLCanvasElement;
    copy ??= make('canvas', 'print');
    Object.assign(copy, { width: map.width, height: map.height });
    copy.getContext('2d')?.drawImage(map, 0, 0);
    document.body.append(copy);
  });
  window.addEventListener('afterprint', () => {
    copy?.remove();
    copy = undefined;
  });
}
