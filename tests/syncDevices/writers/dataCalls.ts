// Writes of what was observed: data points of sessions and manual entries, their comments, and the notes of sessions.

import { generateId } from '../../../src/ground/ids/ids';
import {
  saveOtherIndividualsPresentObservation,
  saveSessionNarrativeObservation,
} from '../../../src/queries/notes/sessionNotes';
import { excludeObservation, restoreObservation } from '../../../src/queries/observations/excludeObservation';
import { insertPaperDataObservation } from '../../../src/queries/observations/insertPaperDataObservation';
import { deleteObservation } from '../../../src/queries/observations/observations';
import { setObservationIncludeInNarrative } from '../../../src/queries/observations/observationText';
import { loadFromBundledDb } from '../../../src/services/observations/loading/loadFromBundledDb';
import { EMPTY_DATA_POINT } from '../../../src/services/observations/manualEntries/dataPointValues';
import { loadDataPoint } from '../../../src/services/observations/manualEntries/loadDataPoint';
import { loadRecordableTarget } from '../../../src/services/observations/manualEntries/loadRecordableTarget';
import {
  deleteManualDataPoint,
  saveManualDataPoint,
} from '../../../src/services/observations/manualEntries/saveManualDataPoint';
import { persistConfirmedZero } from '../../../src/services/observations/persistence/confirmZero';
import { persistObservationToDbAsync } from '../../../src/services/observations/persistence/recordObservation';
import { saveObservationEdits } from '../../../src/services/observations/persistence/saveObservationEdits';
import {
  saveObservationNoteEdit,
  saveTargetNote,
} from '../../../src/services/observations/persistence/targetNotes';
import {
  markTrialIncompleteInDb,
  recordTaskAnalysisAnswers,
  undoTaskAnalysisStepsFromDb,
} from '../../../src/services/observations/persistence/taskAnalysisWrites';
import {
  deleteLastObsComponent,
  undoComponentObservationFromDb,
  undoConfirmedZeroCountFromDb,
} from '../../../src/services/observations/persistence/undoObservation';
import type { ObservationComponent } from '../../../src/services/observations/scores';
import { hydrateListItems } from '../../../src/services/observations/summaries/hydrateListItems';
import { loadTargetComponents } from '../../../src/services/observations/summaries/loadTargetComponents';
import { loadTaskAnalysisTrials } from '../../../src/services/observations/summaries/loadTaskAnalysisTrials';
import { isTarget, type TargetListItem } from '../../../src/services/observations/TargetListItem';
import { measureOf } from '../../../src/shared/measures/MEASURES';
import { NothingFitsError, type Scene, type WriterCalls } from './Scene';

/**
 * Builds arguments for the functions that write observed data, and calls them against rows the
 * device holds. Entries for work in a session go through `collected`, which draws an open session,
 * loads its list as the app does, and picks a target that meets the entry's condition. Entries for
 * data outside a session start from the queries below or from a target of the scene. When nothing
 * suits, NothingFitsError is thrown before the write.
 */
const now = () => new Date().toISOString();
/**
 * The LEFT JOIN keeps observations that belong to no session. Their status is NULL, and NULL NOT
 * IN (...) is not true in SQL, so without COALESCE these rows would drop out. Observations of
 * submitted or canceled sessions are excluded.
 */
const OPEN_OBSERVATIONS = `SELECT o.id FROM msemr_observation o
  LEFT JOIN kvt_encounterassignment s ON s.id = o.kvt_encounterservice_id
  WHERE o.kvt_target_id IS NOT NULL AND COALESCE(s.statuscode, '') NOT IN ('Submitted', 'Canceled') ORDER BY o.id`;
/**
 * An entry counts as manual here when it has a target but no session. The code restricts it to
 * counts, which is what `countedTarget` can load again.
 */
const MANUAL_ENTRIES = `SELECT o.id, o.kvt_target_id AS targetId FROM msemr_observation o
  JOIN msemr_codeableconcept code ON code.id = o.msemr_code_id AND code.msemr_code = 'Obs-Count'
  WHERE o.kvt_encounterservice_id IS NULL AND o.kvt_target_id IS NOT NULL ORDER BY o.id`;

