import { byId } from '../dom.ts';

/** Lets the tabs of a tab control show their parts, which they name by `aria-controls`. */
export function connectTabs(control: string, opened: () => void): void {
  const tabs = [...byId(control).querySelectorAll<HTMLElement>('[role=tab]')];
  const partOf = (tab: HTMLElement) => byId(tab.getAttribute('aria-controls') ?? '');
  for (const tab of tabs) {
    tab.addEventListener('click', () => {
      for (const other of tabs) {
        other.ariaSelected = String(other === tab);
        partOf(other).hidden = other !== tab;
      }
      opened();
    });
  }
}
