/*
 * Runs ABC observations through their whole life against a clinical test database: saving,
 * merging, listing, review and deletion. Most cases build an input with `event`, save it directly
 * or together with its objective, and then read it back through the lists that the screens and
 * reports use. Changes made elsewhere are imitated by writing to the tables directly, past the
 * services. The queue of outgoing changes is checked as well, since a refused save must leave
 * nothing in it. The database is shared by all cases and reset before each one, so no case may
 * rely on rows of another.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { setUpClinicalDb } from '../../../tests/support/database/clinicalDb';
import { BEHAVIOR_FOM_COUNT_ID } from '../../config/clinicalIds';
import { ABC_CONSEQUENCE_URL } from '../../config/codeSystems';
import { featureFlagService } from '../../ground/flags/featureFlagService';
import { generateId } from '../../ground/ids/ids';
import { loadCarePlanTree } from '../../queries/carePlan/carePlanTree';
import { listBehaviorObjectives } from '../../queries/carePlan/objectives';
import { changeTargetPhase } from '../../queries/targets/targetPhases';
import { listAbcBehaviorChoices, listCategorizedBehaviors } from './abcBehaviorChoices';
import { saveAbcObservationWithObjective } from './abcObjectives';
import {
  getAbcObservation,
  listAbcObservationHistory,
  listAbcReportRows,
  listSessionAbcObservationsForGoal,
  listUnfinishedAbcObservations,
} from './abcObservations';
import { fetchAbcReviewItems, isAbcReviewPending, listAbcReviewQueue } from './abcReviewItems';
import { loadAbcTemplate } from './abcTemplate';
import { resolveCapturedObjective } from './resolveCapturedObjective';
import {
  type AbcContent,
  type AbcObservationInput,
  deleteAbcObservation,
  saveAbcObservation,
} from './saveAbcObservation';

const clinical = setUpClinicalDb();
beforeEach(async () => {
  // Restoring comes first, as it would otherwise take away the spy set in the next line. With that
  // spy, every feature flag reads as on.
  vi.restoreAllMocks();
  vi.spyOn(featureFlagService, 'isEnabled').mockReturnValue(true);
  await clinical.reset();
});

/**
 * A key of the test data, not an id: `clinical.id` turns it into the id of the row.
 */
const GOAL = 'mia-throwing-abc';
/**
 * A finished observation in a session, with the first option of the first two sections of the
 * template. `changes` is spread last, so it replaces whole fields: a given `selections` is not
 * joined with the default ones.
 */
const event = async (changes: Partial<AbcObservationInput> = {}): Promise<AbcObservationInput> => {
  const options = (await loadAbcTemplate()).map(({ options: [first] }) => ({
    optionId: first?.id ?? '',
    detail: null,
  }));
  return {
    observationId: 'event',
    goalId: clinical.id(GOAL),
    encounterServiceId: clinical.id('session-ready'),
    patientId: clinical.id('mia'),
    performerId: clinical.id('clinician'),
    effectiveAtIso: '2130-06-01T10:00:00.500Z',
    comment: null,
    selections: options.slice(0, 2),
    finished: true,
    generateIdFn: generateId,
    ...changes,
  };
};

describe('the template', () => {
  // Four rules are checked on one section: code systems that share an address are merged, the name
  // serves where a title is missing, options follow a fixed order, and a retired option stays in
  // the template with its mark.
  it('orders its sections, and options by what can be chosen', async () => {
    const addOption = async (
      id: string,
      text: string,
      sequence: number | null,
      code: string | null = null,
    ) => {
      await clinical.put('msemr_codeableconcept', { id, msemr_text: text, kvt_sequence: sequence });
      await clinical.put('kvtemr_codesystemconcept', {
        id: `concept-${id}`,
        kvtemr_codesystem_id: 'more',
        kvt_codeableconcept_id: id,
        kvtemr_code: code,
      });
    };
    // Two code systems with one address are one section.
    await clinical.rows('DELETE FROM kvtemr_codesystem WHERE kvtemr_url = ?', ABC_CONSEQUENCE_URL);
    await clinical.put('kvtemr_codesystem', {
      id: 'empty',
      kvtemr_url: ABC_CONSEQUENCE_URL,
      kvtemr_title: 'Empty',
    });
    await clinical.put('kvtemr_codesystem', {
      id: 'more',
      kvtemr_url: ABC_CONSEQUENCE_URL,
      kvtemr_name: 'After',
    });
    await addOption('gone', 'Time out', 1010101);
    await addOption('other', ' OTHER ', 1);
    await addOption('b', 'b', null);
    await addOption('coded', 'z', null, 'X');
    await addOption('first', 'y', 2);
    const template = await loadAbcTemplate();
    expect(template.map(({ kind }) => kind)).toEqual(['antecedent', 'consequence', 'context']);
    expect(template[1]).toMatchObject({ id: 'more', title: 'After' });
    // A sequence number goes before none, so `first` leads. Of the two without a number, the one
    // with a code precedes `b`. `other` comes after them in spite of its number 1, which shows
    // that its text is recognised regardless of case and surrounding spaces. The retired option is
    // last.
    expect(template[1]?.options.map(({ id }) => id)).toEqual(['first', 'coded', 'b', 'other', 'gone']);
    expect(template[1]?.options.at(-1)?.retired).toBe(true);
  });
});