export const DATA_CALLS: WriterCalls = {
  // --- In a session -------------------------------------------------------------------------------------

  async persistObservationToDbAsync(scene) {
    // Targets without any entries fit as well, so this call can also write the first entry of a
    // target.
    const { owner, target, components } = await collected(
      scene,
      ({ formOfMeasure }) => formOfMeasure !== 'taskAnalysis',
    );
    const component = newComponent(scene, target, components.length);
    // The total includes the new entry, and the correct ones never exceed it: with four stored
    // entries this gives 4 of 5. The figures do not depend on `isCorrect` of the new entry.
    const totals = { correct: components.length, total: components.length + 1 };
    await persistObservationToDbAsync({ ...owner, target, component, totals });
  },
  async undoComponentObservationFromDb(scene) {
    const { target, components } = await collected(scene, isRecorded);
    // The component is named by its id, and the first of the loaded list is taken. If that list is
    // empty, the entry finishes without a write and without an error.
    if (components[0]) await undoComponentObservationFromDb(components[0].id, target);
  },
  async deleteLastObsComponent(scene) {
    // Unlike the entry above, this passes no component: the writer itself finds the last one from
    // the session and the target.
    const { owner, target } = await collected(scene, isRecorded);
    await deleteLastObsComponent(owner.sessionId, target);
  },
  async saveObservationEdits(scene) {
    const { owner, target, components } = await collected(scene, isRecorded);
    // Up to three stored components keep their ids but get new values, and the others are missing
    // from `after`. With five stored, one save therefore changes three, drops two and adds one
    // with sequence 6.
    const kept = components
      .slice(0, 3)
      .map((component) => ({ ...newComponent(scene, target, 0), id: component.id }));
    const after = { components: [...kept, newComponent(scene, target, components.length)], trials: [] };
    // `trials` is empty on both sides because `isRecorded` rules out task analyses.
    await saveObservationEdits({ owner, target, before: { components, trials: [] }, after });
  },
  async persistConfirmedZero(scene) {
    // Without a period of observation nothing can be said of one.
    const isOpen = (item: TargetListItem) =>
      item.formOfMeasure !== 'rate' || Boolean(item.observationPeriodSeconds);
    // Zero can only be confirmed here for a behaviour that has no observations yet, and for a rate
    // only if its period is known.
    const isUnrecorded = (item: TargetListItem) =>
      item.type === 'behavior' && !item.hasObservations && isOpen(item);
    const { owner, target } = await collected(scene, isUnrecorded);
    await persistConfirmedZero(owner, target);
  },
  async undoConfirmedZeroCountFromDb(scene) {
    // The comparison with true leaves out targets whose `confirmedZero` is undefined.
    const { owner, target } = await collected(scene, ({ confirmedZero }) => confirmedZero === true);
    // The target id comes before the session id, the reverse of `deleteLastObsComponent`. Both are
    // strings, so the compiler would not notice a swap.
    await undoConfirmedZeroCountFromDb(target.id, owner.sessionId);
  },

  // --- Task analyses ------------------------------------------------------------------------------------

  async recordTaskAnalysisAnswers(scene) {
    const { owner, target } = await collected(scene, isTaskAnalysis);
    // The stored trials are needed only for their number, which sets the number of the new one.
    const { trials } = await loadTaskAnalysisTrials(owner.sessionId, target);
    // Each step of the target becomes an answer with an id of its own, and the step's id moves to
    // `goalTargetId`. The spread has to come first, or it would put the old id back.
    const steps = (target.taskAnalysisSteps ?? []).map((step) => ({
      ...step,
      id: generateId(),
      goalTargetId: step.id,
      result: scene.random.pick(['independent', 'notCompleted', 'na'] as const),
      answeredAt: now(),
    }));
    // Answers always start at the first step, and at least one is given: with five steps, between
    // one and five are passed as answered.
    const answered = steps.slice(0, 1 + scene.random.below(steps.length));
    // Follows the stored trials: with two of them, this one is number 3.
    const trial = {
      id: generateId(),
      observationId: target.id,
      trialNumber: trials.length + 1,
      status: 'in-progress' as const,
      steps,
      timestamp: now(),
    };
    await recordTaskAnalysisAnswers({ ...owner, target, trial }, answered);
  },
  async undoTaskAnalysisStepsFromDb(scene) {
    const { owner, target } = await collected(scene, isTaskAnalysis);
    const { trials } = await loadTaskAnalysisTrials(owner.sessionId, target);
    // Finds the first trial with an answered step, then the first such step in it. A target may
    // have trials where nothing has been answered, hence the check before the write.
    const trial = trials.find(({ steps }) => steps.some(({ result }) => result !== 'notAttempted'));
    const answer = trial?.steps.find(({ result }) => result !== 'notAttempted');
    if (!trial || !answer) throw new NothingFitsError('an answered step');
    // Comparing by identity works because `answer` was taken from this same array. The step is
    // replaced in a copy, so the loaded trial stays as it was.
    const steps = trial.steps.map((step) =>
      step === answer ? { ...step, result: 'notAttempted' as const } : step,
    );
    const write = { ...owner, target, trial: { ...trial, steps, status: 'in-progress' as const } };
    await undoTaskAnalysisStepsFromDb(write, [answer.id]);
  },
  async markTrialIncompleteInDb(scene) {
    const { owner, target } = await collected(scene, isTaskAnalysis);
    const { trials } = await loadTaskAnalysisTrials(owner.sessionId, target);
    // Takes the first trial whatever its status. A target without trials leads to no write and no
    // error.
    if (trials[0]) await markTrialIncompleteInDb(trials[0].id);
  },

  // --- Comments and exclusions --------------------------------------------------------------------------

  async saveTargetNote(scene) {
    const { owner, target } = await collected(scene, () => true);
    await saveTargetNote(owner, target, scene.textOrNone(), scene.flag());
  },
  // Observations without a session can be drawn too; those of submitted or canceled sessions
  // cannot.
  saveObservationNoteEdit: async (scene) =>
    saveObservationNoteEdit(await scene.id(OPEN_OBSERVATIONS), scene.textOrNone()),
  setObservationIncludeInNarrative: async (scene) =>
    setObservationIncludeInNarrative(await scene.id(OPEN_OBSERVATIONS), scene.flag()),
  excludeObservation: async (scene) =>
    excludeObservation({ observationId: await scene.id(OPEN_OBSERVATIONS), reason: scene.text() }),
  restoreObservation: async (scene) => restoreObservation(await scene.id(OPEN_OBSERVATIONS)),

  // --- Without a session --------------------------------------------------------------------------------

  async insertPaperDataObservation(scene) {
    const { id: encounterAssignmentId, learnerId } = await scene.session();
    // The target must belong to the learner of the drawn session, so the session is read first.
    // The id is written into the condition because `scene.target` takes no parameters.
    const { id: targetId } = await scene.target(`cp.msemr_patientidentifier_id = '${learnerId}'`);
    const data = { formOfMeasure: 'Count', value: String(scene.number()), observedDateIso: now() };
    await insertPaperDataObservation({ id: generateId(), encounterAssignmentId, targetId, ...data });
  },
  async saveManualDataPoint(scene) {
    // `measuredTarget` gives little more than ids, while the writer needs the whole list item, so
    // the target is loaded again by its id.
    const target = await countedTarget((await scene.measuredTarget('SkillAcquisitionCount')).id);
    const content = { ...EMPTY_DATA_POINT, total: scene.number(), note: scene.textOrNone() };
    // A null id marks a new data point; the entry below passes the id of a stored one.
    await saveManualDataPoint({ id: null, target, date: new Date(), categoryId: null, ...content });
  },
  async 'saveManualDataPoint of a stored one'(scene) {
    const { id, targetId } = await scene.row<{ id: string; targetId: string }>(MANUAL_ENTRIES);
    const target = await countedTarget(targetId);
    // The row was just found by the query, but loading it as a data point may still give nothing,
    // and then there is nothing to edit.
    const stored = await loadDataPoint(id, target);
    if (!stored) throw new NothingFitsError(id);
    // The stored date is kept, or the present time is used if there is none. The same date goes
    // into `shown` and into the save, so the edit changes the total and the note but not the day.
    const date = new Date(stored.date ?? Date.now());
    const shown = { date, note: stored.note.text, values: stored };
    const content = { ...EMPTY_DATA_POINT, total: scene.number(), note: scene.textOrNone() };
    await saveManualDataPoint({ id, target, date, categoryId: null, ...content, shown });
  },
  deleteManualDataPoint: async (scene) => deleteManualDataPoint(await scene.id(MANUAL_ENTRIES)),
  async deleteObservation(scene) {
    // Restricted to comments on a target that belong to no session, so neither counted entries nor
    // the narrative of a session is deleted here.
    const comments = `SELECT o.id FROM msemr_observation o
      JOIN msemr_codeableconcept code ON code.id = o.msemr_code_id AND code.msemr_code = 'Obs-SessionNarrative'
      WHERE o.kvt_encounterservice_id IS NULL AND o.kvt_target_id IS NOT NULL ORDER BY o.id`;
    await deleteObservation(await scene.id(comments));
  },

  // --- Notes of sessions --------------------------------------------------------------------------------

  async saveSessionNarrativeObservation(scene) {
    const { id, startsAt } = await scene.session();
    // The responses are either JSON text or null, and their text is drawn separately from the
    // narrative.
    const responses = scene.flag() ? JSON.stringify({ text: scene.text() }) : null;
    await saveSessionNarrativeObservation(id, scene.text(), startsAt, scene.userId, responses);
  },
  async saveOtherIndividualsPresentObservation(scene) {
    const { id, startsAt } = await scene.session();
    // Either one name or an empty list, so saving that nobody else was present is covered too.
    const names = scene.flag() ? [scene.text()] : [];
    await saveOtherIndividualsPresentObservation(id, names, startsAt, scene.userId);
  },
};

