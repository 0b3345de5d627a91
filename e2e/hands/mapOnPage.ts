import type { CDPSession, Page } from 'playwright-core';
import { Point } from '../../src/foundation/geometry/point.ts';
import { mapOf } from '../../src/model/live/testing/outline.ts';
import { type MapRecord, mapSchema } from '../../src/model/records/mapDocument.ts';
import { toJsonText } from '../../src/model/records/schema.ts';
import { idOf } from '../../src/model/records/testing/fullMap.ts';
import { call, openNewMap } from '../testing/editor.ts';

/** An open map that a test edits by mouse. Places are page pixels, and topics are found by their first text. */
export class MapOnPage {
  private constructor(
    readonly page: Page,
    private readonly session: CDPSession,
  ) {}

  /** Opens a map from an outline (see `mapOf`); its central topic stands in the middle. */
  static async open(page: Page, outline: string): Promise<MapOnPage> {
    await openNewMap(page);
    await call(page, 'coreLoadMap', '{}', idOf('map'), 'unused', toJsonText(mapSchema, mapOf(outline)));
    return new MapOnPage(page, await page.context().newCDPSession(page));
  }

  /** The saved map. Empty lists are left out of it. */
  saved(): Promise<Partial<MapRecord> & Pick<MapRecord, 'topics'>> {
    return call(this.page, 'coreSaveMapJSON');
  }

  async topic(name: string): Promise<MapRecord['topics'][number]> {
    const { topics } = await this.saved();
    const found = topics.find(({ guid }) => guid === idOf(name));
    if (!found) throw new Error(`The map has no topic ${name}`);
    return found;
  }

  /** A place on the topic, near its left top corner, as long as the view has not moved. */
  async placeOf(name: string): Promise<Point> {
    const { posReal } = await this.topic(name);
    const { width, height } = this.page.viewportSize() ?? { width: 0, height: 0 };
    return Point.parse(posReal ?? '').plus(new Point(width / 2 + 12, height / 2 + 10));
  }

  async parentOf(name: string): Promise<string | undefined> {
    const { refId } = await this.topic(name);
    const { topics } = await this.saved();
    return topics.find(({ guid }) => guid === refId)?.text;
  }

  /** Presses the mouse and moves it at once: a topic that is held still at first would leave its branch behind. */
  async take(from: Point, to: Point): Promise<void> {
    await this.page.mouse.move(from.x, from.y);
    const [first = to, ...others] = Array.from({ length: 8 }, (_, step) =>
      from.plus(to.minus(from).times((step + 1) / 8)),
    );
    await Promise.all([this.#mouse('mousePressed', from), this.moveTo(first)]);
    for (const place of others) await this.moveTo(place);
  }

  /** Moves the mouse on, with what it drags. */
  moveTo(place: Point): Promise<void> {
    return this.#mouse('mouseMoved', place);
  }

  releaseMouse(place: Point): Promise<void> {
    return this.#mouse('mouseReleased', place);
  }

  async drag(from: Point, to: Point): Promise<void> {
    await this.take(from, to);
    // Rests before it lets go, since a moving pointer throws what it drags.
    await this.page.waitForTimeout(120);
    await this.releaseMouse(to);
  }

  async #mouse(type: 'mousePressed' | 'mouseMoved' | 'mouseReleased', { x, y }: Point): Promise<void> {
    const buttons = type === 'mouseReleased' ? 0 : 1;
    await this.session.send('Input.dispatchMouseEvent', {
      type,
      x,
      y,
      button: 'left',
      buttons,
      clickCount: 1,
    });
  }

  async undo(): Promise<void> {
    await this.page.getByRole('button', { name: 'Undo' }).click();
  }
}
