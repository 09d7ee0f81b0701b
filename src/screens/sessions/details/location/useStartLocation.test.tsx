// @vitest-environment jsdom
import { act, cleanup, renderHook } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { type ToastRequest, useToast } from '../../../../components/toasts/toastContext';
import { analyticsService } from '../../../../ground/analytics/analyticsService';
import type { QueuedWriter } from '../../../../queries/queuedWrites';
import * as evvSessions from '../../../../queries/sessions/evvSessions';
import * as sessions from '../../../../queries/sessions/sessions';
import type { Session } from '../../../../services/sessions/list/Session';
import {
  type DevicePosition,
  deviceLocationService,
} from '../../../../services/sessions/location/deviceLocationService';
import { syncService } from '../../../../services/sync/syncService';
import { useStartLocation } from './useStartLocation';

// Swaps useToast alone and keeps the rest of the module. Vitest hoists this call above the
// imports, so the hook under test gets the mock.
vi.mock(import('../../../../components/toasts/toastContext'), async (original) => ({
  ...(await original()),
  useToast: vi.fn(),
}));

/**
 * Has no start time and no planned times; tests that depend on them add their own.
 */
const running = { id: 'own', status: 'in-progress' } as Session;
const at = (latitude: number, accuracy = 12) =>
  ({ latitude, longitude: -74, accuracy, source: 'network' }) as DevicePosition;
/**
 * The start coordinates are the only fields of the stored assignment that these tests fill in.
 */
const stored = (startLatitude: number | null, startLongitude: number | null) =>
  ({ startLatitude, startLongitude }) as sessions.EncounterAssignment;
const transaction = {} as QueuedWriter;
/**
 * Shared by all tests, so that they can read the toasts from its calls; beforeEach empties them.
 */
const showToast = vi.fn<(toast: ToastRequest) => void>();

beforeEach(() => {
  vi.clearAllMocks();
  vi.mocked(useToast).mockReturnValue({ showToast, hideToast: vi.fn() });
  vi.spyOn(analyticsService, 'track').mockReturnValue();
  vi.spyOn(syncService, 'pushAfterMutation').mockReturnValue();
  vi.spyOn(evvSessions, 'isEvvSession').mockResolvedValue(true);
  // By default the visit is verified and no start place is stored, which makes the place a missing
  // one.
  vi.spyOn(sessions, 'getAssignmentById').mockResolvedValue(stored(null, null));
  // Hands the decision the assignment from the mocked read and returns what it decides, but stores
  // nothing. Reading through the module object matters: this way a test that mocks
  // getAssignmentById again is heeded here too.
  vi.spyOn(sessions, 'rewriteSession').mockImplementation(async (id, decide) =>
    decide(await sessions.getAssignmentById(id), transaction),
  );
});
afterEach(cleanup);

/**
 * The empty act lets the reads of the verified state and of the stored latitude settle. Return the
 * ref, not its current value, since each render replaces that.
 */
const open = async (session = running) => {
  const { result } = renderHook(() => useStartLocation(session, 'own'));
  await act(async () => {});
  return result;
};
/**
 * Leaves out the event name and keeps the properties of each report.
 */
const tracked = () => vi.mocked(analyticsService.track).mock.calls.map(([, properties]) => properties);

it('shows each position until the clinician has confirmed one', async () => {
  const location = await open();
  const callbacks = location.current.beginStart();
  // Comes after beginStart, which resets the answer and makes a new measurement; this call starts
  // its clock and opens the dialog without a place.
  act(() => location.current.showWaiting());
  expect(location.current.dialog?.location).toBeNull();
  act(() => callbacks.onStartLocationCaptured?.(at(40, 800), { provisional: true }));
  expect(location.current.dialog).toMatchObject({ isProvisional: true, location: { latitude: 40 } });
  // Confirming the coarse position closes the dialog and reports the capture with its 800 m.
  act(() => location.current.dialog?.onConfirm(at(40, 800)));
  expect(callbacks.isStartLocationConfirmed?.()).toBe(true);
  // The final position comes after the answer: it neither opens the dialog again nor makes a
  // second report, as the single entry below shows.
  act(() => callbacks.onStartLocationCaptured?.(at(41), { provisional: false }));
  expect(location.current.dialog).toBeNull();
  expect(tracked()).toEqual([
    expect.objectContaining({ outcome: 'acquired', method: 'network', gpsAccuracyM: 800 }),
  ]);
});

