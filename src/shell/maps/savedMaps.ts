/** Stores the open map at the hosting service, and gives it back when the window is done with it. */
import type { Settings } from '../../foundation/settings.ts';
import type { PMapDocument } from '../../model/live/map.ts';
import type { PageHooks, ProgressKind } from '../../page/hooks.ts';
import { takeMeta } from './identity.ts';
import type { MainController } from './mainController.ts';
import type { AppNavigator } from './navigator.ts';
import { type Answers, NO_PLACE, NOT_SAVED } from './service/answers.ts';
import { letGo, type ServiceClient } from './service/client.ts';

export interface SavedMapsParts {
  readonly controller: MainController;
  readonly service: ServiceClient;
  readonly answers: Answers;
  readonly navigator: AppNavigator;
  readonly frontEnd: Pick<PageHooks, 'onProgressFinishing' | 'onBackendEvent'>;
  readonly settings: Settings;
}

export class SavedMaps {
  /** Saves run one after the other: two first ones at once would store the map twice. */
  #saving: Promise<void> = Promise.resolve();

  constructor(private readonly parts: SavedMapsParts) {}

  /** Stores the open map; `close` then leaves for the list of maps. */
  webSaveMap(close: boolean): Promise<void> {
    const save = () => this.#try(close);
    this.#saving = this.#saving.then(save, save);
    return this.#saving;
  }

  async #try(close: boolean): Promise<void> {
    try {
      await this.#save(close);
    } catch (error) {
      // The same error is told only once elsewhere, but each time the user must know that nothing was saved.
      this.parts.answers.warn('saving', { message: [NOT_SAVED, String(error)] });
      throw error;
    }
  }

  async #save(close: boolean): Promise<void> {
    const { controller, frontEnd, navigator, settings } = this.parts;
    const map = controller.activeMap;
    // The page itself saves the maps of people without an account, as files.
    if (settings.isAnonymousUser) frontEnd.onProgressFinishing('saving', false);
    else if (!map) navigator.goTo('userSpace');
    else if (settings.isDemoUser) navigator.goTo('marketingSite');
    else if (controller.identity.isStored) await this.#saveAgain(map, close);
    else await this.#saveFirst(map, close);
  }

  async #saveFirst(map: PMapDocument, close: boolean): Promise<void> {
    const { answers, controller, frontEnd, navigator, service } = this.parts;
    const reply = await service.call('firstSave', { close }, controller.textOf(map));
    if (!answers.isDone('firstSave', 'creating', reply)) return;
    const { mapKey, mapInstanceId, name } = reply.record;
    if (typeof mapKey !== 'string' || typeof mapInstanceId !== 'string') {
      answers.warn('creating', { message: [NOT_SAVED, NO_PLACE] });
      return;
    }
    Object.assign(controller.identity, { mapKey, mapInstanceId });
    if (typeof name === 'string') map.name.setValue(name);
    navigator.stayAt({ mapKey, mapInstanceId }, map.name.getValue());
    takeMeta(controller.identity, frontEnd, JSON.stringify(reply.record));
    void service.call('mapCreated', {});
    this.#finish('creating', close);
  }

  async #saveAgain(map: PMapDocument, close: boolean): Promise<void> {
    const { answers, controller, service } = this.parts;
    const { mapKey, mapInstanceId } = controller.identity;
    const query = { mapKey, mapInstanceId, overwrite: false, close };
    const reply = await service.call('save', query, controller.textOf(map));
    if (!answers.isDone('save', 'saving', reply)) return;
    // Others who edit the map may still be reading what this window has sent them.
    map.stack.channel.clearAfterSave(() => this.#finish('saving', close));
  }

  #finish(progress: ProgressKind, close: boolean): void {
    if (close) this.parts.navigator.goTo('userSpace');
    else this.parts.frontEnd.onProgressFinishing(progress, false);
  }

  /** Gives the map back to the service as it was saved last, and leaves. */
  async webCleanMap(): Promise<void> {
    const { answers, controller, navigator, service } = this.parts;
    const { mapKey, mapInstanceId } = controller.identity;
    if (!controller.activeMap) {
      this.letGo();
      navigator.goTo('userSpace');
      return;
    }
    const reply = await service.call('discard', { mapKey, mapInstanceId });
    if (reply.kind === 'failed') answers.refuse('discard', 'closing', reply);
    else navigator.goTo(reply.kind === 'error' && reply.error === 1 ? 'landing' : 'userSpace');
  }

  /** For a page that may yet stay: its next sign of life takes the map again, but what is unsaved could be locked out. */
  letGoUnlessChanged(): void {
    if (!this.parts.controller.hasChanges) this.letGo();
  }

  /** Others can open the map. */
  letGo(): void {
    const { controller, settings } = this.parts;
    if (settings.web && !settings.isAnonymousUser && controller.identity.isStored) letGo(controller.identity);
  }
}
