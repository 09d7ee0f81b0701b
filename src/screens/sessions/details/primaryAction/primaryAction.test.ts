/*
 * Tests by tables which action a session offers and which notice explains it. The inputs build on
 * each other: `scheduled` is complete, `ready` is laid over it, and `waiting` and `visit` vary
 * `ready`, so a row names only what differs. `noticeOf` feeds the result of `choosePrimaryAction`
 * into `submitNotice`, so the second table covers both together.
 */
import { addDays, addHours } from 'date-fns';
import { expect, it, onTestFinished, vi } from 'vitest';
import { noteServerDate } from '../../../../ground/platform/serverClock';
import { choosePrimaryAction, type PrimaryActionInput } from './choosePrimaryAction';
import { type NoticeInput, OFFLINE_SUBMIT_TEXT, submitNotice } from './submitNotice';

/**
 * The base of all rows: the owner's own session of today, past its end, with each setting already
 * read. A change here reaches every case below.
 */
const scheduled: PrimaryActionInput = {
  status: 'scheduled',
  rawStatus: 'Scheduled',
  validationStatus: null,
  hasTargetsWithObservations: false,
  hasSessionNotes: false,
  encounterClass: 'directTreatment',
  activeTab: 'general',
  isAfterEndTime: true,
  startDate: new Date().toISOString(),
  isOwner: true,
  isSubmitSessionEnabled: true,
  sessionTimingEnabled: false,
  enableAssessmentNote: true,
  usesDirAssessmentNote: false,
};
/**
 * Not complete by itself; `actionOf` and `noticeOf` lay it over `scheduled`. `as const` keeps the
 * statuses as literals, which the input type asks for.
 */
const ready = {
  status: 'ready-to-submit',
  rawStatus: 'ReadytoSubmit',
  validationStatus: 'Passed',
  hasSessionNotes: true,
  hasTargetsWithObservations: true,
} as const;
/**
 * 'Pending' alone would take the submit away. It is offered because the owner's session is being
 * validated, which `correctAction` checks first.
 */
const waiting = { ...ready, status: 'pending-validation', validationStatus: 'Pending' } as const;
/** Nobody started it, but it is validated and its note is written. */
const visit = {
  ...ready,
  rawStatus: 'Scheduled',
  encounterClass: 'familyTraining',
  isEvvSession: true,
} as const;
const yesterday = addDays(new Date(), -1).toISOString();

const actionOf = (input: Partial<PrimaryActionInput>) => choosePrimaryAction({ ...scheduled, ...input });

// Null means that no button is offered. In the row validated before its note is written, the
// missing note wins over the submit, as that action is among those kept during validation.
it.each<[string, Partial<PrimaryActionInput>, string | null]>([
  ['today', {}, 'start-session'],
  ['yesterday', { startDate: yesterday }, null],
  ['running', { status: 'in-progress', rawStatus: 'InProgress' }, 'end-session'],
  ['running for somebody else', { status: 'in-progress', rawStatus: 'InProgress', isOwner: false }, null],
  ['recorded without a note', { ...ready, hasSessionNotes: false }, 'complete-session-note'],
  ['ready', ready, 'sign-and-submit'],
  ['ready before its end', { ...ready, isAfterEndTime: false }, 'sign-and-submit'],
  ['ready, of somebody else', { ...ready, isOwner: false }, null],
  ['ready without a start', visit, 'sign-and-submit'],
  ['not started, without a note', { ...visit, status: 'scheduled', hasSessionNotes: false }, 'start-session'],
  ['validated by the server', waiting, 'sign-and-submit'],
  ['validated before its note is written', { ...waiting, hasSessionNotes: false }, 'complete-session-note'],
  ['declined', { ...ready, status: 'declined', validationStatus: 'Failed' }, null],
])('a session %s offers its next action', (_case, input, action) => {
  expect(actionOf(input).action).toBe(action);
});

