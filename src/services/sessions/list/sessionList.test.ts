/*
 * Follows sessions from their database rows to the settled status. Rows are read with the list
 * query, mapped by `toSession`, filtered, and then changed in place by the status pipeline. The
 * tests change the clinical database first and read afterwards, because a session object is a
 * snapshot of its row. Server answers are mocked; the other reads and writes go to the test
 * database, which is reset before each test.
 */
import { endOfDay, startOfDay } from 'date-fns';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { setUpClinicalDb } from '../../../../tests/support/database/clinicalDb';
import { databaseService } from '../../../database/databaseService';
import { resetAllStores } from '../../../ground/platform/StoreResetRegistry';
import { probeAssignmentGone } from '../../../queries/sessions/listedAssignments';
import {
  OF_PRACTITIONER_SQL,
  PERIOD_RANGE_SQL,
  SESSION_LIST_SQL,
} from '../../../queries/sessions/sessionListSql';
import { sqlDayRangeParams, toSqlUtcDateTime } from '../../../shared/time/dates';
import { readServerRecords } from '../../sync/push/rows/readServerRecords';
import { applyStatusPipeline } from '../status/applyStatusPipeline';
import { checkServiceChain } from '../status/serviceChain';
import { readSessionRows, trackSessionWrite } from './readSessionRows';
import type { Session } from './Session';
import { sessionPassesFilters } from './sessionPassesFilters';
import { isListableSession, toSession } from './toSession';

// Replaces only the read from the server and keeps the module's other exports. By default the
// server gives no answer for the one batch.
vi.mock('../../sync/push/rows/readServerRecords', async (importOriginal) => ({
  ...(await importOriginal<object>()),
  readServerRecords: vi.fn(async () => [null]),
}));

const clinical = setUpClinicalDb();
beforeEach(async () => {
  // Also removes a spy that a failed test left behind before its own `mockRestore`.
  vi.restoreAllMocks();
  await clinical.reset();
});

const OF_TODAY = `${OF_PRACTITIONER_SQL}${PERIOD_RANGE_SQL}`;
/**
 * The order follows the fragments of `OF_TODAY`: first the practitioner, then the range. The id
 * goes in as upper case, and the rows must be found in that spelling too.
 */
const todayParams = () => [
  clinical.id('clinician').toUpperCase(),
  ...sqlDayRangeParams(startOfDay(new Date()), endOfDay(new Date())),
];
const readToday = async (): Promise<Session[]> =>
  (await readSessionRows(OF_TODAY, todayParams())).map(toSession).filter(isListableSession);
/**
 * Skips `isListableSession`, so that a test can also inspect a session that the day's list hides.
 * An unknown name throws instead of giving undefined.
 */
const readOne = async (name: string): Promise<Session> => {
  const [row] = await readSessionRows(' AND ea.id = ?', [clinical.id(name)]);
  if (!row) throw new Error(`"${name}" is not listed`);
  return toSession(row);
};
/**
 * Returns the promise of the write, which lets a test hand it on without awaiting it.
 */
const change = (name: string, values: Record<string, string | null>) =>
  databaseService.updateRecordFields('kvt_encounterassignment', clinical.id(name), values);

