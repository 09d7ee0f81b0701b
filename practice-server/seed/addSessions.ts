// Sessions in every status, around today and back through twelve weeks.

import { addNote, addObservation } from './addObservations';
import type { Target } from './addTargets';
import type { SeedBuilder, SeedValues } from './SeedBuilder';

/**
 * Sets the number of past weekly sessions and also the slope of success across them.
 */
const HISTORY_WEEKS = 12;

/**
 * What a plan leaves out is filled in by addSession: service "direct", provider "clinician" and
 * success 0.8. isRecorded brings the note by itself, so hasNote matters just for a session with a
 * note and no target data.
 */
export interface SessionPlan {
  row: string;
  learner: string;
  service?: string;
  provider?: string;
  start: string;
  end: string;
  status: string;
  validation?: string;
  /** Data of every target, and a note. */
  isRecorded?: boolean;
  hasNote?: boolean;
  success?: number;
  values?: SeedValues;
}

export type TargetsByLearner = Readonly<Record<string, readonly Target[]>>;

export function addSessions(seed: SeedBuilder, targets: TargetsByLearner): void {
  const on = (day: number, from: string, to: string) => ({
    start: seed.at(day, from),
    end: seed.at(day, to),
  });
  // Shared parts of the plans. recorded has no validation, so a plan that spreads it states its
  // own.
  const scheduled = { status: 'Scheduled', validation: 'Passed' };
  const recorded = { status: 'ReadytoSubmit', isRecorded: true };
  const submitted = { status: 'Submitted', validation: 'Passed', isRecorded: true };

  const plans: SessionPlan[] = [
    { row: 'session-submitted', learner: 'mia', ...on(0, '08:00', '09:00'), ...submitted },
    { row: 'session-ready', learner: 'mia', ...on(0, '09:30', '10:30'), ...recorded, validation: 'Passed' },
    {
      row: 'session-pending',
      learner: 'mia',
      ...on(0, '11:00', '12:00'),
      ...recorded,
      validation: 'Pending',
    },
    { row: 'session-today-1300', learner: 'mia', ...on(0, '13:00', '14:00'), ...scheduled },
    { row: 'session-today-1500', learner: 'mia', ...on(0, '15:00', '16:00'), ...scheduled },
    { row: 'session-tomorrow', learner: 'leo', ...on(1, '10:00', '11:00'), ...scheduled },
    { row: 'session-in-two-days', learner: 'zoe', ...on(2, '10:00', '11:00'), ...scheduled },
    { row: 'session-next-week', learner: 'mia', ...on(7, '13:00', '14:00'), ...scheduled },
    { row: 'session-incomplete', learner: 'leo', ...on(-1, '10:00', '11:00'), status: 'Incomplete' },
    {
      row: 'session-declined',
      learner: 'zoe',
      ...on(-1, '13:00', '14:00'),
      ...recorded,
      validation: 'Failed',
      values: { kvt_form_reasondenied: 'The authorized hours of this week are used up.' },
    },
    {
      row: 'session-validating',
      learner: 'leo',
      ...on(-2, '09:00', '10:00'),
      ...recorded,
      validation: 'Validating',
    },
    { row: 'session-waits-for-signature', learner: 'zoe', ...on(-2, '14:00', '15:00'), ...submitted },
    {
      row: 'session-canceled',
      learner: 'leo',
      ...on(-3, '10:00', '11:00'),
      status: 'Canceled',
      values: { kvt_cancellationreason: 'StudentAbsence' },
    },
    {
      row: 'session-supervision',
      learner: 'mia',
      service: 'supervision',
      provider: 'supervisor',
      ...on(-1, '15:00', '16:00'),
      status: 'ReadytoSubmit',
      validation: 'Passed',
      hasNote: true,
    },
  ];
  for (let week = 1; week <= HISTORY_WEEKS; week += 1) {
    // Older weeks did worse, so the course rises towards today: week 1 gives 0.9 - 0.05 = 0.85 and
    // week 12 gives 0.9 - 0.6 = 0.3. For five trials that means 4 and 2 correct ones.
    const success = 0.9 - (week / HISTORY_WEEKS) * 0.6;
    plans.push({
      row: `session-week-${week}`,
      learner: 'mia',
      ...on(-7 * week, '13:00', '14:00'),
      ...submitted,
      success,
    });
  }
  // A learner without an entry gets an empty list, so a recorded session would then hold its note
  // alone.
  for (const plan of plans) addSession(seed, plan, targets[plan.learner] ?? []);
}

