/**
 * Makes a group of buttons a single stop for Tab: the button that had the focus last. Arrow keys lead on from there.
 * Returns a function that makes another button the stop.
 */
export function rovingTabIndex(group: HTMLElement): (button: HTMLButtonElement | null | undefined) => void {
  const setTabStop = (button: HTMLButtonElement | null | undefined) => {
    if (!button) return;
    for (const other of group.querySelectorAll('button')) other.tabIndex = other === button ? 0 : -1;
  };
  group.addEventListener('focusin', ({ target }) => {
    if (target instanceof HTMLButtonElement) setTabStop(target);
  });
  return setTabStop;
}
