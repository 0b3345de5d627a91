/**
 * Tab enters a group of many buttons at one of them only, the last that had the keyboard; arrows lead on from there.
 * Gives the function that makes another one the entrance.
 */
export function oneStop(group: HTMLElement): (button: HTMLButtonElement | null | undefined) => void {
  const enterAt = (button: HTMLButtonElement | null | undefined) => {
    if (!button) return;
    for (const other of group.querySelectorAll('button')) other.tabIndex = other === button ? 0 : -1;
  };
  group.addEventListener('focusin', ({ target }) => {
    if (target instanceof HTMLButtonElement) enterAt(target);
  });
  return enterAt;
}