describe('the list of a day', () => {
  it('shows the sessions with their learner, place and service, the earliest first', async () => {
    const sessions = await readToday();
    expect(sessions.map(({ id }) => id)).toEqual(
      ['submitted', 'ready', 'pending', 'today-1300', 'today-1500'].map((name) =>
        clinical.id(`session-${name}`),
      ),
    );
    // The second entry is "session-ready". The undefined values say that its service chain has no
    // gap and its place is known here.
    expect(sessions[1]).toMatchObject({
      patientName: 'Mia Stone',
      patientId: clinical.id('mia'),
      class: 'directTreatment',
      status: 'ready-to-submit',
      assignmentStatus: 'ReadytoSubmit',
      validationStatus: 'Passed',
      practitionerId: clinical.id('clinician'),
      serviceChainGap: undefined,
      locationUnavailable: undefined,
    });
  });

  it('finds its rows through the index on their start', async () => {
    // A query that lost the index would still return the right rows, so only the plan can show it.
    const steps = await clinical.plan(`${SESSION_LIST_SQL}${OF_TODAY}`, ...todayParams());
    expect(steps.join('\n')).toContain('IX_EncounterService_PeriodStart');
  });

  it('holds a session on the day on which it starts, also when it ends after midnight', async () => {
    // The session runs from an hour before the end of today to an hour after it.
    const lateEvening = new Date(endOfDay(new Date()).getTime() - 60 * 60_000);
    const afterMidnight = new Date(endOfDay(new Date()).getTime() + 60 * 60_000);
    await change('session-ready', {
      kvt_periodstart: toSqlUtcDateTime(lateEvening),
      kvt_periodend: toSqlUtcDateTime(afterMidnight),
    });
    // Its new start moves it from second place to last.
    expect((await readToday()).at(-1)?.id).toBe(clinical.id('session-ready'));
    // One millisecond after the end of today is the first moment of tomorrow.
    const tomorrow = new Date(endOfDay(new Date()).getTime() + 1);
    const nextDay = sqlDayRangeParams(tomorrow, endOfDay(tomorrow));
    const listed = await readSessionRows(OF_TODAY, [clinical.id('clinician'), ...nextDay]);
    expect(listed.map(({ id }) => id)).not.toContain(clinical.id('session-ready'));
  });

  it('waits for writes that are under way', async () => {
    // The write is deliberately not awaited: `readSessionRows` has to wait for it, or the list
    // could still show the earlier "Passed".
    trackSessionWrite(change('session-ready', { kvt_validationstatus: 'Failed' }));
    expect((await readToday())[1]?.status).toBe('declined');
  });

  it('leaves out series templates, and drafts until there are data', async () => {
    await change('session-ready', { statuscode: 'Draft' });
    // As a draft it stays listable through its observations; once they are deleted below, it no
    // longer is.
    expect(isListableSession(await readOne('session-ready'))).toBe(true);
    await clinical.rows(
      'DELETE FROM msemr_observation WHERE kvt_encounterservice_id = ?',
      clinical.id('session-ready'),
    );
    expect(isListableSession(await readOne('session-ready'))).toBe(false);
    // Without a WHERE this reaches every encounter, so the whole day must come out empty.
    await clinical.rows("UPDATE msemr_encounter SET kvt_scheduletype = '606210000'");
    expect(await readToday()).toEqual([]);
  });
});

describe('a listed session', () => {
  it('that was submitted counts as passed; one that is only ready does not', async () => {
    // Blank text counts as no validation status. For a submitted session "Passed" fills the gap; a
    // session that is only ready stays undefined and waits for validation.
    await change('session-submitted', { kvt_validationstatus: ' ' });
    await change('session-ready', { kvt_validationstatus: '' });
    expect(await readOne('session-submitted')).toMatchObject({
      status: 'submitted',
      validationStatus: 'Passed',
    });
    expect(await readOne('session-ready')).toMatchObject({
      status: 'pending-validation',
      validationStatus: undefined,
    });
  });

  // The last word becomes the last name and everything before it the first name; a single word is
  // a first name only.
  it.each([
    ['Anna Maria Stone', 'Anna Maria', 'Stone'],
    ['Anna', 'Anna', undefined],
  ])('takes missing names from "%s"', async (fullName, firstName, lastName) => {
    // Both parts are emptied, which leaves the full name as the only source.
    const learner = { fullname: fullName, firstname: null, lastname: null };
    await databaseService.updateRecordFields('contact', clinical.id('mia'), learner);
    expect(await readOne('session-ready')).toMatchObject({
      patientFirstName: firstName,
      patientLastName: lastName,
    });
  });

  it('passes filters on what it does not have, but never another learner’s', async () => {
    const session = { ...(await readOne('session-ready')), locationName: undefined };
    const filters = {
      date: new Date(),
      viewMode: 'day',
      statusFilter: [],
      locationFilter: ['Elsewhere'],
      serviceFilter: [],
      studentFilter: [],
    } as const;
    // The session has no place name, so the filter for "Elsewhere" can't exclude it. The learner
    // filter does exclude, because Mia's id is known and isn't Leo's.
    expect(sessionPassesFilters(session, filters)).toBe(true);
    expect(sessionPassesFilters(session, { ...filters, studentFilter: [clinical.id('leo')] })).toBe(false);
    // Only the validation status changes here; `status` is still "ready-to-submit". The "declined"
    // filter must match on the failed validation alone.
    const refused = { ...session, validationStatus: 'Failed' };
    expect(sessionPassesFilters(refused, { ...filters, statusFilter: ['declined'] })).toBe(true);
  });

  it('that is gone can be told from one that never was here', async () => {
    const id = clinical.id('session-ready');
    // Listing the rows is what lets the probe recognise the id later, when its row has been
    // deleted.
    await readToday();
    // Null means not gone: the row is still here and active.
    expect(await probeAssignmentGone(id)).toBeNull();
    await change('session-ready', { statecode: 'Inactive' });
    expect(await probeAssignmentGone(id)).toBe('inactive');
    await clinical.rows('DELETE FROM kvt_encounterassignment WHERE id = ?', id);
    expect(await probeAssignmentGone(id.toUpperCase())).toBe('removed');
    // The reset clears what was remembered, so the same deleted id now looks like one that never
    // was here.
    resetAllStores();
    expect(await probeAssignmentGone(id)).toBeNull();
  });
});

