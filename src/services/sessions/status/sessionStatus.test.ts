/*
 * Checks the status rules as plain functions, without a database or server, mostly through tables
 * of inputs and expected results. The cases follow a status on its way: from the stored row,
 * through the recorded data and the session's day, to what is shown, explained and offered as the
 * next action. Stored values appear both as labels and as numeric codes, since the functions have
 * to take either. Days are reckoned from the real clock, so cases for today, yesterday and
 * tomorrow hold whenever the tests run.
 */
import { addDays } from 'date-fns';
import { afterEach, describe, expect, it, vi } from 'vitest';
import type { SessionStatus } from '../../../shared/sessions/sessionStatusTypes';
import { deriveSessionStatus, presentReadyToSubmitStatus } from './deriveSessionStatus';
import { getLifecycleAction, type LifecycleInput } from './getLifecycleAction';
import { noteCompleteness, statusFromData } from './noteCompleteness';
import { isAwaitingValidation, isSessionEditable, resolveDisplayStatus } from './sessionStatusRules';
import { statusReasonText, validationBlockMessage, withAssistanceSentence } from './sessionStatusTexts';
import { toServiceKind } from './toServiceKind';

// 'Rejected' stands for a verdict that the code doesn't know: it is treated as pending, which
// holds back a scheduled session but leaves an incomplete one incomplete. The 'Holiday' row has
// both a cancellation reason and a submission date and no status, which pins that the cancellation
// is looked at first.
describe('the status that a row gives', () => {
  it.each<[unknown, unknown, string | null, string | null, SessionStatus]>([
    [862590002, null, null, null, 'scheduled'],
    [862590002, null, null, '2026-01-01', 'submitted'],
    ['Scheduled', 'Rejected', null, null, 'pending-validation'],
    ['Incomplete', 'Rejected', null, null, 'incomplete'],
    ['862590007.0', 'Error', null, null, 'ready-to-submit'],
    ['Canceled', 'Failed', null, null, 'canceled'],
    [null, null, 'Holiday', '2026-01-01', 'canceled'],
    ['Scheduled', '862590005', null, null, 'error'],
    ['InProgress', 'Passed', null, null, 'in-progress'],
  ])('%s with verdict %s: %s, %s', (status, validation, reason, submittedOn, expected) => {
    // The casts only satisfy the compiler: numbers and nulls from the table reach the function
    // unchanged.
    expect(deriveSessionStatus(status as string, validation as string, reason, submittedOn)).toBe(expected);
  });

  it('calls nothing ready that the server has not passed', () => {
    expect(presentReadyToSubmitStatus('ready-to-submit', 'Error')).toBe('pending-validation');
    // The numeric code of a passed verdict must count like its label.
    expect(presentReadyToSubmitStatus('ready-to-submit', 862590000)).toBe('ready-to-submit');
  });
});

describe('the status that data give', () => {
  // `hasAnyData` follows `hasCompletedComponent` unless given, so `data(false, 500, true)` is a
  // session with data begun but not completed, and with a long note.
  const data = (
    hasCompletedComponent: boolean,
    narrativeLength: number,
    hasAnyData = hasCompletedComponent,
  ) => ({
    hasCompletedComponent,
    hasAnyData,
    narrativeLength,
    narrativeText: null,
    narrativeJson: null,
  });
  const today = new Date().toISOString();
  // Runs the same chain as the pipeline, from service kind through completeness to status. Passing
  // `undefined` for `recorded` means an empty record, not a missing one.
  const statusOf = (type: string, recorded = data(false, 0), isTouched = false, start = today) =>
    statusFromData(start, noteCompleteness(toServiceKind(type), recorded), isTouched);

  // 99 and 100 characters pin both sides of the minimum note length. The non-billable row is ready
  // without data because such a session never counts as having none, while an untouched direct
  // treatment of today with nothing recorded stays scheduled.
  it.each([
    ['DirectTreatment', data(true, 0), 'incomplete', 'no session note'],
    ['862590012', data(true, 1), 'ready-to-submit'],
    ['DirectTreatment', data(false, 500, true), 'incomplete', 'no session data'],
    ['FamilyTraining', data(false, 99), 'incomplete', 'less than 100 characters'],
    ['FamilyTraining', data(false, 100), 'ready-to-submit'],
    ['NonBillable', data(false, 0), 'ready-to-submit'],
    ['DirectTreatment', data(false, 0), 'scheduled'],
  ])('%s with %j is %s', (type, recorded, status, reason = undefined) => {
    const derived = statusOf(type, recorded);
    expect(derived.status).toBe(status);
    // Rows without a fourth value also check that no reason is given.
    if (reason) expect(derived.reason).toContain(reason);
    else expect(derived.reason).toBeUndefined();
  });

  it('asks for nothing before the day, and for everything after it', () => {
    // Touched and in need of nothing, it would be ready today; the later day alone keeps it
    // scheduled.
    expect(statusOf('NonBillable', undefined, true, addDays(new Date(), 1).toISOString()).status).toBe(
      'scheduled',
    );
    expect(statusOf('DirectTreatment', undefined, false, addDays(new Date(), -1).toISOString()).status).toBe(
      'incomplete',
    );
    // The same empty session of today is 'scheduled' in the table above; being touched makes it
    // incomplete.
    expect(statusOf('DirectTreatment', undefined, true).status).toBe('incomplete');
  });
});

