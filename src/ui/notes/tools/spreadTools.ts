/** If the tools don't fit, spreads them so that one is cut in half at the edge: it shows people that there are more. */
export function spreadTools(strip: HTMLElement): void {
  strip.style.removeProperty('--apart');
  const tools = [...strip.querySelectorAll<HTMLElement>('.jodit-toolbar-button__button')];
  if (strip.scrollWidth <= strip.clientWidth) return;
  const start = strip.getBoundingClientRect().left - strip.scrollLeft;
  const middleOf = (tool: HTMLElement) => {
    const { left, width } = tool.getBoundingClientRect();
    return left + width / 2 - start;
  };
  const cut = tools.findLastIndex((tool) => middleOf(tool) <= strip.clientWidth);
  const tool = tools[cut];
  if (tool && cut > 0) strip.style.setProperty('--apart', `${(strip.clientWidth - middleOf(tool)) / cut}px`);
}
