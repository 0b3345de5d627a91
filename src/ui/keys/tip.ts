import { make } from '../dom.ts';

const DELAY = 350;

/** Shows the name of a tool beside it while the mouse or the keyboard focus rests on it. */
export function showTips(controls: HTMLElement): void {
  const tip = make('div', 'tip');
  tip.setAttribute('aria-hidden', 'true');
  let timer = 0;

  const hide = () => {
    clearTimeout(timer);
    tip.remove();
  };
  const show = (tool: HTMLElement) => {
    if (tool.ariaExpanded === 'true') return;
    tip.textContent = [tool.ariaLabel, tool.dataset.keys].filter(Boolean).join(' ');
    controls.append(tip);
    const box = tool.getBoundingClientRect();
    const atSide = tool.closest('.rail') !== null;
    const above = box.bottom + tip.offsetHeight + 12 > document.documentElement.clientHeight;
    const left = atSide ? box.right + 12 : box.left + (box.width - tip.offsetWidth) / 2;
    tip.style.left = `${Math.min(left, document.documentElement.clientWidth - tip.offsetWidth - 8)}px`;
    if (atSide) tip.style.top = `${box.top + (box.height - tip.offsetHeight) / 2}px`;
    else tip.style.top = above ? `${box.top - tip.offsetHeight - 10}px` : `${box.bottom + 10}px`;
  };
  const consider = (event: Event) => {
    hide();
    const tool = event.target instanceof Element ? event.target.closest<HTMLElement>('.tool') : null;
    if (tool?.ariaLabel) timer = window.setTimeout(show, DELAY, tool);
  };

  controls.addEventListener('pointerover', (event) => {
    if (event.pointerType !== 'touch') consider(event);
  });
  controls.addEventListener('focusin', (event) => {
    if (event.target instanceof Element && event.target.matches(':focus-visible')) consider(event);
  });
  for (const end of ['pointerdown', 'pointerleave', 'focusout', 'keydown'])
    controls.addEventListener(end, hide, true);
}
