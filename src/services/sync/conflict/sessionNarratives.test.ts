/*
 * Checks that of two narratives written for one session on two devices, the one that reached the
 * server first stays whole, text and outline, while the text of the other is kept on this device.
 * `save` writes this device's note, `changeElsewhere` plays the other device, and `sync` pushes
 * and pulls before it reads both sides. The suite runs for each entry of PUSH_PATHS, with a new
 * window for each test.
 */
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { openPushWindow, PUSH_PATHS, type PushWindow } from '../../../../tests/support/pushWindow';
import { serveTests } from '../../../../tests/support/serveTests';
import { OBSERVATION_CODE_IDS } from '../../../config/clinicalIds';
import { combineGuids } from '../../../ground/ids/ids';

const server = await serveTests();
let window: PushWindow;

const NOTES = 'msemr_observation';
const LONG = { kvtemr_valuetext: 'A long note from the laptop', kvt_valuejson: '{"outline":[1]}' };

describe.each(PUSH_PATHS)('two notes that were saved for one session, sent through the %s:', (path) => {
  beforeEach(async () => {
    window = await openPushWindow(server, path);
  });
  afterEach(() => window.close());

  async function save(session: string, text: string, outline: string | null = null) {
    const { saveSessionNarrativeObservation } = await import('../../../queries/notes/sessionNotes');
    await saveSessionNarrativeObservation(window.id(session), text, null, null, outline);
  }

  async function sync(session: string, noteId: string, pullsFirst: boolean) {
    // A pull at the start lets this device meet the other note before it sends its own; without
    // it, the push is what runs into the conflict.
    if (pullsFirst) await window.pull();
    await window.push();
    await window.pull();
    const { readReplacedNotes } = await import('../../../queries/notes/replacedNotes');
    return {
      local: await window.local(NOTES, noteId),
      remote: window.remote(NOTES, noteId),
      queued: await window.queued(),
      kept: await readReplacedNotes(window.id(session)),
    };
  }

  it.each([
    ['after a pull', true],
    ['without a pull', false],
  ])('the first that arrived stays whole, and the other is kept here, %s', async (_case, pullsFirst) => {
    const earlier = window.id('session-ready-note');
    await save('session-ready', 'x', '{"outline":[2]}');
    window.changeElsewhere(NOTES, earlier, LONG);
    const both = { local: LONG, remote: LONG, queued: [], kept: ['x'] };
    expect(await sync('session-ready', earlier, pullsFirst)).toMatchObject(both);

    // Neither device knew of a note.
    const first = combineGuids(OBSERVATION_CODE_IDS.SessionNarrative, window.id('session-today-1500'));
    await save('session-today-1500', 'x', '{"outline":[2]}');
    // Both devices derive the same id for a session's first note, so the other device's note is
    // this very row with another text and outline. The local version is left out.
    const { version: _version, ...row } = (await window.local(NOTES, first)) ?? {};
    window.changeElsewhere(NOTES, first, { ...row, ...LONG });
    expect(await sync('session-today-1500', first, pullsFirst)).toMatchObject(both);
  });

  it('the one that comes after the session was submitted elsewhere is kept here', async () => {
    const note = window.id('session-ready-note');
    await save('session-ready', 'x');
    window.changeElsewhere(NOTES, note, LONG);
    window.changeElsewhere('kvt_encounterassignment', window.id('session-ready'), {
      statuscode: 'Submitted',
    });
    // Without a pull beforehand, this device has not yet learned of the submit when it sends the
    // note.
    const outcome = await sync('session-ready', note, false);
    expect(outcome).toMatchObject({ local: LONG, remote: LONG, queued: [], kept: ['x'] });
  });

  it('an edit of the note that the other device has saved is no second note', async () => {
    const note = window.id('session-ready-note');
    await save('session-ready', 'x');
    // The text is 'x' on both sides and only the comment differs, so no text was replaced and
    // `kept` stays empty.
    window.changeElsewhere(NOTES, note, { msemr_comment: 'Theirs' });
    const outcome = await sync('session-ready', note, true);
    expect(outcome).toMatchObject({ remote: { kvtemr_valuetext: 'x' }, kept: [] });
  });
});
