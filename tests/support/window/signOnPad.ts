import type { Page } from 'playwright-core';
import { settled } from '../practiceUser';

/** Draws a line with the mouse on the pad of that name, once it has come to rest: its sheet may still be opening. */
export async function signOnPad(page: Page, padName: string): Promise<void> {
  const pad = page.getByRole('img', { name: padName });
  const { x = 0, y = 0 } = (await settled(() => pad.boundingBox())) ?? {};
  await page.mouse.move(x + 40, y + 40);
  await page.mouse.down();
  await page.mouse.move(x + 160, y + 80, { steps: 8 });
  await page.mouse.up();
}
