// @vitest-environment jsdom
import { act, cleanup, renderHook } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { useConnectivity } from '../../../../components/hooks/useConnectivity';
import {
  fetchSessionNoteExport,
  SessionNoteExportError,
} from '../../../../services/notes/fetchSessionNoteExport';
import { useServerNoteDocument } from './useServerNoteDocument';
import { type NoteUploadCallbacks, waitForNoteUpload } from './waitForNoteUpload';

// The connection and the upload are both played by the tests, so no queue or network is needed.
vi.mock(import('../../../../components/hooks/useConnectivity'), () => ({ useConnectivity: vi.fn() }));
vi.mock(import('./waitForNoteUpload'), () => ({ waitForNoteUpload: vi.fn() }));
// Only the fetch is replaced. `SessionNoteExportError` stays the real class, since the last test
// rejects with an instance of it.
vi.mock(import('../../../../services/notes/fetchSessionNoteExport'), async (original) => ({
  ...(await original()),
  fetchSessionNoteExport: vi.fn(),
}));

const connect = (isConnected: boolean) => vi.mocked(useConnectivity).mockReturnValue(isConnected);
const fetchNote = vi.mocked(fetchSessionNoteExport);
const stopWatch = vi.fn();
/**
 * Callbacks of the newest watch. The tests call them in place of a real upload, and each new start
 * of the hook overwrites them.
 */
let upload: NoteUploadCallbacks;

beforeEach(() => {
  vi.clearAllMocks();
  connect(true);
  vi.mocked(waitForNoteUpload).mockImplementation((_id, callbacks) => {
    upload = callbacks;
    return stopWatch;
  });
});
afterEach(cleanup);

const open = () =>
  renderHook(({ text }) => useServerNoteDocument('session', text), { initialProps: { text: 'A note' } });

it('shows the document once the note has arrived, and keeps it offline', async () => {
  fetchNote.mockResolvedValue('<head></head>A note');
  const { result, rerender } = open();
  // Any number will do here, because the hook ignores the time until which the upload is held.
  act(() => upload.onHeld(0));
  expect(result.current).toMatchObject({ view: 'held', message: { title: 'Syncing your note…' } });
  // The async `act` also waits for the mocked fetch that 'delivered' sets off.
  await act(async () => upload.onSettled('delivered'));
  expect(result.current).toMatchObject({ view: 'ready', message: null });
  expect(result.current.html).toContain('A note');
  connect(false);
  // Only whitespace differs from 'A note', so the key stays the same and the loaded document
  // survives the change of text.
  rerender({ text: 'A  note\n' });
  expect(result.current.view).toBe('offline');
  expect(result.current.html).toContain('A note');
});

it('shows the note that was submitted anew, also where the earlier one is open', async () => {
  fetchNote.mockResolvedValueOnce('<head></head>A note').mockResolvedValueOnce('<head></head>Corrected');
  const { result, rerender } = open();
  await act(async () => upload.onSettled('nothingQueued'));
  rerender({ text: 'Corrected' });
  // The new text hides the old document in the very render that brings it, before the second
  // upload has settled.
  expect(result.current).toMatchObject({ view: 'loading', html: null });
  // `upload` now belongs to the second watch, which began when the text changed.
  await act(async () => upload.onSettled('nothingQueued'));
  expect(result.current.html).toContain('Corrected');
});

it('begins again when the connection comes back, and when it is asked to', () => {
  const { result, rerender } = open();
  connect(false);
  rerender({ text: 'A note' });
  // Losing the connection ends the running watch; a watch left open could go on reporting while
  // offline.
  expect(stopWatch).toHaveBeenCalledOnce();
  expect(result.current.view).toBe('offline');
  connect(true);
  rerender({ text: 'A note' });
  act(() => upload.onSettled('failed'));
  expect(result.current.view).toBe('unsynced');
  act(() => result.current.onRetry?.());
  expect(result.current.view).toBe('loading');
  // One watch for the first render, one for the return of the connection and one for the retry.
  expect(waitForNoteUpload).toHaveBeenCalledTimes(3);
});

// A stuck upload is refused without asking for the document. With nothing queued the answer
// decides: null counts as refused, while an error for being offline counts as failed.
it.each([
  ['stuck', null, 'refused'],
  ['nothingQueued', null, 'refused'],
  ['nothingQueued', new SessionNoteExportError('offline'), 'failed'],
] as const)('%s and the answer %s: %s', async (outcome, answer, view) => {
  if (answer) fetchNote.mockRejectedValue(answer);
  else fetchNote.mockResolvedValue(null);
  const { result } = open();
  await act(async () => upload.onSettled(outcome));
  expect(result.current.view).toBe(view);
  // Only the failed view offers a retry here; a refusal would not change by asking again.
  expect(Boolean(result.current.onRetry)).toBe(view === 'failed');
});
