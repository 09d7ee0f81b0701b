/*
 * Runs once for each push path: a note changed elsewhere has to reach the local table through
 * takeServerNote, and a note then changed here has to survive a second call. Both halves share one
 * window, so the second begins with the text that the first took over.
 */
import { afterEach, expect, it } from 'vitest';
import { openPushWindow, PUSH_PATHS, type PushWindow } from '../../../tests/support/pushWindow';
import { serveTests } from '../../../tests/support/serveTests';

const TABLE = 'msemr_observation';

const server = await serveTests();
let window: PushWindow;
// Each case assigns its own window, so this closes the one just used.
afterEach(() => window.close());

it.each(PUSH_PATHS)(
  'takes over the note of another device through the %s, and no own change back',
  async (path) => {
    window = await openPushWindow(server, path);
    const { takeServerNote } = await import('./takeServerNote');
    const note = window.id('session-ready-note');
    const text = async () => (await window.local(TABLE, note))?.kvtemr_valuetext;

    window.changeElsewhere(TABLE, note, { kvtemr_valuetext: 'Written elsewhere.' });
    await takeServerNote(window.id('session-ready'));
    expect(await text()).toBe('Written elsewhere.');

    await window.databaseService.updateRecord(TABLE, note, { kvtemr_valuetext: 'Written here.' });
    await takeServerNote(window.id('session-ready'));
    expect(await text()).toBe('Written here.');
  },
);