const isTaskAnalysis = (target: TargetListItem) => target.formOfMeasure === 'taskAnalysis';
const isRecorded = (target: TargetListItem) => target.hasObservations && !isTaskAnalysis(target);

/** A target of a session, as the list that takes data shows it, with its entries. */
async function collected(scene: Scene, fits: (target: TargetListItem) => boolean) {
  // Only one session is drawn. If none of its targets fits, the call gives up, even if another
  // open session would have had one.
  const session = await scene.session();
  const { items, patientId } = await loadFromBundledDb(session.id);
  // `isTarget` comes first because it narrows the type that the second filter relies on. Items
  // whose measure has no summary code are dropped before `fits` is asked, so a condition that
  // accepts everything still does not get them.
  const targets = (await hydrateListItems(session.id, items))
    .filter(isTarget)
    .filter((item) => measureOf(item).summaryCode(item) !== null && fits(item));
  if (targets.length === 0) throw new NothingFitsError(session.id);
  const target = scene.random.pick(targets);
  const owner = { sessionId: session.id, patientId, performerId: scene.userId };
  // Entries are loaded for the picked target only, after the choice, so `fits` has to decide from
  // the list item alone.
  return { owner, target, components: await loadTargetComponents(session.id, target) };
}

/**
 * Fills in score, value and duration together, whatever the target measures. `place` counts from
 * zero and `sequence` from one, so passing the number of stored entries puts the new one at the
 * end: 4 gives 5. Durations run from 1 to 90 seconds, in milliseconds. The prompt level is
 * undefined when the target has none.
 */
const newComponent = (scene: Scene, target: TargetListItem, place: number): ObservationComponent => ({
  id: generateId(),
  observationId: target.id,
  timestamp: now(),
  sequence: place + 1,
  isCorrect: scene.flag(),
  value: scene.number(),
  durationMs: scene.number() * 1_000,
  promptLevelId: target.promptLevels?.[0]?.id,
});

/**
 * Loads the target as one to be counted, and turns a missing result into NothingFitsError, so
 * callers always get a usable item.
 */
async function countedTarget(id: string): Promise<TargetListItem> {
  const recordable = await loadRecordableTarget(id, 'count', null);
  if (!recordable) throw new NothingFitsError(id);
  return recordable.target;
}