describe('an observation', () => {
  it('is neither added to a session nor changed in it once another device has submitted that', async () => {
    await saveAbcObservation(await event());
    // The status is written straight into the table, as if it had come from another device. The
    // queue is then emptied, so that whatever the final check finds could only stem from the
    // refused saves.
    await clinical.rows("UPDATE kvt_encounterassignment SET statuscode = 'Submitted'");
    await clinical.clearQueue();
    // The first id is stored already and stands for a change; the second one is unknown and stands
    // for an addition.
    for (const observationId of ['event', 'late']) {
      const saving = saveAbcObservation(await event({ observationId, comment: 'Bit his hand' }));
      await expect(saving).rejects.toThrow('This session has been submitted');
    }
    expect(await clinical.queued()).toEqual([]);
  });

  it('replaces what it said when it is saved again', async () => {
    // 300 letters between two spaces: the spaces are trimmed and the rest is cut, which leaves the
    // 256 characters expected below.
    await saveAbcObservation(await event({ finished: false, comment: ` ${'a'.repeat(300)} ` }));
    expect(await listUnfinishedAbcObservations(clinical.id('session-ready'))).toMatchObject([
      { observationId: 'event', behaviorName: 'Throwing things', finished: false },
    ]);
    expect((await getAbcObservation('event'))?.comment).toHaveLength(256);

    const again = await event();
    const [, second] = again.selections;
    const selections = second ? [{ ...second, detail: ' with a toy ' }] : [];
    // Another objective is passed on purpose. An observation that exists stays on the one it was
    // first saved with, so the id of `GOAL` is expected back. The antecedent is absent from the
    // new selections and has to disappear.
    await saveAbcObservation({ ...again, goalId: 'another', selections });
    expect(await getAbcObservation('event')).toMatchObject({
      goalId: clinical.id(GOAL),
      comment: null,
      selections: [{ ...second, detail: 'with a toy' }],
      finished: true,
    });
    // Two saves leave one insert of the observation and one of its remaining component. What was
    // not sent yet is changed within its insert, and the dropped component leaves no trace, not
    // even a delete.
    expect(await clinical.queued()).toEqual([
      'insert msemr_observation',
      'insert msemr_observationcomponent',
    ]);
    expect(await listUnfinishedAbcObservations(clinical.id('session-ready'))).toEqual([]);

    await deleteAbcObservation('event');
    // The server has not heard of the observation, so deleting it takes the inserts out of the
    // queue instead of adding a delete.
    expect(await clinical.queued()).toEqual([]);
    expect(await getAbcObservation('event')).toBeNull();
  });

  it('keeps a long comment that was written elsewhere', async () => {
    const comment = 'a'.repeat(300);
    await saveAbcObservation(await event());
    await clinical.rows("UPDATE msemr_observation SET msemr_comment = ? WHERE id = 'event'", comment);
    // The limit of 256 characters holds for what is typed, not for what is stored. A form that
    // hands the 300 characters back unchanged must not shorten them.
    await saveAbcObservation({ ...(await event()), comment, selections: [] });
    expect(await getAbcObservation('event')).toMatchObject({ comment, selections: [] });
    await deleteAbcObservation('event');
  });

  describe('that was open while somebody else saved it', () => {
    const SECTIONS = ['antecedent', 'consequence', 'context'];
    /** Options of the template by section, as a form saves them. */
    const choices = async (...places: (number | null)[]) => {
      // A place given as null, or a number beyond the options of its section, yields no selection.
      // `choices(1, null, 0)` thus picks the second antecedent and the first context, and `place`
      // remains the position in the template.
      const template = await loadAbcTemplate();
      return places.flatMap((option, place) => {
        const optionId = option !== null && template[place]?.options[option]?.id;
        return optionId ? [{ optionId, detail: null, section: { id: SECTIONS[place] ?? '', place } }] : [];
      });
    };
    // Saves as a form would that was opened on `shown`. Passing the same `shown` to two calls
    // makes two forms that do not know of each other's changes; null stands for a form with
    // nothing stored before it.
    const saveFrom = async (
      shown: AbcContent | null,
      edit: { comment?: string; options: (number | null)[]; finished?: boolean },
    ) => {
      // Looks a row up by position, which fits the section because the cases here fill the
      // sections from the first one on without a gap. A section that had no row gives undefined,
      // and its selection then goes without an id.
      const rowOf = (place: number) => shown?.selections[place]?.id;
      const selections = (await choices(...edit.options)).map((choice) => ({
        ...choice,
        ...(rowOf(choice.section.place) && { id: rowOf(choice.section.place) }),
      }));
      const { comment = null, finished = true } = edit;
      await saveAbcObservation(await event({ comment, selections, finished, shown }));
    };
    const stored = async () => {
      const now = await getAbcObservation('event');
      if (!now) throw new Error('not stored');
      return now;
    };

    // Both forms start from options 0 and 0. The first changes the antecedent to 1 and adds a
    // context, the second changes the consequence to 1, so 1, 1, 0 is stored. The second form
    // still has the old comment and is unfinished, yet neither undoes what the first one saved.
    it('takes over what was changed on each form, and stays finished', async () => {
      await saveFrom(null, { comment: 'Calm', options: [0, 0], finished: false });
      const shown = await stored();
      await saveFrom(shown, { comment: 'Parents were told', options: [1, 0, 0] });
      await saveFrom(shown, { comment: 'Calm', options: [0, 1], finished: false });
      const expected = (await choices(1, 1, 0)).map(({ optionId }) => optionId);
      const now = await stored();
      expect(now).toMatchObject({ comment: 'Parents were told', finished: true });
      expect(now.selections.map(({ optionId }) => optionId)).toEqual(expected);
    });

    // Where both forms differ from what they were shown, the later save wins: the antecedent goes
    // from 0 to 1 to 2. The context was added by both, as 0 and then 1, and must not end up as two
    // rows.
    it('has one option in each section, also when both forms chose another one', async () => {
      await saveFrom(null, { options: [0, 0] });
      const shown = await stored();
      await saveFrom(shown, { options: [1, 0, 0] });
      await saveFrom(shown, { options: [2, 0, 1] });
      const expected = (await choices(2, 0, 1)).map(({ optionId }) => optionId);
      expect((await stored()).selections.map(({ optionId }) => optionId)).toEqual(expected);
    });

    // Free text cannot be settled by taking one side, so the comment saved first is kept and the
    // later one follows on a new line.
    it('keeps both comments when both forms have changed it', async () => {
      await saveFrom(null, { comment: 'Calm', options: [0, 0] });
      const shown = await stored();
      await saveFrom(shown, { comment: 'Parents were told', options: [0, 0] });
      await saveFrom(shown, { comment: 'Calm later', options: [1, 0] });
      expect((await stored()).comment).toBe('Parents were told\nCalm later');
    });
  });

  it('needs someone who saw it', async () => {
    // A performer of blanks counts as none. The empty queue shows that the refusal comes before
    // anything is written.
    await expect(saveAbcObservation(await event({ performerId: ' ' }))).rejects.toThrow(
      'without a performer',
    );
    expect(await clinical.queued()).toEqual([]);
  });

  it('stands in the lists of its session and objective', async () => {
    await saveAbcObservation(await event());
    const later = { observationId: 'later', effectiveAtIso: '2130-06-01T10:00:00.900Z', finished: false };
    // Without a session the observation counts as a manual entry and is missing from the list of
    // the session. Having no selections, it has no rows in the report either, but the history
    // shows it.
    await saveAbcObservation(await event({ ...later, selections: [], encounterServiceId: null }));
    const [antecedent, consequence] = await loadAbcTemplate();
    const labels = [antecedent?.options[0]?.label, consequence?.options[0]?.label];

    const inSession = await listSessionAbcObservationsForGoal(
      clinical.id('session-ready'),
      clinical.id(GOAL),
    );
    expect(inSession.map(({ capturedLabels }) => capturedLabels)).toEqual([labels]);
    // The report has a row for each selection, so one observation with two options fills two rows.
    expect(await listAbcReportRows(clinical.id(GOAL))).toMatchObject([
      { observationId: 'event', sectionId: antecedent?.id, optionLabel: labels[0], isManualEntry: false },
      { observationId: 'event', sectionId: consequence?.id, optionLabel: labels[1] },
    ]);
    expect(await listAbcObservationHistory(clinical.id(GOAL))).toMatchObject([
      { observationId: 'later', selections: [], finished: false, isManualEntry: true },
      {
        observationId: 'event',
        selections: [{ kind: 'antecedent' }, { kind: 'consequence', label: labels[1] }],
      },
    ]);
  });

  it('stands where its time puts it, whether the server has it already or not', async () => {
    // The two times are written in different forms. Compared as text, the one with a space would
    // come before the one with a `T`, although 11:00 is later than 10:00; the expected order holds
    // only if they are compared as times.
    await saveAbcObservation(await event({ observationId: 'sent', effectiveAtIso: '2130-06-01 11:00:00' }));
    await saveAbcObservation(await event({ observationId: 'new', effectiveAtIso: '2130-06-01T10:00:00Z' }));
    const inSession = await listSessionAbcObservationsForGoal(
      clinical.id('session-ready'),
      clinical.id(GOAL),
    );
    expect(inSession.map(({ observationId }) => observationId)).toEqual(['new', 'sent']);
  });

  // One observation is unfinished and one is finished, so that each list would have something to
  // show if the state were ignored.
  it('that the organisation has deactivated counts nowhere, and holds up no session', async () => {
    await saveAbcObservation(await event({ finished: false }));
    await saveAbcObservation(await event({ observationId: 'finished' }));
    await clinical.rows("UPDATE msemr_observation SET statecode = 'Inactive'");
    expect(await listUnfinishedAbcObservations(clinical.id('session-ready'))).toEqual([]);
    expect(await listAbcReportRows(clinical.id(GOAL))).toEqual([]);
    expect(await listAbcObservationHistory(clinical.id(GOAL))).toEqual([]);
  });

  it('that was entered for a day stays on it further west', async () => {
    // Four o'clock UTC is midnight in New York in June, but nine in the evening of 31 May in Los
    // Angeles. A plain conversion to local time would move the entry to the day before. The stub
    // is removed at the end, since restoring mocks does not reset the environment.
    vi.stubEnv('TZ', 'America/Los_Angeles');
    const midnightInNewYork = '2130-06-01 04:00:00';
    const entry = { encounterServiceId: null, effectiveAtIso: midnightInNewYork };
    await saveAbcObservationWithObjective(await event(entry), {
      newBehavior: 'spits',
      patientId: clinical.id('mia'),
      name: 'Spits',
      description: '',
      episodeOfCareId: null,
    });
    const [item] = await fetchAbcReviewItems(clinical.id('mia'));
    const [listed] = await listAbcObservationHistory(item?.abcGoalId ?? '');
    expect([item?.lastObservedAtIso, listed?.effectiveAtIso]).toEqual(['2130-06-01', '2130-06-01']);
    vi.unstubAllEnvs();
  });
});