it('captures a missing place anew, and takes zero for none', async () => {
  const location = await open();
  expect(location.current.indicator).toMatchObject({ gpsLatitude: null, isInProgress: true });
  const callbacks = location.current.beginStart();
  act(() => location.current.showWaiting());
  // A failure closes the waiting dialog, reports once and shows the toast whose action is pressed
  // next.
  act(() => callbacks.onStartGpsCaptureFailed?.());
  expect([location.current.dialog, tracked()]).toEqual([
    null,
    [expect.objectContaining({ outcome: 'failed' })],
  ]);

  const position = vi.spyOn(deviceLocationService, 'getCurrentPosition').mockResolvedValueOnce(at(0));
  // The retry goes through the toast here and through the indicator further down; both run the
  // same capture.
  const [toast] = showToast.mock.lastCall ?? [];
  await act(async () => toast?.action?.onPress());
  // Runs the decision that was last passed to rewriteSession on an empty assignment. The latitude
  // 0 becomes null, while the longitude -74 is kept.
  expect(
    await vi.mocked(sessions.rewriteSession).mock.lastCall?.[1](stored(null, null), transaction),
  ).toEqual({
    fields: { kvt_startlatitude: null, kvt_startlongitude: -74 },
  });
  // The captured 0 counts as no place here as well, so the indicator still offers a retry, and the
  // 40 that follows is taken.
  expect(location.current.indicator?.gpsLatitude).toBeNull();
  position.mockResolvedValueOnce(at(40));
  await act(async () => location.current.indicator?.onRetry());
  expect(location.current.indicator?.gpsLatitude).toBe(40);
});

// The planned end moves by as much as the visit started late. A start at 14:30 instead of 14:00
// moves 16:00 to 16:30, so 16:29 is still within and 16:30 is not, the end itself being excluded.
// An early start at 13:30 doesn't bring the end forward, and without a planned end there is no
// limit.
it.each([
  ['14:00', '15:59', '16:00', true],
  ['14:00', '16:00', '16:00', false],
  ['14:30', '16:29', '16:00', true],
  ['14:30', '16:30', '16:00', false],
  ['13:30', '15:59', '16:00', true],
  ['14:00', '22:00', undefined, true],
])(
  'started at %s, back at %s, planned until %s: looks for a missing place: %s',
  async (start, back, end, isSought) => {
    const time = (text: string) => `2026-03-02T${text}:00.000Z`;
    // Fakes the date alone; with faked timeouts as well, waiting in the test could stall.
    vi.useFakeTimers({ toFake: ['Date'], now: new Date(time(back)) });
    // Registered at once, so that the real clock returns even when an expectation fails.
    onTestFinished(() => void vi.useRealTimers());
    const location = await open({
      ...running,
      startDate: time('14:00'),
      endDate: end && time(end),
      actualStartTime: time(start),
    });
    vi.spyOn(deviceLocationService, 'getCurrentPosition').mockResolvedValue(at(40));
    // Goes hidden and then visible, as when the clinician leaves the app and comes back.
    for (const state of ['hidden', 'visible'] as const) {
      vi.spyOn(document, 'visibilityState', 'get').mockReturnValue(state);
      await act(async () => void document.dispatchEvent(new Event('visibilitychange')));
    }
    expect(location.current.indicator?.gpsLatitude).toBe(isSought ? 40 : null);
  },
);

it('stays closed when the place that is captured anew arrives later', async () => {
  vi.spyOn(sessions, 'getAssignmentById').mockResolvedValue(stored(40, -74));
  const location = await open({ ...running, actualStartTime: '2026-03-02T14:00:00Z' });
  vi.spyOn(deviceLocationService, 'getCurrentPosition').mockResolvedValueOnce(at(41));
  await act(async () => location.current.indicator?.onView());
  // Closes the dialog while the capture is still under way, all in one act. The position that
  // arrives then finds no dialog to update, yet it is stored, and the indicator moves from 40 to
  // 41.
  await act(async () => {
    const retried = location.current.dialog?.onRetry?.();
    location.current.dialog?.onClose(at(40));
    await retried;
  });
  expect(location.current.dialog).toBeNull();
  expect(location.current.indicator?.gpsLatitude).toBe(41);
});

it('takes nothing for missing while the stored place can not be read', async () => {
  // A failed read gives undefined and not null. Null would mean that no place is stored and would
  // offer a capture over one that may exist.
  vi.spyOn(sessions, 'getAssignmentById').mockRejectedValue(new Error('busy'));
  expect((await open()).current.indicator).toBeNull();
});

// The stored place can be viewed in both states, but a new position is offered only during the
// session, since afterwards it would say nothing about the start.
it.each([
  ['in-progress', true],
  ['submitted', false],
] as const)('a session that is %s can have its place captured anew: %s', async (status, canRetry) => {
  vi.spyOn(sessions, 'getAssignmentById').mockResolvedValue(stored(40, -74));
  const location = await open({ ...running, status, actualStartTime: '2026-03-02T14:00:00Z' });
  await act(async () => location.current.indicator?.onView());
  expect(location.current.dialog?.location).toEqual({ latitude: 40, longitude: -74 });
  expect(location.current.dialog?.onRetry !== undefined).toBe(canRetry);
});