it('offers the start on the day of the session, also on a device whose clock is a day ahead', () => {
  const now = new Date();
  // Fakes only `Date`, a day ahead of the real time; timers keep running as usual.
  vi.useFakeTimers({ toFake: ['Date'], now: addDays(now, 1) });
  // Registered before the expectations, so the real clock returns even when one of them fails.
  onTestFinished(() => void vi.useRealTimers());
  // Tells the app the true date as a server would. From here on the day is judged by it and not by
  // the device.
  noteServerDate(now.toUTCString());
  // By the device's clock this start was yesterday, yet it is offered. The next line is the
  // reverse: the device's today is still tomorrow for the server.
  expect(actionOf({ startDate: now.toISOString() }).action).toBe('start-session');
  expect(actionOf({ startDate: addDays(now, 1).toISOString() }).action).toBeNull();
});

it('offers nothing while an answer that decides it is still being read', () => {
  // Unsettled means that the two possible answers lead to different actions. For supervision the
  // timing setting decides; for direct treatment, on the next line, both answers give the same
  // action, so nothing has to wait.
  expect(actionOf({ encounterClass: 'supervision', sessionTimingEnabled: null }).isUnsettled).toBe(true);
  expect(actionOf({ sessionTimingEnabled: null }).isUnsettled).toBe(false);
  // Needs `enableAssessmentNote` from the base input: if that were off, the plain note could
  // change nothing and the case would be settled.
  expect(actionOf({ encounterClass: 'assessment', usesDirAssessmentNote: null }).isUnsettled).toBe(true);
});

/**
 * Order matters in the object below: the defaults come first, the facts of the row replace them,
 * and the chosen action comes last, so a row cannot set `computed` or `action` itself.
 */
const noticeOf = (input: Partial<NoticeInput>) => {
  const facts = { ...scheduled, ...input };
  return submitNotice({
    hasProvider: true,
    hasServiceChainGap: false,
    hasTargets: true,
    hasNotesOrDraft: true,
    isUploading: false,
    isOnline: true,
    signInOwner: null,
    mayRearm: false,
    isSubmitSettingRead: true,
    submitsOnline: true,
    hintsNonOwner: true,
    ...facts,
    ...choosePrimaryAction(facts),
  })?.text;
};

// The texts are fragments to be found in the notice, and undefined asks for no notice at all.
// Neighbouring rows show which reason wins: data that wait to be uploaded read 'still uploading'
// online, but 'is saved here' once the device is offline.
it.each<[string, Partial<NoticeInput>, string | undefined]>([
  ['ready', ready, undefined],
  ['ready before its end', { ...ready, isAfterEndTime: false }, 'until after the end time'],
  ['ready before its end without a start', { ...visit, isAfterEndTime: false }, 'until after the end time'],
  ['ready without a sign-in', { ...ready, signInOwner: 'ann@example.org' }, 'Sign in as ann@example.org'],
  ['ready offline', { ...ready, isOnline: false }, OFFLINE_SUBMIT_TEXT],
  ['ready offline where that is allowed', { ...ready, isOnline: false, submitsOnline: false }, undefined],
  ['ready without a note', { ...ready, hasNotesOrDraft: false }, 'complete the session note'],
  ['ready, of somebody else', { ...ready, isOwner: false }, 'Only this session’s provider'],
  ['validated', waiting, 'Waiting for the server to validate'],
  ['validated offline', { ...waiting, isOnline: false }, 'Your device is offline'],
  ['uploading', { ...waiting, isUploading: true }, 'still uploading'],
  ['with data to upload, offline', { ...waiting, isUploading: true, isOnline: false }, 'is saved here'],
  ['with an error', { ...waiting, validationStatus: 'Error' }, 'could not validate this session. Reach out'],
  ['with an error, asked again', { ...waiting, validationStatus: 'Error', mayRearm: true }, 'try again'],
  ['past without data', { startDate: yesterday }, 'only available on the day'],
  ['past with data', { startDate: yesterday, hasTargetsWithObservations: true }, undefined],
  ['of tomorrow', { startDate: addHours(new Date(), 24).toISOString() }, undefined],
])('a session %s says why', (_case, input, text) => {
  const notice = noticeOf(input);
  // Handled apart because `toContain` needs a text to search, and a row without a notice has none.
  if (text === undefined) expect(notice).toBeUndefined();
  else expect(notice).toContain(text);
});
