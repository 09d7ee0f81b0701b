/*
 * Checks how a question about an early end turns into a decision, and the decision into the
 * parameters that end the session. The first tests replace the preview with a fixed one and pass
 * in their own `ask`, so they cover the choice alone. The last one puts the real preview back for
 * one call and runs the whole path on a test database: a session is written, the end is asked for
 * at one time and carried out at a later one, and the stored length is compared.
 */
import { addMinutes, startOfDay } from 'date-fns';
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { setUpClinicalDb } from '../../../../../tests/support/database/clinicalDb';
import { databaseService } from '../../../../database/databaseService';
import * as environmentVariables from '../../../../queries/environmentVariables';
import * as evvSessions from '../../../../queries/sessions/evvSessions';
import { getAssignmentById } from '../../../../queries/sessions/sessions';
import { EndSessionService } from '../../../../services/sessions/ending/EndSessionService';
import { deviceLocationService } from '../../../../services/sessions/location/deviceLocationService';
import { syncService } from '../../../../services/sync/syncService';
import { toSqlUtcDateTime } from '../../../../shared/time/dates';
import { askEarlyEnd, earlyEndParams } from './askEarlyEnd';
import type { EarlyEndAnswer } from './showEarlyEndQuestion';

const clinical = setUpClinicalDb();
/**
 * The shortened end lies 20 minutes before the scheduled one, so the two can't be mistaken for
 * each other in a result.
 */
const preview = {
  scheduledEndIso: '2026-03-04T15:00:00.000Z',
  shortenedEndIso: '2026-03-04T14:40:00.000Z',
};
/**
 * Kept before the spy takes the method's place, because the last test needs the real one.
 */
const readPreview = EndSessionService.previewEarlyEnd;
const previewEarlyEnd = vi.spyOn(EndSessionService, 'previewEarlyEnd');
const answerWith = (answer: EarlyEndAnswer) => ({ ask: async () => answer });

beforeEach(() => previewEarlyEnd.mockResolvedValue(preview));

it.each([
  ['endNow', { earlyEndAtIso: preview.shortenedEndIso }],
  ['keepScheduledEnd', { keepScheduledEnd: true }],
  ['cancel', {}],
] as const)('%s ends the session with %o', async (answer, params) => {
  const decision = await askEarlyEnd('one', answerWith(answer));
  expect(decision.kind).toBe(answer);
  expect(earlyEndParams(decision)).toEqual(params);
});

it('asks nothing when the end is not early or can’t be told, nor for a screen that is gone', async () => {
  const ask = vi.fn();
  // Each of these two replacements serves one call. The third call gets the usual preview again,
  // so there only the abandoned screen can be what cancels.
  previewEarlyEnd.mockResolvedValueOnce(null);
  expect(await askEarlyEnd('one', { ask })).toEqual({ kind: 'notEarly' });
  previewEarlyEnd.mockRejectedValueOnce(new Error('closed'));
  expect(await askEarlyEnd('one', { ask })).toEqual({ kind: 'notEarly' });
  expect(await askEarlyEnd('one', { ask, isAbandoned: () => true })).toEqual({ kind: 'cancel' });
  expect(ask).not.toHaveBeenCalled();
});

// Tickets follow one counter. If it stands at 0, the questions get 1, 2 and 3, and the first
// answer is accepted at 4. The second question about 'one' holds 2, which is below 4, so it is
// cancelled; 'other' has no accepted answer yet and counts. The question asked afterwards gets 6
// and counts too.
it('takes one answer of the questions that are open at once for a session', async () => {
  const answers: ((answer: EarlyEndAnswer) => void)[] = [];
  const ask = () => new Promise<EarlyEndAnswer>((resolve) => answers.push(resolve));
  const questions = ['one', 'one', 'other'].map((id) => askEarlyEnd(id, { ask }));
  // `ask` is called only after the preview was awaited, so the answers can't be given before all
  // three have arrived.
  await vi.waitFor(() => expect(answers).toHaveLength(3));
  for (const answer of answers) answer('endNow');
  expect((await Promise.all(questions)).map(({ kind }) => kind)).toEqual(['endNow', 'cancel', 'endNow']);
  expect(await askEarlyEnd('one', answerWith('endNow'))).toMatchObject({ kind: 'endNow' });
});

// The numbers are minutes from noon, where the plan runs from 0 to 60: when the end is asked for,
// when it is confirmed, and the length expected.
it.each([
  ['before its planned start', -2, 1, false, false, 60],
  ['in its first minute', 0, 1, false, false, 60],
  ['after its planned end', 70, 75, false, false, 60],
  ['in its midst, where real times are billed', 20, 21, true, false, 21],
  ['after its planned end, as a verified visit', 70, 75, false, true, 75],
])(
  'a session whose end is asked for %s has its right length, though it is confirmed later',
  async (_name, asked, confirmed, isTimingOn, isEvv, minutes) => {
    // Noon keeps the times used here, from 11:58 to 13:15, within one local day.
    const noon = addMinutes(startOfDay(new Date()), 12 * 60);
    const fromNoon = (minute: number) => toSqlUtcDateTime(addMinutes(noon, minute));
    const id = clinical.id('session-ready');
    // Only the date is faked. Real timers go on, so asynchronous work that waits for them still
    // finishes.
    vi.useFakeTimers({ toFake: ['Date'] });
    onTestFinished(() => void vi.useRealTimers());
    vi.spyOn(environmentVariables, 'getSessionTimingFeatureFlag').mockResolvedValue(isTimingOn);
    vi.spyOn(evvSessions, 'isEvvSession').mockResolvedValue(isEvv);
    vi.spyOn(deviceLocationService, 'requestPermission').mockResolvedValue(false);
    vi.spyOn(syncService, 'sync').mockResolvedValue();
    await databaseService.updateRecordFields('kvt_encounterassignment', id, {
      statuscode: 'InProgress',
      kvt_periodstart: fromNoon(0),
      kvt_periodend: fromNoon(60),
      kvt_duration: 60,
      kvt_actualperiodstart: fromNoon(Math.min(asked, 0)),
    });

    vi.setSystemTime(addMinutes(noon, asked));
    previewEarlyEnd.mockImplementationOnce(readPreview);
    const decision = await askEarlyEnd(id);
    vi.setSystemTime(addMinutes(noon, confirmed));
    await EndSessionService.endSession({
      encounterAssignmentId: id,
      isDirectTreatmentSession: true,
      hasSessionNote: false,
      ...earlyEndParams(decision),
    });
    // The period starts at noon, so one number serves for both: 21 means an end at 12:21 and a
    // duration of 21.
    expect(await getAssignmentById(id)).toMatchObject({ periodEnd: fromNoon(minutes), duration: minutes });
  },
);