describe('a behaviour named while recording', () => {
  // Repeats the same `newBehavior` id, as a second save from the same form would. The second call
  // finds the care plan in place and looks up its objective instead of creating another.
  const capture = async (observationId = 'event') =>
    saveAbcObservationWithObjective(await event({ observationId }), {
      newBehavior: 'spits',
      patientId: clinical.id('mia'),
      name: 'Spits',
      description: 'At people',
      episodeOfCareId: null,
    });
  const choices = async (inProgressOnly = false) =>
    (await listAbcBehaviorChoices(clinical.id('mia'), null, { inProgressOnly })).map(
      ({ name, state, onCarePlan }) => [name, state, onCarePlan],
    );

  it('is created once, and waits for its review', async () => {
    const { goalId } = await capture();
    expect(await capture('second')).toEqual({ behaviorId: 'spits', goalId });
    expect((await clinical.queued()).filter((change) => change === 'insert msemr_careplan')).toHaveLength(1);
    const item = { behaviorId: 'spits', abcGoalId: goalId, observationCount: 2, onCarePlan: false };
    expect(await fetchAbcReviewItems(clinical.id('mia'))).toMatchObject([item]);
    // The id is passed in upper case to show that the queue finds the practitioner regardless of
    // case.
    expect(await listAbcReviewQueue(clinical.id('clinician').toUpperCase())).toMatchObject([
      { ...item, patientId: clinical.id('mia'), episodeOfCareIds: [clinical.id('mia-episode')] },
    ]);
    expect(await choices()).toEqual([
      ['Spits', 'pending-review', false],
      ['Throwing things', 'collecting', true],
    ]);
  });

  it('comes back once someone records on it after it was dismissed', async () => {
    const { goalId } = await capture();
    // Moves the first observation to a time before the dismissal. Its default date lies in 2130,
    // which would count as recorded afterwards and bring the behaviour back at once.
    await clinical.rows(
      "UPDATE msemr_observation SET msemr_effectivetypedatetime = '2020-01-01T10:00:00Z' WHERE id = 'event'",
    );
    await changeTargetPhase(goalId, 'Cancelled');
    expect([await isAbcReviewPending(goalId), await fetchAbcReviewItems(clinical.id('mia'))]).toEqual([
      false,
      [],
    ]);
    expect(await choices()).toEqual([['Throwing things', 'collecting', true]]);
    // Dated 2130 and thus after the dismissal, so the review opens again. The count is 2 because
    // the older observation is included once more.
    await saveAbcObservation(await event({ observationId: 'again', goalId }));
    expect(await fetchAbcReviewItems(clinical.id('mia'))).toMatchObject([{ observationCount: 2 }]);
  });

  it('stays dismissed when the server gets what was recorded before only later', async () => {
    const { goalId } = await capture();
    await changeTargetPhase(goalId, 'Cancelled');
    // Observed in 2020 but created on the server in 2099. What counts is when the behaviour was
    // seen, not when the row arrived.
    await clinical.rows(
      "UPDATE msemr_observation SET msemr_effectivetypedatetime = '2020-01-01T10:00:00Z', CreatedAt = '2099-01-01 10:00:00'",
    );
    expect(await isAbcReviewPending(goalId)).toBe(false);
  });

  it('is one with the behavior that it is matched to, also after its session was submitted', async () => {
    const { goalId } = await capture();
    await clinical.rows("UPDATE kvt_encounterassignment SET statuscode = 'Submitted'");
    const behaviorId = clinical.id('mia-throwing');
    // Matching moves the observations to the objective that the behaviour has already. A submitted
    // session blocks saving an observation, but must not block this move.
    await resolveCapturedObjective(goalId, behaviorId);
    // From a device that did not know of it yet.
    const late = { observationId: 'late', encounterServiceId: null, effectiveAtIso: '2030-06-01T10:00:00Z' };
    // Still names the captured objective, which has been merged by now. The observation has to
    // appear under the objective it was merged into.
    await saveAbcObservation(await event({ ...late, goalId }));
    const listed = async () => {
      const objectives = await listBehaviorObjectives(behaviorId);
      return objectives.filter(({ name }) => name === 'ABC Observation').map(({ id }) => id);
    };
    expect(await listed()).toEqual([clinical.id(GOAL)]);
    const past = await loadCarePlanTree(clinical.id('mia'), 'past', false);
    expect(past.filter(({ label }) => label === 'ABC Observation')).toEqual([]);
    const observed = [{ observationId: 'event' }, { observationId: 'late' }];
    // The history runs from the newest to the oldest, 2130 before 2030, and the report the other
    // way round. The set is needed there because `event` has a row for each of its options.
    expect(await listAbcObservationHistory(clinical.id(GOAL))).toMatchObject(observed);
    const reported = (await listAbcReportRows(clinical.id(GOAL))).map(({ observationId }) => observationId);
    expect([...new Set(reported)]).toEqual(['late', 'event']);

    await changeTargetPhase(clinical.id(GOAL), 'Cancelled');
    // Once the objective is cancelled too, just one of the two may be listed, and the case leaves
    // open which. Whichever it is, its history must hold both observations.
    const [left, ...others] = await listed();
    expect(others).toEqual([]);
    expect(await listAbcObservationHistory(left ?? '')).toMatchObject(observed);
  });

  it('is not queued for those who do not treat its episode', async () => {
    await capture();
    await clinical.rows("UPDATE msemr_careplan SET msemr_EpisodeOfCare_id = 'other' WHERE id = 'spits'");
    expect(await listAbcReviewQueue(clinical.id('clinician'))).toEqual([]);
  });

  it('has the same ABC objective on devices that do not know of each other', async () => {
    // A reset database with another user acts as a second device. Removing the link hides the
    // existing ABC objective, so that a new one has to be created.
    const observeOnNewDevice = async (userName: string) => {
      await clinical.reset();
      clinical.signIn(userName);
      await clinical.rows('DELETE FROM msemr_careplangoal WHERE kvtemr_goal_id = ?', clinical.id(GOAL));
      const { goalId: _none, ...input } = await event({ observationId: userName });
      await saveAbcObservationWithObjective(input, { behaviorId: clinical.id('mia-throwing') });
      const changes = await clinical.queuedChanges();
      // Rows of the observation are left out because its id differs by user. The others are
      // compared by table and id, so ids made at random would fail the case.
      return changes
        .filter(({ tableName }) => !tableName.startsWith('msemr_observation'))
        .map(({ tableName, recordId }) => `${tableName} ${recordId}`)
        .sort();
    };
    const rows = await observeOnNewDevice('clinician');
    // Makes sure that the comparison below covers the lifecycle record and does not merely match
    // two empty lists.
    expect(rows).toContainEqual(expect.stringMatching(/^kvt_goallifecycleactivity /));
    expect(await observeOnNewDevice('supervisor')).toEqual(rows);
  });

  // Names the tables whose rows have not arrived. Without the measure, the link and the name
  // identify the objective; without the link as well, its derived id does. Without the objective
  // itself it is created again, and must get the same id.
  it.each([['kvtemr_goaltarget'], ['kvtemr_goaltarget', 'msemr_careplangoal'], ['msemr_goal']])(
    'is known although another device has sent only a part of it, without %s',
    async (...awaited) => {
      const behavior = { behaviorId: clinical.id('mia-throwing') };
      await clinical.rows('DELETE FROM msemr_careplangoal WHERE kvtemr_goal_id = ?', clinical.id(GOAL));
      const { goalId: _none, ...input } = await event();
      const { goalId } = await saveAbcObservationWithObjective(input, behavior);
      const owner = {
        kvtemr_goaltarget: 'kvtemr_goalid_id',
        msemr_careplangoal: 'kvtemr_goal_id',
        msemr_goal: 'id',
      };
      for (const table of awaited) {
        await clinical.rows(`DELETE FROM ${table} WHERE ${owner[table as keyof typeof owner]} = ?`, goalId);
      }
      const next = { ...input, observationId: 'next' };
      expect(await saveAbcObservationWithObjective(next, behavior)).toMatchObject({ goalId });
    },
  );

  it('never becomes a second objective of the same name', async () => {
    // The objective keeps its name but now has a measure of another kind, so it is not found as
    // the ABC objective. Its name is taken all the same, and the save fails before it writes.
    await clinical.rows(
      'UPDATE kvtemr_goaltarget SET kvtemr_measure_id = ? WHERE kvtemr_goalid_id = ?',
      BEHAVIOR_FOM_COUNT_ID,
      clinical.id(GOAL),
    );
    const { goalId: _none, ...input } = await event();
    const saved = saveAbcObservationWithObjective(input, { behaviorId: clinical.id('mia-throwing') });
    await expect(saved).rejects.toThrow('ABC objective was not created');
    expect(await clinical.queued()).toEqual([]);
  });
});

it('behaviours on the care plan are offered while data are taken on them', async () => {
  const patientId = clinical.id('mia');
  const names = async () =>
    (await listAbcBehaviorChoices(patientId, [clinical.id('mia-episode')], { inProgressOnly: true })).map(
      ({ objectiveNames }) => objectiveNames,
    );
  // The ABC objective is missing here since its measure is the ABC one; the names of the others
  // are sorted.
  expect(await names()).toEqual([['Reduce Duration', 'Reduce Frequency', 'Reduce Rate']]);
  // All four have to be put on hold, as a single objective still in progress would keep the
  // behaviour in the list.
  for (const form of ['frequency', 'duration', 'rate', 'abc']) {
    await changeTargetPhase(clinical.id(`mia-throwing-${form}`), 'OnHold');
  }
  expect(await names()).toEqual([]);
  expect(await listAbcBehaviorChoices(patientId)).toHaveLength(1);
  // The plan belongs to an episode, so an empty list of episodes shuts it out, whereas leaving the
  // argument away admits it.
  expect(await listAbcBehaviorChoices(patientId, [])).toEqual([]);
  expect(await listCategorizedBehaviors(patientId)).toMatchObject([
    { behaviorId: clinical.id('mia-throwing') },
  ]);
});