// A failed verdict turns a ready session into a declined one but leaves an incomplete one as it
// is. An untouched session, stored as 'Scheduled' with a pending verdict, is shown as scheduled
// unless it was canceled.
describe('the shown status', () => {
  it.each<[SessionStatus, string, string, SessionStatus]>([
    ['ready-to-submit', 'Failed', 'ReadytoSubmit', 'declined'],
    ['incomplete', 'Failed', 'Incomplete', 'incomplete'],
    ['pending-validation', 'Pending', 'Scheduled', 'scheduled'],
    ['canceled', 'Pending', 'Scheduled', 'canceled'],
  ])('%s with verdict %s on a %s session is %s', (status, validationStatus, assignmentStatus, shown) => {
    expect(resolveDisplayStatus({ status, validationStatus, assignmentStatus })).toBe(shown);
  });

  it('waits for a verdict only while one may come', () => {
    expect(isAwaitingValidation('pending-validation', 'Pending')).toBe(true);
    // The code with decimals must still be recognised as a validation error, which ends the
    // waiting.
    expect(isAwaitingValidation('pending-validation', '862590003.00')).toBe(false);
    expect(isSessionEditable('pending-validation')).toBe(true);
    expect(isSessionEditable('scheduled', false)).toBe(false);
  });

  it('is explained in sentences', () => {
    // Label and code of the same reason must give the same sentence.
    for (const reason of ['StudentAbsence', '117540001']) {
      expect(statusReasonText('canceled', reason)).toBe('This session was canceled: Learner absence');
    }
    expect(statusReasonText('incomplete', null, null, 'because …')).toBe(
      'This session is incomplete because …',
    );
    // Trailing space is dropped and a closing exclamation mark kept; a text without an end mark
    // gets a full stop.
    expect(withAssistanceSentence('No hours left! ')).toMatch(/^No hours left! Please update the session/);
    expect(withAssistanceSentence('No hours left ')).toMatch(/^No hours left\. Please/);
    expect(validationBlockMessage(862590001, true)).toContain('was declined');
    expect(validationBlockMessage('Error', false, true)).toContain('validate it again');
  });
});

describe('the next thing to do with a session', () => {
  afterEach(() => vi.useRealTimers());
  // The base is one's own direct treatment of today, scheduled and past its end time; each case
  // overrides only what it is about. `isOwner` is left out, so its default applies.
  const next = (input: Partial<LifecycleInput>) =>
    getLifecycleAction({
      status: 'scheduled',
      rawStatus: 'Scheduled',
      hasTargetsWithObservations: false,
      hasSessionNotes: false,
      encounterClass: 'directTreatment',
      activeTab: 'general',
      isAfterEndTime: true,
      startDate: new Date().toISOString(),
      ...input,
    });
  const running = { status: 'in-progress', rawStatus: 'InProgress' } as const;
  // Everything a submit needs, so that a case can take away one condition and show its effect.
  const ready = {
    status: 'ready-to-submit',
    rawStatus: 'ReadytoSubmit',
    validationStatus: 'Passed',
    hasSessionNotes: true,
  } as const;
  const daysFromNow = (days: number) => ({ startDate: addDays(new Date(), days).toISOString() });

  // Several rows differ from a neighbour in one field: `ready` gives 'sign-and-submit', and the
  // same session before its end time gives null. The non-billable row is stored as 'Incomplete'
  // and can still be submitted, because its class replaces the need for 'ReadytoSubmit'.
  it.each<[string, Partial<LifecycleInput>, string | null]>([
    ['today', {}, 'start-session'],
    ['today, with data', { encounterServiceHasData: true }, null],
    ['past', daysFromNow(-1), null],
    ['future', { ...ready, ...daysFromNow(1), hasSessionNotes: false, validationStatus: null }, null],
    ['running', running, 'end-session'],
    ['running, of somebody else', { ...running, isOwner: false }, null],
    [
      'recorded, without a note',
      { ...ready, hasSessionNotes: false, hasTargetsWithObservations: true },
      'complete-session-note',
    ],
    [
      'supervision without a note',
      {
        status: 'incomplete',
        rawStatus: 'Incomplete',
        encounterClass: 'supervision',
        activeTab: 'session-note',
      },
      'review-session-note',
    ],
    ['ready', ready, 'sign-and-submit'],
    ['ready, not over yet', { ...ready, isAfterEndTime: false }, null],
    [
      'not billable',
      { ...ready, status: 'scheduled', rawStatus: 'Incomplete', encounterClass: 'nonBillable' },
      'sign-and-submit',
    ],
    ['submitted', { ...ready, status: 'submitted', rawStatus: 'Submitted' }, null],
  ])('%s', (_case, input, action) => {
    expect(next(input)).toBe(action);
  });
});
