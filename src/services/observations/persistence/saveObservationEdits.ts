// Stores what was corrected on a target after its session: all of it or nothing. The summary of the session is scored
// anew afterwards.
import { DTT_NO_ID, DTT_YES_ID } from '../../../config/clinicalIds';
import { presentTime } from '../../../ground/platform/serverClock';
import {
  changeAndSend,
  type QueuedWriter,
  type RowFields,
  updateFields,
} from '../../../queries/queuedWrites';
import { measureOf } from '../../../shared/measures/MEASURES';
import { sqlLowerIn } from '../../../shared/text/sqlText';
import type { ObservationComponent } from '../scores';
import { SCORE_TARGETS } from '../scoreTargets';
import type { TargetListItem } from '../TargetListItem';
import type { TaskAnalysisTrial } from '../TaskAnalysisTrial';
import { writeDataPoint } from './recordObservation';
import { requireOpenRecord } from './requireOpenRecord';
import { type DataOwner, resolveSessionStartIso } from './summaryObservation';
import { planTrialEdits, trialsAsSaved, writeTrialEdits } from './taskAnalysisEdits';
import { deleteEntry } from './undoObservation';

export interface ObservationData {
  readonly components: readonly ObservationComponent[];
  readonly trials: readonly TaskAnalysisTrial[];
}

export interface ObservationEdits {
  readonly owner: DataOwner;
  readonly target: TargetListItem;
  readonly before: ObservationData;
  readonly after: ObservationData;
}

/** Gives the trials as they are stored. Rejects with `SubmittedMeanwhileError` once the session has been submitted. */
export async function saveObservationEdits(edits: ObservationEdits): Promise<TaskAnalysisTrial[]> {
  const { owner, target, before, after } = edits;
  const plan = await planTrialEdits({ owner, target, before: before.trials, after: after.trials });
  const startedAt = await resolveSessionStartIso(owner.sessionId);
  await changeAndSend(async (tx) => {
    await requireOpenRecord(tx, owner.sessionId);
    await writeComponentEdits(tx, edits);
    await writeTrialEdits(tx, plan, startedAt);
  });
  await updateSummary(edits);
  return trialsAsSaved(plan);
}

async function writeComponentEdits(
  tx: QueuedWriter,
  { owner, target, before, after }: ObservationEdits,
): Promise<void> {
  const findIn = ({ components }: ObservationData, id: string) =>
    components.find((component) => component.id === id);
  const removed = before.components.filter(({ id }) => !findIn(after, id));
  // A sum without entries would be split when new ones join it.
  for (const { id, isWholeObservation } of removed) if (isWholeObservation) await deleteEntry(tx, id);
  const totals = {
    correct: after.components.filter(({ isCorrect }) => isCorrect).length,
    total: after.components.length,
  };
  for (const component of after.components) {
    const previous = findIn(before, component.id);
    if (!previous) {
      await writeDataPoint(tx, { ...owner, target, component, totals });
    } else if (!hasSameValues(previous, component)) {
      await changeEntry(tx, target, component);
    }
  }
  // After the new ones: a summary that loses its last entry goes, and with it that it is excluded.
  for (const { id, isWholeObservation } of removed) if (!isWholeObservation) await deleteEntry(tx, id);
}

async function changeEntry(
  tx: QueuedWriter,
  target: TargetListItem,
  component: ObservationComponent,
): Promise<void> {
  if (component.isWholeObservation) {
    await updateFields(tx, 'msemr_observation', component.id, measureOf(target).observationValues(component));
    return;
  }
  await updateFields(tx, 'msemr_observationcomponent', component.id, {
    msemr_valuedatetime: presentTime().toISOString(),
    ...measureOf(target).entryValues(component),
    ...(await correctedAnswer(tx, component)),
  });
}

/**
 * A trial from before prompting began has an answer, too, and one from before it ended a score. Neither can be emptied: a sync
 * would bring it back.
 */
async function correctedAnswer(
  tx: QueuedWriter,
  { id, isCorrect }: ObservationComponent,
): Promise<RowFields> {
  if (isCorrect === undefined) return {};
  const [stored] = await tx.executeSql<{ isAnswered: number | null; isScored: number }>(
    `SELECT ${sqlLowerIn('msemr_obscomponentcode_id', [DTT_YES_ID, DTT_NO_ID])} AS isAnswered,
       msemr_valuequantityvalue IS NOT NULL AS isScored
     FROM msemr_observationcomponent WHERE id = ?`,
    [id],
  );
  return {
    ...(stored?.isAnswered && { msemr_obscomponentcode_id: isCorrect ? DTT_YES_ID : DTT_NO_ID }),
    ...(stored?.isScored && { msemr_valuequantityvalue: isCorrect ? 1 : 0 }),
  };
}

/** Taking one entry away numbers the others anew: that changes none of them. */
function hasSameValues(first: ObservationComponent, second: ObservationComponent): boolean {
  return JSON.stringify({ ...first, sequence: 0 }) === JSON.stringify({ ...second, sequence: 0 });
}

/** Never rejects: the end of a session and the next edit score it again. */
async function updateSummary({ owner, target, after }: ObservationEdits): Promise<void> {
  // Without entries there is nothing to score: an observation that stands alone keeps its own values.
  const hasEntries =
    measureOf(target).entry === 'steps'
      ? after.trials.length > 0
      : after.components.some(({ isWholeObservation }) => !isWholeObservation);
  if (!hasEntries) return;
  // As at the end of the session: a corrected time counts like the one before it, however few there are.
  const scored = { targetId: target.id, minimumTrials: target.minTrials ?? 0, isObservationFinalized: true };
  await SCORE_TARGETS[target.formOfMeasure](owner.sessionId, [scored]);
}
