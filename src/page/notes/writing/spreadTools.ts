/** A strip that goes on beyond its edge ends in the middle of a tool there, so that people push it along. */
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
