/** Ignores the second click of people who double-click where a single click is meant. */

/** How far the second press may be from the first click, in milliseconds and page pixels. */
const MAX_DELAY = 500;
const MAX_DISTANCE = 24;

/** True when a second click would undo what the first has done, or hit a control that has just come under the pointer. */
let ignoresSecond = false;

/** Call this in the handler of a click: a second one right after it is ignored. */
export function ignoreSecondClick(): void {
  ignoresSecond = true;
}

const buttonAt = ({ target }: Event) => (target instanceof Element ? target.closest('button') : null);

/** Whether a press was meant for the button clicked just before, as when that has closed its panel, and the map is there now. */
function isForButtonBefore(press: PointerEvent, click: MouseEvent): boolean {
  const distance = Math.hypot(press.clientX - click.clientX, press.clientY - click.clientY);
  return (
    buttonAt(click) !== null &&
    buttonAt(press) === null &&
    press.timeStamp - click.timeStamp < MAX_DELAY &&
    distance < MAX_DISTANCE
  );
}

export function bindSecondClicks(controls: HTMLElement): void {
  let last: MouseEvent | undefined;
  const judge = (event: MouseEvent) => {
    last = event;
    if (event.detail < 2) ignoresSecond = false;
    else if (ignoresSecond) event.stopPropagation();
  };
  controls.addEventListener('click', judge, { capture: true });
  const judgePress = (event: PointerEvent) => {
    if (!last || !isForButtonBefore(event, last)) return;
    event.stopPropagation();
    event.preventDefault();
  };
  window.addEventListener('pointerdown', judgePress, { capture: true });
}