/** What a later day brings in a practice that goes on: its sessions lie between those that were planned before. */
export function addLaterDay(seed: SeedBuilder): void {
  const planned = { learner: 'mia', status: 'Scheduled', validation: 'Passed' };
  for (const hour of [11, 15]) {
    const start = seed.at(0, `${hour}:00`);
    const end = seed.at(0, `${hour + 1}:00`);
    // The start is part of the row name so that sessions of different days get different names.
    addSession(seed, { row: `session-${start}`, start, end, ...planned }, []);
  }
}

/** A session that runs now. A device takes it over as its own. */
export function addRunningSession(seed: SeedBuilder): void {
  const start = seed.fromNow(-30);
  // The actual start goes in through values, because addSession sets it by itself just for
  // submitted sessions.
  const plan: SessionPlan = {
    row: 'session-in-progress',
    learner: 'leo',
    start,
    end: seed.fromNow(30),
    status: 'InProgress',
    validation: 'Pending',
    values: { kvt_actualperiodstart: start },
  };
  addSession(seed, plan, []);
}

/** Sessions that no list may show. */
export function addHiddenSessions(seed: SeedBuilder): void {
  const period = { start: seed.at(0, '17:00'), end: seed.at(0, '18:00') };
  // The third entry differs from ordinary sessions by its validation alone, since its status is
  // "Scheduled" like theirs. A list that looks at the status only would show it.
  const hidden: [string, string, string?][] = [
    ['draft', 'Draft'],
    ['pending-delete', 'PendingDelete'],
    ['generating', 'Scheduled', 'Generating'],
  ];
  for (const [name, status, validation] of hidden) {
    addSession(seed, { row: `session-${name}`, learner: 'leo', ...period, status, validation }, []);
  }
}

/**
 * Writes a session as two rows: the encounter holds place and service, and the assignment, which
 * bears the plan's own row name, holds provider, status and validation. Observations refer to the
 * assignment. Learner and service also select the rows for activity and authorisation, such as
 * "mia-activity-direct", so that pair has to be set up for the learner.
 */
export function addSession(seed: SeedBuilder, plan: SessionPlan, targets: readonly Target[]): void {
  const { row, learner, service = 'direct', provider = 'clinician', start, end, status, validation } = plan;
  // Milliseconds to minutes: 08:00 to 09:00 is 3,600,000 / 60,000 = 60.
  const minutes = (Date.parse(end) - Date.parse(start)) / 60_000;
  seed.add('msemr_encounter', `${row}-encounter`, {
    msemr_periodstart: start,
    kvtemr_periodend: end,
    kvtemr_duration: minutes,
    kvt_location_id: `@${learner}-home`,
    kvt_form_service_id: `@service-${service}`,
    kvt_scheduletype: 'SingleEncounter',
  });
  const isSubmitted = status === 'Submitted';
  // Actual times and the time of submission are filled for submitted sessions and left undefined
  // otherwise. plan.values comes last, so it can override them, as the running session does with
  // its actual start.
  seed.add('kvt_encounterassignment', row, {
    kvt_encounter_id: `@${row}-encounter`,
    kvt_servicetype: 'Assignment',
    kvt_periodstart: start,
    kvt_periodend: end,
    kvt_duration: minutes,
    kvt_encounterpractitioner_id: `@${provider}`,
    kvt_careplanactivity_id: `@${learner}-activity-${service}`,
    kvt_authorizationservice_id: `@${learner}-authorized-${service}`,
    kvt_bcbasupervisionviatelehealth: false,
    statuscode: status,
    kvt_validationstatus: validation,
    kvt_actualperiodstart: isSubmitted ? start : undefined,
    kvt_actualperiodend: isSubmitted ? end : undefined,
    kvt_submittedon: isSubmitted ? end : undefined,
    ...plan.values,
  });
  // A submitted session starts with note version 1, kept on the organisation under the
  // assignment's id rather than in a row.
  if (isSubmitted) seed.organisation.noteVersions.set(seed.id(row), 1);
  // The ?? keeps a success of 0, which || would replace by 0.8.
  const session = { row, learner, provider, start, success: plan.success ?? 0.8 };
  if (plan.isRecorded || plan.hasNote) addNote(seed, session);
  if (plan.isRecorded) for (const target of targets) addObservation(seed, session, target);
}
