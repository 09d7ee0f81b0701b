/*
 * Creates and edits sessions through the two services on the clinical test database and checks the
 * rows, the queue of writes for the server and the errors that reach the caller. Tests build their
 * input with newSession and edit, which put a session on 2 March 2026 from 10:00 to 11:30 UTC; the
 * seeded 'session-ready' lies on another day, so a plain edit also moves it. The database is reset
 * before each test. What the server says of a location is the one mocked module.
 */
import { addDays, addMinutes, format, startOfDay } from 'date-fns';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { setUpClinicalDb } from '../../../../tests/support/database/clinicalDb';
import { databaseService } from '../../../database/databaseService';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { combineGuids } from '../../../ground/ids/ids';
import { getRecordById } from '../../../queries/records';
import { getAssignmentById, getSessionForEdit } from '../../../queries/sessions/sessions';
import { isReferencedRowHeld } from '../../sync/push/rows/dropUnheldLookups';
import { createEncounterService, type NewSession } from './createEncounterService';
import { editEncounterService, type SessionEdit } from './editEncounterService';
import { clearTimeEditOutcomes, hasTimeEditNotice, reconcileTimeEdit } from './TimeEditOutcomes';

// Null stands for no answer from the server, which lets a location pass; tests that need a refusal
// switch it to false.
vi.mock('../../sync/push/rows/dropUnheldLookups', () => ({ isReferencedRowHeld: vi.fn(async () => null) }));

const clinical = setUpClinicalDb();
beforeEach(async () => {
  vi.restoreAllMocks();
  await clinical.reset();
});

const newSession = (changes: Partial<NewSession> = {}): NewSession => ({
  startTimeLocal: new Date('2026-03-02T10:00:00Z'),
  endTimeLocal: new Date('2026-03-02T11:30:00Z'),
  isBCBASupervisionViaTelecare: false,
  episodeOfCareId: '',
  carePlanActivityId: clinical.id('mia-activity-direct'),
  locationId: clinical.id('mia-home'),
  practitionerId: clinical.id('clinician'),
  ...changes,
});

describe('scheduling a session', () => {
  it('writes its two rows, linked to the learner through the authorized service', async () => {
    const id = await createEncounterService.create(newSession());
    const session = await getRecordById('kvt_encounterassignment', id);
    // The 0 is the stored form of false; with the telecare feature off the field would be null
    // instead. The statecode isn't among the fields that insertSession gives, so it is added
    // further down.
    expect(session).toMatchObject({
      kvt_periodstart: '2026-03-02 10:00:00',
      kvt_periodend: '2026-03-02 11:30:00',
      kvt_duration: 90,
      kvt_authorizationservice_id: clinical.id('mia-authorized-direct'),
      kvt_bcbasupervisionviatelehealth: 0,
      kvt_validationstatus: 'Pending',
      statuscode: 'Scheduled',
      statecode: 'Active',
    });
    expect(await getRecordById('msemr_encounter', String(session?.kvt_encounter_id))).toMatchObject({
      kvtemr_duration: 90,
      kvt_form_service_id: clinical.id('service-direct'),
      kvt_scheduletype: 'SingleEncounter',
    });
    // The name is reached through the care plan activity, the one link from the session to its
    // learner.
    expect(await getSessionForEdit(id)).toMatchObject({ patientName: 'Mia Stone' });
    expect(await clinical.queued()).toEqual(['insert msemr_encounter', 'insert kvt_encounterassignment']);
  });

  // The lengths are 0 and 10 minutes, so the first fails on its order and the second on the
  // minimum. The unknown activity passes both checks and is found out in insertSession, still
  // ahead of the transaction.
  it.each([
    [{ endTimeLocal: new Date('2026-03-02T10:00:00Z') }, 'End Time must be after Start Time.'],
    [{ endTimeLocal: new Date('2026-03-02T10:10:00Z') }, 'Session must be at least 15 minutes.'],
    [{ carePlanActivityId: 'gone' }, 'no care plan activity "gone"'],
  ])('tells the caller why nothing was written: %j', async (changes, message) => {
    await expect(createEncounterService.create(newSession(changes))).rejects.toThrow(message);
    expect(await clinical.queued()).toEqual([]);
  });

  it('refuses a place only when the server says that it does not exist', async () => {
    const elsewhere = newSession({ locationId: 'elsewhere' });
    vi.mocked(isReferencedRowHeld).mockResolvedValue(false);
    await expect(createEncounterService.create(elsewhere)).rejects.toMatchObject({
      name: 'UnknownLocationError',
      locationId: 'elsewhere',
    });
    vi.mocked(isReferencedRowHeld).mockResolvedValue(null);
    expect(await createEncounterService.create(elsewhere)).toMatch(/^[0-9a-f-]{36}$/);
  });
});

