/** Many people click twice where once is meant. */

/** Of the second press from the first click, in milliseconds and page pixels. */
const LONGEST_PAUSE = 300;
const LONGEST_WAY = 24;

/** A second click would take back what the first has done, or hit the tool that it has brought under the pointer. */
let isEnough = false;

/** Called by what such a click does: a second one right after it is ignored. */
export function oneClickIsEnough(): void {
  isEnough = true;
}

const buttonAt = ({ target }: Event) => (target instanceof Element ? target.closest('button') : null);

/** A row that closes its panel leaves the map under the pointer, or the text box of the topic that it has made. */
function isForButtonBefore(press: PointerEvent, click: MouseEvent): boolean {
  const distance = Math.hypot(press.clientX - click.clientX, press.clientY - click.clientY);
  return (
    buttonAt(click) !== null &&
    buttonAt(press) === null &&
    press.timeStamp - click.timeStamp < LONGEST_PAUSE &&
    distance < LONGEST_WAY
  );
}

export function ignoreSecondClicks(controls: HTMLElement): void {
  let last: MouseEvent | undefined;
  const judge = (event: MouseEvent) => {
    last = event;
    if (event.detail < 2) isEnough = false;
    else if (isEnough) event.stopPropagation();
  };
  controls.addEventListener('click', judge, { capture: true });
  const judgePress = (event: PointerEvent) => {
    if (!last || !isForButtonBefore(event, last)) return;
    event.stopPropagation();
    event.preventDefault();
  };
  window.addEventListener('pointerdown', judgePress, { capture: true });
}
