/** Many people click twice where once is meant. */

/** A second click would take back what the first has done, or hit the tool that it has brought under the pointer. */
let isEnough = false;

/** Called by what such a click does: a second one right after it is ignored. */
export function oneClickIsEnough(): void {
  isEnough = true;
}

export function ignoreSecondClicks(controls: HTMLElement): void {
  const judge = (event: MouseEvent) => {
    if (event.detail < 2) isEnough = false;
    else if (isEnough) event.stopPropagation();
  };
  controls.addEventListener('click', judge, { capture: true });
}