describe('the settled statuses', () => {
  it('follow the data, and only one session runs here', async () => {
    // Two rows say that they are in progress, but only the 13:00 session is recorded below as the
    // one running on this device.
    await change('session-today-1300', { statuscode: 'InProgress' });
    await change('session-ready', { statuscode: 'InProgress', kvt_validationstatus: null });
    await change('session-today-1500', { statuscode: 'Inactive' });
    await databaseService.setInProgressSessionId(clinical.id('session-today-1300'));
    const sessions = await readToday();
    await applyStatusPipeline(sessions, null);
    expect(sessions.map(({ status, assignmentStatus }) => `${assignmentStatus}: ${status}`)).toEqual([
      'Submitted: submitted',
      // It runs on no device: its data make it ready.
      'Incomplete: pending-validation',
      'ReadytoSubmit: pending-validation',
      'InProgress: in-progress',
      'Inactive: inactive',
    ]);
  });

  it('are the same for a list without notes, which reads only those that decide a status', async () => {
    // Two separate reads, because the pipeline changes the sessions it is given; a shared list
    // would be compared with itself.
    const [full, plain] = [await readToday(), await readToday()];
    await applyStatusPipeline(full, null);
    // Spying starts after the full run, so that only the queries of the reduced run are recorded.
    const reading = vi.spyOn(databaseService, 'executeSql');
    await applyStatusPipeline(plain, null, { statusesOnly: true });
    // The spy recorded promises, so the rows have to be awaited before they can be searched.
    const answers = await Promise.all(reading.mock.results.map(({ value }) => value));
    reading.mockRestore();
    const statuses = (sessions: Session[]) =>
      sessions.map(({ id, status, incompleteReason }) => ({ id, status, incompleteReason }));
    expect(statuses(plain)).toEqual(statuses(full));
    // Picks a submitted session that has a note in the full list. Its id must be absent from the
    // rows of the reduced run, since its status doesn't depend on the note. The check that it is
    // defined keeps the last expectation from passing on undefined.
    const submitted = full.find(({ status, narrativeText }) => status === 'submitted' && narrativeText);
    expect(submitted).toBeDefined();
    expect(answers.flat().map((row) => row.sessionId)).not.toContain(submitted?.id);
  });

  it('stay as the row says where the service is not known', async () => {
    // Both deletions are needed to cut the session off from its service: the benefit and the form
    // service on the encounter.
    await clinical.rows('DELETE FROM kvt_insuranceplanbenefit');
    await clinical.rows('UPDATE msemr_encounter SET kvt_form_service_id = NULL');
    const session = await readOne('session-incomplete');
    // The observations go only after the row was read. The pipeline must still keep "incomplete"
    // and give no reason, because without the service the required data are unknown.
    await clinical.rows('DELETE FROM msemr_observation');
    await applyStatusPipeline([session], null);
    expect(session).toMatchObject({ serviceChainGap: 'benefit', status: 'incomplete' });
    expect(session.incompleteReason).toBeUndefined();
  });

  it('tell a benefit that the organisation has ended from one that was not received', async () => {
    const ids = [clinical.id('session-ready'), clinical.id('session-supervision')];
    // The verdicts come in the order of `ids`: ready first, supervision second.
    const verdicts = async () => [...(await checkServiceChain(ids)).values()];
    // Null stands for no answer, which proves nothing about either benefit.
    vi.mocked(readServerRecords).mockResolvedValue([null]);
    expect(await verdicts()).toEqual(['unchecked', 'unchecked']);
    const [row] = await clinical.rows<{ id: string }>(
      `SELECT aus.kvt_servicecode_id AS id FROM kvt_encounterassignment ea
       JOIN kvtemr_authorizationservice aus ON aus.id = ea.kvt_authorizationservice_id WHERE ea.id = ?`,
      clinical.id('session-ready'),
    );
    // The answer holds only the service code of "session-ready", under its upper-cased id. That
    // one is live; the other is missing from an answer that did arrive, and so counts as ended.
    const answer = { $type: 'x', [row?.id.toUpperCase() ?? '']: { statecode: '0' } };
    vi.mocked(readServerRecords).mockResolvedValue([answer as never]);
    expect(await verdicts()).toEqual(['live', 'notLive']);
  });
});
