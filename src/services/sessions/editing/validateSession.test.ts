/*
 * Checks the session form's rules by starting from one valid form and changing a few fields at a
 * time. The table compares the complete list of errors, so an extra message fails a row just as a
 * missing one does. Edited sessions get metadata about their original time, learner and
 * authorization, which brings in limits that a new session doesn't have. Most dates are fixed in
 * the first days of March 2026, around a week's boundary; the last test depends on the current
 * day.
 */
import { addDays, format } from 'date-fns';
import { expect, test } from 'vitest';
import { type SessionFormInput, validateSession } from './validateSession';

/**
 * No zone in the text, so this is local time and the expected days hold wherever the tests run.
 */
const at = (day: string, time: string) => new Date(`${day}T${time}:00`);
const mia = { id: 'mia', name: 'Mia Stone' };

/**
 * Valid as it stands. Its minimum duration is null, meaning known and without a minimum, whereas
 * undefined means not known yet.
 */
const form: SessionFormInput = {
  selectedLearner: mia,
  selectedService: {},
  selectedLocation: {},
  startTime: at('2026-03-04', '10:00'),
  endTime: at('2026-03-04', '11:00'),
  date: at('2026-03-04', '00:00'),
  isEditMode: false,
  editMetadata: null,
  learners: [mia],
  isLoadingPickers: false,
  isLoadingServices: false,
  isPrefillInProgress: false,
  minimumSessionDuration: null,
};

/**
 * Planned for an hour on Monday, March 2nd. The authorization ends as March 8th begins, so March
 * 7th is the last day a session can be moved to.
 */
const authorized = {
  encounterHasData: false,
  wasScheduledAgainstAuthorization: true,
  originalDuration: 60,
  originalStartDate: '2026-03-02T15:00:00Z',
  authStartDate: '2026-03-01',
  authEndDate: '2026-03-08 00:00:00',
};
/**
 * The learner's id is in upper case here and in lower case in the form, so the two must match
 * regardless of case. Such a session may keep its day without an assignment, but not move to
 * another.
 */
const ofFormerLearner = {
  ...authorized,
  wasScheduledAgainstAuthorization: false,
  originalStartDate: at('2026-03-04', '10:00').toISOString(),
  originalLearnerId: 'MIA',
};
/**
 * The changes are spread last, so a row can replace the metadata as well.
 */
const edited = (changes: Partial<SessionFormInput>) => ({
  isEditMode: true,
  editMetadata: authorized,
  ...changes,
});

test('a form that is filled in passes once the minimum duration is known', () => {
  expect(validateSession(form)).toEqual({ isValid: true, errors: [], hasEndTimeError: false });
  // An unknown minimum makes the form invalid, so it can't be saved before that rule can be
  // applied.
  expect(validateSession({ ...form, minimumSessionDuration: undefined }).isValid).toBe(false);
  expect(validateSession({ ...form, selectedLocation: null }).isValid).toBe(false);
});

// The rows sit right at the limits: 30 minutes against a minimum of 31, and 61 minutes against the
// original 60. Sunday, March 8th fails on the authorization and not on the week, while Sunday,
// March 1st fails on the week, so a week runs from Monday to Sunday.
test.each<[Partial<SessionFormInput>, string[]]>([
  [{ endTime: at('2026-03-04', '10:00') }, ['End Time must be after Start Time.']],
  [
    { endTime: at('2026-03-04', '10:30'), minimumSessionDuration: 31 },
    ['Session must be at least 31 minutes.'],
  ],
  [{ learners: [{ id: 'leo' }] }, ['You have no assignments for Mia Stone on Wednesday, March 4, 2026.']],
  [{ learners: [], selectedLearner: null }, ['You have no assignments on Wednesday, March 4, 2026.']],
  [{ learners: [], isLoadingServices: true }, []],
  [edited({ learners: [] }), []],
  [edited({ learners: [], editMetadata: ofFormerLearner }), []],
  [
    edited({ learners: [], editMetadata: ofFormerLearner, date: at('2026-03-05', '00:00') }),
    ['You have no assignments for Mia Stone on Thursday, March 5, 2026.'],
  ],
  [
    edited({ endTime: at('2026-03-04', '11:01') }),
    ['Your session duration cannot be increased. Please contact your agency to edit your session.'],
  ],
  [
    // Sunday ends the week, and the authorization before it.
    edited({ date: at('2026-03-08', '00:00') }),
    [
      'Your session can only be rescheduled within the authorization period. Please contact your agency to edit your session.',
    ],
  ],
  [
    // It was planned on the last day, and stays there.
    edited({
      date: at('2026-03-08', '00:00'),
      editMetadata: { ...authorized, originalStartDate: at('2026-03-08', '15:00').toISOString() },
    }),
    [],
  ],
  [
    edited({ date: at('2026-03-01', '00:00') }),
    [
      'Your session can only be rescheduled within the same week. Please contact your agency to edit your session.',
    ],
  ],
])('the form with %j shows %j', (changes, errors) => {
  expect(validateSession({ ...form, ...changes }).errors).toEqual(errors);
});

test('a session that has data stays out of the future', () => {
  // Taken from the real clock, since the rule compares with the present and a fixed date would
  // pass into the past.
  const tomorrow = addDays(new Date(), 1);
  const metadata = { ...authorized, wasScheduledAgainstAuthorization: false, encounterHasData: true };
  // Only the date moves; the start and end times still carry March 4th, so the day has to be read
  // from the date field.
  const input = { ...form, ...edited({ editMetadata: metadata, date: tomorrow, learners: [] }) };
  expect(validateSession(input).errors).toEqual(['A session that has data cannot be in the future']);
  // A list of learners without Mia adds a second error after the first, and it names the new day.
  expect(validateSession({ ...input, learners: [{ id: 'leo' }] }).errors[1]).toContain(
    format(tomorrow, 'MMMM d'),
  );
});
