const MOBILE = /Android|Crosswalk|RIM\sTablet\sOS|BB10|IEMobile|Silk|SymbianOS/i;
const APPLE = /iPhone|iPad|iPod/i;

export interface Device {
  readonly isApple: boolean;
  readonly isMobile: boolean;
}

/** What kind of device the page runs on. Today's tablets call themselves desktops, but no such desktop takes touches. */
export function readDevice({
  userAgent,
  maxTouchPoints,
}: Pick<Navigator, 'userAgent' | 'maxTouchPoints'>): Device {
  const isApple = APPLE.test(userAgent) || (userAgent.includes('Macintosh') && maxTouchPoints > 1);
  return { isApple, isMobile: isApple || MOBILE.test(userAgent) };
}

/** The major version of an engine of former days, else 0; the core starts its text input empty there. */
export function legacyVersion(userAgent: string): number {
  if (userAgent.indexOf('MSIE ') > 0) return Number.parseInt(userAgent.split('MSIE ')[1] ?? '', 10) || 0;
  if (userAgent.indexOf('Trident/') > 0) return Number.parseInt(userAgent.split('rv:')[1] ?? '', 10) || 0;
  return 0;
}
