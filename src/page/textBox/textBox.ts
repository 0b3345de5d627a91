import { backend } from '../backend.ts';
import { byId } from '../dom.ts';
import type { Panels } from '../panels/panels.ts';
import { Suggestions } from './suggestions.ts';

/**
 * The box in which the text of a topic or relationship is typed. Every way of closing it hands the text in, but Escape.
 * Closed, it takes the keyboard for the map: an input method stays with the field in which it began.
 */
export class TextBox {
  private readonly area = byId('userInput') as HTMLTextAreaElement;
  private readonly suggestions: Suggestions | null;
  /** A key counts when it is released, so that the map does not get the release; it must have been pressed here too. */
  private pressed = '';

  constructor(
    private readonly panels: Panels,
    withSuggestions: boolean,
  ) {
    this.area.addEventListener('input', (event) => {
      if (!this.isOpen) event.stopImmediatePropagation();
    });
    this.suggestions = withSuggestions ? new Suggestions(this.area) : null;
    this.area.addEventListener('keydown', (event) => {
      if (this.isOpen) this.press(event);
    });
    this.area.addEventListener('keyup', (event) => this.release(event));
  }

  private get isOpen(): boolean {
    return this.panels.isOpen('userInputHolder');
  }

  show(text: string, selectAll: boolean): void {
    this.area.value = text;
    this.pressed = '';
    this.panels.open('userInputHolder');
    this.panels.whenClosing('userInputHolder', () => {
      this.suggestions?.close();
      backend.submitText(this.area.value);
    });
    this.area.focus();
    if (selectAll) this.area.select();
    else this.area.setSelectionRange(text.length, text.length);
  }

  private press(event: KeyboardEvent): void {
    // While an input method is composing, its keys are its own.
    if (event.isComposing) return;
    this.pressed = '';
    if (this.suggestions?.handleKey(event.key)) {
      event.preventDefault();
      return;
    }
    const accepts = event.key === 'Enter' && !event.shiftKey;
    if (!accepts && event.key !== 'Insert' && event.key !== 'Escape') return;
    event.preventDefault();
    if (!event.shiftKey) this.pressed = event.key;
  }

  private release(event: KeyboardEvent): void {
    if (event.key !== this.pressed) return;
    this.pressed = '';
    // Without its interaction the map takes no text, so the old one stays.
    if (event.key === 'Escape') backend.machinaQuit();
    this.panels.closeAll();
    if (event.key === 'Insert') backend.addTopic();
  }
}
