import type { NotesPanel } from '../notes/notesPanel.ts';
import { sendEarlyKeys } from '../overlays/sendEarlyKeys.ts';
import type { PageActions } from '../pageActions.ts';
import type { LaterPanelsParts } from './laterPanels.ts';
import type { Opener } from './openings.ts';
import type { Panels, Prepare } from './panels.ts';

const NOT_LOADED = ['Sorry, but this panel could not be loaded. Please try again, or reload the page.'];

/** Tools whose panels load late, together with the lists that rows of these panels open. */
const OPENERS = [
  'icon_topic_shapes',
  'icon_relationship_shapes',
  'icon_boundary_shapes',
  'icon_ties',
  'icon_lines',
  'icon_font',
  'icon_themes',
  'icon_library',
  'icon_photos',
  'icon_photos_2d',
  'icon_link',
  'icon_notes',
  'icon_speaker',
] as const satisfies readonly Opener[];

/** Loads panels once the page is idle. Opening one earlier loads them at once; keys typed meanwhile are sent to it afterwards. */
export class PanelLoader {
  #notes: NotesPanel | undefined;
  #coming: Promise<void> | undefined;

  constructor(
    private readonly page: PageActions,
    private readonly panels: Panels,
    private readonly parts: LaterPanelsParts,
  ) {}

  /** Undefined until the panels are loaded. */
  get notes(): NotesPanel | undefined {
    return this.#notes;
  }

  /** Keeps each panel closed until it is loaded, then opens it. */
  get prepare(): Partial<Record<Opener, Prepare>> {
    const waitFor = (opener: Opener) => () => {
      void this.whenLoaded(() => this.panels.openBy(opener));
      return false;
    };
    return Object.fromEntries(OPENERS.map((opener) => [opener, waitFor(opener)]));
  }

  /** Rejects when the panels can't be loaded; the next call tries again. */
  load(): Promise<void> {
    this.#coming ??= this.#build().catch((error) => {
      this.#coming = undefined;
      throw error;
    });
    return this.#coming;
  }

  async #build(): Promise<void> {
    const { buildLaterPanels } = await import('./laterPanels.ts');
    const { prepare, notes } = buildLaterPanels(this.page, this.panels, this.parts);
    this.panels.prepareBy(prepare);
    this.#notes = notes;
  }

  /** Calls `open` once the panels are loaded. Until then, the user sees that something is coming. */
  async whenLoaded(open: () => void): Promise<void> {
    const { progress } = this.page;
    progress.show('Loading ...');
    try {
      await this.load();
      progress.close();
      open();
    } catch (error) {
      console.error(error);
      progress.close();
      this.page.warn(NOT_LOADED);
    }
    sendEarlyKeys();
  }
}