describe('moving a session', () => {
  // Gives no shown, so each detail counts as changed and the check for times moved meanwhile has
  // nothing to compare with.
  const edit = (changes: Partial<SessionEdit> = {}): SessionEdit => ({
    ...newSession(),
    sessionId: clinical.id('session-ready'),
    encounterId: clinical.id('session-ready-encounter'),
    ...changes,
  });

  it('changes both rows and keeps a service that this device does not know', async () => {
    // A name in place of an activity's id finds no planned service, so the activity and service
    // fields are left out of the update and the stored ones stay.
    await editEncounterService.edit(edit({ carePlanActivityId: 'Direct Treatment' }));
    const id = clinical.id('session-ready');
    expect(await getRecordById('kvt_encounterassignment', id)).toMatchObject({
      kvt_duration: 90,
      kvt_validationstatus: 'Pending',
      kvt_careplanactivity_id: clinical.id('mia-activity-direct'),
    });
    expect((await clinical.queued()).slice(0, 2)).toEqual([
      'update msemr_encounter',
      'update kvt_encounterassignment',
    ]);
  });

  describe('that was changed elsewhere while the form was open', () => {
    const [at10, at11, at18] = ['T10:00', 'T11:00', 'T18:00'].map(
      (time) => new Date(`2026-03-02${time}:00Z`),
    );
    const details = () => ({
      startTimeLocal: at10 as Date,
      endTimeLocal: at11 as Date,
      isBCBASupervisionViaTelecare: false,
      locationId: clinical.id('mia-home'),
      carePlanActivityId: clinical.id('mia-activity-direct'),
    });
    const row = () => getRecordById('kvt_encounterassignment', edit().sessionId);
    // The first edit brings the session to what details holds, 10:00 to 11:00. The second plays
    // the other device and moves it to 18:00 to 18:45, so a form filled from details is now out of
    // date.
    beforeEach(async () => {
      await editEncounterService.edit(edit(details()));
      await editEncounterService.edit(
        edit({ startTimeLocal: at18, endTimeLocal: addMinutes(at18 as Date, 45) }),
      );
    });

    it('writes only what the user changed', async () => {
      // Shown and edited times are equal, so the edit carries no times at all: the move to 18:00
      // stays, and the check for moved sessions isn't run.
      await editEncounterService.edit(
        edit({ ...details(), shown: details(), locationId: clinical.id('clinic') }),
      );
      expect(await row()).toMatchObject({ kvt_periodstart: '2026-03-02 18:00:00', kvt_duration: 45 });
      expect(await getRecordById('msemr_encounter', edit().encounterId)).toMatchObject({
        kvt_location_id: clinical.id('clinic'),
        msemr_periodstart: '2026-03-02 18:00:00',
      });
    });

    it('keeps the verdict on a session that is saved as it was', async () => {
      await clinical.rows(
        "UPDATE kvt_encounterassignment SET kvt_validationstatus = 'Passed' WHERE id = ?",
        edit().sessionId,
      );
      await clinical.clearQueue();
      // With nothing changed and the validation passed, writeFields returns before its updates.
      // Any other verdict would go back to Pending and queue a write.
      await editEncounterService.edit(edit({ ...details(), shown: details() }));
      expect(await clinical.queued()).toEqual([]);
      expect(await row()).toMatchObject({ kvt_validationstatus: 'Passed' });
    });

    it.each<[string, () => Partial<SessionEdit>]>([
      ['given to another learner', () => ({ carePlanActivityId: clinical.id('leo-activity-direct') })],
      [
        'put off',
        () => ({
          startTimeLocal: addDays(new Date(), 7),
          endTimeLocal: addDays(addMinutes(new Date(), 60), 7),
        }),
      ],
    ])('is not %s once it has data', async (_name, change) => {
      // The form is filled from the stored row here. With the old times of details the put-off
      // case would fail on the moved times first and never reach the check for data.
      const stored = await getSessionForEdit(edit().sessionId);
      const shown = {
        ...details(),
        startTimeLocal: new Date(stored?.startDate ?? ''),
        endTimeLocal: new Date(stored?.endDate ?? ''),
      };
      await expect(editEncounterService.edit(edit({ ...shown, shown, ...change() }))).rejects.toThrow(
        'Data were recorded in this session in the meantime',
      );
      expect(await getSessionForEdit(edit().sessionId)).toEqual(stored);
    });

    it('leaves the new times to whoever made them, and tells the user', async () => {
      const longer = edit({ ...details(), shown: details(), endTimeLocal: addMinutes(at11 as Date, 15) });
      // The message gives the end that is stored, not the 11:15 that the user chose. 18:45 UTC is
      // formatted in local time, as a fixed text would fit one time zone and fail in another.
      const newEnd = format(addMinutes(at18 as Date, 45), 'h:mm');
      await expect(editEncounterService.edit(longer)).rejects.toThrow(
        new RegExp(`moved in the meantime, to .* ${newEnd}`),
      );
      expect(await row()).toMatchObject({ kvt_periodstart: '2026-03-02 18:00:00', kvt_duration: 45 });
    });
  });

  describe('that has begun to another day', () => {
    const id = () => edit().sessionId;
    // Besides the status it sets an actual start and a position, which planning anew has to take
    // away again.
    const start = () =>
      databaseService.updateRecordFields('kvt_encounterassignment', id(), {
        statuscode: 'InProgress',
        kvt_actualperiodstart: '2026-12-01 10:05:00',
        kvt_startlatitude: 41,
      });

    it('plans it anew for that day', async () => {
      // The seeded observations would make the session count as recorded, and the edit would be
      // refused as in the test for data below.
      await clinical.rows('DELETE FROM msemr_observation WHERE kvt_encounterservice_id = ?', id());
      await start();
      await databaseService.setInProgressSessionId(id());
      await editEncounterService.edit(edit());
      expect(await getAssignmentById(id())).toMatchObject({
        statuscode: 'Scheduled',
        periodStart: '2026-03-02 10:00:00',
        duration: 90,
        actualPeriodStart: null,
        startLatitude: null,
      });
      expect(await databaseService.getLocalVariable('InProgressSessionId')).toBeNull();
    });

    it('can start there also when it was ended already, with nothing done in it', async () => {
      await clinical.rows('DELETE FROM msemr_observation WHERE kvt_encounterservice_id = ?', id());
      await start();
      const ended = { statuscode: 'Incomplete', kvt_actualperiodend: '2026-12-01 10:06:00' };
      await databaseService.updateRecordFields('kvt_encounterassignment', id(), ended);
      await editEncounterService.edit(edit());
      expect((await getAssignmentById(id()))?.statuscode).toBe('Incomplete');
      // An ended session is planned anew for today or later; on an earlier day it keeps its
      // status, as it couldn't be held there. Seven days ahead is in that range whenever the test
      // runs.
      const startTimeLocal = addDays(new Date(), 7);
      await editEncounterService.edit(edit({ startTimeLocal, endTimeLocal: addMinutes(startTimeLocal, 60) }));
      expect(await getAssignmentById(id())).toMatchObject({
        statuscode: 'Scheduled',
        duration: 60,
        actualPeriodStart: null,
        actualPeriodEnd: null,
      });
    });

    it('is refused when it has data', async () => {
      await start();
      await expect(editEncounterService.edit(edit())).rejects.toThrow('End it before you move it');
      expect((await getAssignmentById(id()))?.statuscode).toBe('InProgress');
    });
  });

  it('takes its data along to another day', async () => {
    const dayOf = async (target: string) => {
      // A summary's id is combined from its target and the session, so it is found without a
      // search.
      const summary = combineGuids(clinical.id(target), edit().sessionId);
      return (await getRecordById('msemr_observation', summary))?.msemr_effectivetypedatetime;
    };
    const start = edit().startTimeLocal;
    const session = await getAssignmentById(edit().sessionId);
    const putObservation = (id: string, time: string | null | undefined) =>
      clinical.put('msemr_observation', {
        id,
        kvt_encounterservice_id: edit().sessionId,
        kvt_target_id: clinical.id('mia-count'),
        msemr_effectivetypedatetime: time,
      });
    // An entry at exactly the old start has no time of its own and goes along to the new start;
    // one with its own time, 10:07, keeps it.
    await putObservation('paper', session?.periodStart);
    await putObservation('with-its-own-time', '2026-01-05T10:07:00Z');
    await editEncounterService.edit(edit());
    const times = await clinical.rows(
      "SELECT msemr_effectivetypedatetime AS time FROM msemr_observation WHERE id IN ('paper', 'with-its-own-time') ORDER BY id",
    );
    expect(times).toEqual([{ time: start.toISOString() }, { time: '2026-01-05T10:07:00Z' }]);
    expect(await dayOf('mia-session-rate')).toBe(start.toISOString());
    // The chain's summary is dated by the local start of the day, the rate's by the session's
    // start.
    expect(await dayOf('mia-chain')).toBe(startOfDay(start).toISOString());
    await clinical.clearQueue();
    // From 10:00 to 10:30 the day stays the same, so moveObservations isn't called.
    await editEncounterService.edit(edit({ startTimeLocal: addMinutes(start, 30) }));
    expect(await clinical.queued()).not.toContain('update msemr_observation');
  });

  it('takes the rates over the session for its new length', async () => {
    const summary = combineGuids(clinical.id('mia-session-rate'), edit().sessionId);
    // One component is one counted entry, the denominator below; the numerator is the new length
    // in seconds, 90 * 60 = 5400.
    await clinical.put('msemr_observationcomponent', { id: 'entry', msemr_observation_id: summary });
    await editEncounterService.edit(edit());
    expect(await getRecordById('msemr_observation', summary)).toMatchObject({
      msemr_valuerationumeratorvalue: 90 * 60,
      msemr_valueratiodenominatorvalue: 1,
    });
  });

  it('writes neither row when one is missing or the account has closed', async () => {
    const closed = () => {
      throw new Error('closed');
    };
    await expect(editEncounterService.edit(edit(), closed)).rejects.toThrow('closed');
    // The encounter is updated first and the missing one is noticed there, before the assignment
    // is touched. The unknown session fails earlier still, when it is read.
    await expect(editEncounterService.edit(edit({ encounterId: 'gone' }))).rejects.toThrow('"gone"');
    await expect(editEncounterService.edit(edit({ sessionId: 'gone' }))).rejects.toThrow(
      'EncounterService not found for id "gone"',
    );
    expect(await clinical.queued()).toEqual([]);
  });

  it('may keep a place that this device has not received', async () => {
    await clinical.rows(
      'UPDATE msemr_encounter SET kvt_location_id = ? WHERE id = ?',
      'far',
      edit().encounterId,
    );
    vi.mocked(isReferencedRowHeld).mockResolvedValue(false);
    // The location counts as changed without shown, so the check does run. It lets through the
    // place that the encounter already has, whatever the case of its id, though the server denies
    // it.
    await editEncounterService.edit(edit({ locationId: 'FAR' }));
    await expect(editEncounterService.edit(edit({ locationId: 'farther' }))).rejects.toThrow(
      'Choose the location',
    );
  });

  it('shows later that the server did not keep the new times', async () => {
    vi.spyOn(featureFlagService, 'isEnabled').mockReturnValue(true);
    const id = clinical.id('session-ready');
    const before = await getAssignmentById(id);
    await editEncounterService.edit(edit());
    const local = { start: '2026-03-02T10:00:00Z', end: '2026-03-02T11:30:00Z', duration: 90 };
    const server = { start: before?.periodStart, end: before?.periodEnd, duration: 60 };
    // The edit was made after this copy was read, so it stays open. The second call brings the
    // same copy with a later time and gets the notice.
    await reconcileTimeEdit(id, local, server, Date.now() - 60_000);
    expect(hasTimeEditNotice(id)).toBe(false);
    await reconcileTimeEdit(id, local, server, Date.now());
    expect(hasTimeEditNotice(id.toUpperCase())).toBe(true);
    await clearTimeEditOutcomes();
    expect(hasTimeEditNotice(id)).toBe(false);
  });
});
