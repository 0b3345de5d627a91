/** Words in the user agent of browsers on mobile devices. */
const MOBILE_DEVICES = {
  Android: /Android|Crosswalk/i,
  BlackBerry: /RIM\sTablet\sOS|BB10/i,
  iOS: /iPhone|iPad|iPod/i,
  Windows: /IEMobile/i,
  Kindle: /Silk/i,
  SymbianOS: /SymbianOS/i,
} as const;

const isAny = (userAgent: string) => Object.values(MOBILE_DEVICES).some((word) => word.test(userAgent));

export interface Device {
  readonly isApple: boolean;
  readonly isMobile: boolean;
  /** Also true for many laptops, whose keyboard may be folded away. */
  readonly takesTouches: boolean;
}

/** Some tablets claim to support hovering, others to be as precise as a mouse. Only a mouse does both. */
const hasMouse = () => globalThis.matchMedia?.('(hover: hover) and (pointer: fine)').matches ?? true;

/** What kind of device the page runs on. Today's tablets call themselves desktops, with macOS or with Linux. */
export function readDevice({
  userAgent,
  maxTouchPoints,
}: Pick<Navigator, 'userAgent' | 'maxTouchPoints'>): Device {
  const isApple =
    MOBILE_DEVICES.iOS.test(userAgent) || (userAgent.includes('Macintosh') && maxTouchPoints > 1);
  const isLinuxTablet = userAgent.includes('X11') && maxTouchPoints > 0 && !hasMouse();
  const isMobile = isApple || isAny(userAgent) || isLinuxTablet;
  return { isApple, isMobile, takesTouches: isMobile || maxTouchPoints > 0 };
}

/** Whether the user's system asks for less motion. That may change at any time. */
export const wantsLessMotion = (): boolean => matchMedia('(prefers-reduced-motion: reduce)').matches;

export type MobileTests = Record<keyof typeof MOBILE_DEVICES | 'any', () => boolean>;

/** For hosts and the page: each kind of mobile device by its name, or any of them. */
export function mobileTests(): MobileTests {
  const tests = Object.entries(MOBILE_DEVICES).map(([name, word]) => [
    name,
    () => word.test(navigator.userAgent),
  ]);
  // The names are those of the table.
  const all = Object.fromEntries(tests) as MobileTests;
  const kinds = Object.keys(MOBILE_DEVICES) as (keyof typeof MOBILE_DEVICES)[];
  // A host may know the kind of its device better.
  all.any = () => readDevice(navigator).isMobile || kinds.some((kind) => all[kind]());
  return all;
}

/** The major version of an old browser engine, else 0. */
export function legacyVersion(userAgent: string): number {
  if (userAgent.indexOf('MSIE ') > 0) return Number.parseInt(userAgent.split('MSIE ')[1] ?? '', 10) || 0;
  if (userAgent.indexOf('Trident/') > 0) return Number.parseInt(userAgent.split('rv:')[1] ?? '', 10) || 0;
  return 0;
}
