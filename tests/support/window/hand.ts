// A hand at the window: it presses where it rests, and looks at the learner instead of at the screen.
import { setTimeout as sleep } from 'node:timers/promises';
import type { CDPSession, Locator, Page } from 'playwright-core';
import { settled } from '../practiceUser';

export interface Place {
  readonly x: number;
  readonly y: number;
}

/** Past every limit: five trials are expected of a target. */
const PRESSES = 12;
const PAUSE_MS = 800;

export class Hand {
  private constructor(
    readonly page: Page,
    private readonly touch: CDPSession | null,
  ) {}

  static withMouse = (page: Page): Hand => new Hand(page, null);

  /** Before the page asks for the first time what pointer there is. */
  static async withFinger(page: Page): Promise<Hand> {
    const touch = await page.context().newCDPSession(page);
    await touch.send('Emulation.setTouchEmulationEnabled', { enabled: true, maxTouchPoints: 2 });
    return new Hand(page, touch);
  }

  /** A place on a control that stands still: its middle, or another part of its height. */
  async find(control: Locator, part = 0.5): Promise<Place> {
    await control.scrollIntoViewIfNeeded();
    const box = await settled(() => control.boundingBox());
    if (!box) throw new Error(`${control} isn't there`);
    return { x: box.x + box.width / 2, y: box.y + box.height * part };
  }

  async press({ x, y }: Place): Promise<void> {
    if (this.touch) {
      await this.touch.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [{ x, y }] });
      await sleep(60);
      await this.touch.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
      return;
    }
    await this.page.mouse.move(x, y);
    await this.page.mouse.down();
    await sleep(60);
    await this.page.mouse.up();
  }

  /** By a finger, while the thumb of the hand that holds the device touches the screen. */
  async pressBesideThumb(finger: Place, thumb: Place): Promise<void> {
    const touch = (type: 'touchStart' | 'touchEnd', id: number, place: Place) =>
      this.touch?.send('Input.dispatchTouchEvent', { type, touchPoints: [{ ...place, id }] });
    await touch('touchStart', 0, thumb);
    await sleep(500);
    await touch('touchStart', 1, finger);
    await sleep(60);
    await touch('touchEnd', 1, finger);
    await sleep(200);
    await touch('touchEnd', 0, thumb);
  }

  /** A row, by a finger. */
  async swipeLeft(row: Locator): Promise<void> {
    const { x, y } = await this.find(row);
    const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', left: number) =>
      this.touch?.send('Input.dispatchTouchEvent', {
        type,
        touchPoints: type === 'touchEnd' ? [] : [{ x: x - left, y }],
      });
    await touch('touchStart', 0);
    for (let left = 20; left <= 240; left += 20) {
      await touch('touchMove', left);
      await sleep(16);
    }
    await touch('touchEnd', 0);
  }

  /** Where the control stood at first, whatever has come up there since. */
  async pressOnAndOn(control: Locator, part?: number): Promise<void> {
    const place = await this.find(control, part);
    for (let press = 0; press < PRESSES; press += 1) {
      await this.press(place);
      await sleep(PAUSE_MS);
    }
  }
}
