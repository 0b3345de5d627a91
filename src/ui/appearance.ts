/** Puts the product's colours, sizes and sprites on the page's markup. */
import { inRem, look } from '../foundation/colors/look.ts';
import { byId } from './dom.ts';
import { CANVAS_SPRITES, spriteAddress } from './pictures/canvasSprites.ts';
import { icon } from './pictures/pageIcons.ts';

const milliseconds = (value: unknown) => `${value}ms`;

const UNITS: Partial<Record<keyof typeof look, (value: number) => string>> = {
  radius: inRem,
  radiusSmall: inRem,
  fontSize: inRem,
  target: inRem,
  mapMotion: milliseconds,
  pageMotion: milliseconds,
};

const dashed = (name: string) => name.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`);

export function setStyleVariables(root: HTMLElement): void {
  for (const [name, value] of Object.entries(look)) {
    const inUnits = UNITS[name as keyof typeof look] ?? String;
    root.style.setProperty(`--${dashed(name)}`, inUnits(value as number));
  }
  // A darker accent, on which white text is easy to read.
  root.style.setProperty('--accent-deep', `color-mix(in srgb, ${look.accent} 86%, #000)`);
  const arrow = icon('chevron_right')
    .replace('<svg ', '<svg xmlns="http://www.w3.org/2000/svg" ')
    .replace('<path ', '<path transform="rotate(90 12 12)" ')
    .replaceAll('currentColor', look.quiet);
  root.style.setProperty('--arrow-down', `url("data:image/svg+xml,${encodeURIComponent(arrow)}")`);
}

/** Sets the sources of the hidden images that the core draws on the map, as menus and marks. */
export function setSpriteSources(): void {
  for (const name of Object.keys(CANVAS_SPRITES) as (keyof typeof CANVAS_SPRITES)[]) {
    const picture = byId(name) as HTMLImageElement;
    // Pages of hosts may have their own.
    if (!picture.hasAttribute('src')) picture.src = spriteAddress(name);
  }
}
