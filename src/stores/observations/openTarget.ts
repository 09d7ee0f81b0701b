// Opens a target of the list for data entry, with everything that the session holds for it, or not at all.

import { errorText } from '../../ground/logger/errorMessage';
import { logger } from '../../ground/logger/logger';
import { isAbcObservationMeasure } from '../../services/observations/abcMeasureRules';
import { loadFromBundledDb } from '../../services/observations/loading/loadFromBundledDb';
import type { ObservationComponent } from '../../services/observations/scores';
import { loadRecordedTarget } from '../../services/observations/summaries/loadRecordedTarget';
import { loadTargetObservationNote } from '../../services/observations/summaries/loadTargetObservationNote';
import { loadTaskAnalysisTrials } from '../../services/observations/summaries/loadTaskAnalysisTrials';
import { totalsFromTrials } from '../../services/observations/summaries/totalsFromTrials';
import {
  followedSettings,
  isTarget,
  type SessionSummary,
  type TargetListItem,
} from '../../services/observations/TargetListItem';
import type { TaskAnalysisTrial } from '../../services/observations/TaskAnalysisTrial';
import { isTaskAnalysis } from '../../services/observations/targetRules';
import { hasBegun } from '../../services/observations/taskAnalysisSteps';
import { type DataCollectionStore, NO_EDITS, NO_OPEN_TARGET } from './DataCollectionState';
import { findListRow, findOpenTarget, setListRowSummary, showFollowedSettings } from './listRows';
import { beginLoad, loadGenerations } from './loadGenerations';
import { readSettledData } from './readSettledData';

/**
 * Both summaries are partial because they are spread over the list row: a field that is absent
 * here keeps the value the row already has.
 */
interface CollectedData {
  readonly components: ObservationComponent[];
  readonly trials: TaskAnalysisTrial[];
  /** What the open target shows. */
  readonly summary: Partial<SessionSummary>;
  /** What its row shows: also data without entries. */
  readonly rowSummary: Partial<SessionSummary>;
}

const log = logger.child('DataCollectionStore');

/**
 * Shows the row from the list at once with the loading flag set, then fills in entries, trials and
 * note when both reads have settled. The list must hold the target already, as nothing is fetched
 * to find it.
 */
export async function loadTargetDetail(store: DataCollectionStore, targetId: string): Promise<void> {
  const isLatest = beginLoad('target');
  const generation = loadGenerations.target;
  // A settings refresh still running for the previous target becomes outdated here. Such a refresh
  // returns without touching taSettings, so the next line has to set 'ready' itself, or 'pending'
  // could remain.
  beginLoad('taSettings');
  store.setState({ targetLoadFailed: false, taSettings: 'ready' });
  const { encounterAssignmentId, encounterServiceId, patientId, listItems } = store.getState();
  const row = findListRow(store, targetId);
  if (!row || !encounterServiceId) {
    log.warn(
      `[loadTargetDetail] target ${targetId} not found in listItems (${listItems.filter(isTarget).length} targets ` +
        'loaded). Ensure loadTargetsForSession completed before navigating.',
    );
    store.setState({ targetLoadFailed: true });
    return;
  }
  // Taken before the reset below, which would otherwise overwrite the draft. If another target was
  // open, or nothing unsaved was typed, the value is falsy and spreading it adds nothing.
  const typed = findOpenTarget(store, targetId) && typedComment(store);
  store.setState({
    ...NO_OPEN_TARGET,
    // Copies that another screen was editing are none of this target's data.
    ...NO_EDITS,
    ...typed,
    currentTarget: row,
    currentTargetEncounterAssignmentId: encounterAssignmentId,
    currentTargetOwnerIds: { encounterServiceId, patientId },
    isTargetDetailLoading: true,
  });
  // The two reads succeed or fail together: if the note alone cannot be read, the collected data
  // is not shown either.
  try {
    const [data, note] = await readSettledData(isLatest, () =>
      Promise.all([
        readCollectedData(encounterServiceId, row),
        loadTargetObservationNote(encounterServiceId, targetId),
      ]),
    );
    // A later load, or clearCurrentTarget, has taken over while this one was reading, so its
    // result must not reach the store.
    if (!isLatest()) {
      log.info(`loadTargetDetail gen ${generation} discarded (superseded by gen ${loadGenerations.target})`);
      return;
    }
    // The settings may have been read again in the meantime.
    const settings = followedSettings(store.getState().currentTarget ?? row);
    // Later spreads win: recorded totals replace those of the row, and the current settings
    // replace both. typedComment comes after the note fields, so a comment typed during the read
    // survives: with saved text "a" and draft "ab", both stay as they are, while an unchanged
    // draft takes the stored note.
    store.setState({
      currentTarget: { ...row, ...data.summary, ...settings },
      currentComponents: data.components,
      currentTrials: data.trials,
      currentNoteDraft: note.text,
      savedNoteText: note.text,
      targetCommentIncludeInNarrative: note.includeInNarrative,
      ...typedComment(store),
      isTargetDetailLoading: false,
    });
    // The list row gets its own summary, and only after the isLatest check, so an outdated read
    // does not change the list either.
    setListRowSummary(store, targetId, data.rowSummary);
  } catch (error) {
    log.warn('error loading target:', errorText(error));
    // A target that is shown without its data looks as if nothing had been recorded.
    if (isLatest()) store.setState({ ...NO_OPEN_TARGET, targetLoadFailed: true });
  }
}

/** A comment that is being typed, with the text that it was made from: it stays when its target is opened again. */
function typedComment(store: DataCollectionStore) {
  // An equal draft and saved text mean that nothing is unsaved. The null then spreads to nothing
  // and leaves the stored note in place.
  const { currentNoteDraft, savedNoteText, targetCommentIncludeInNarrative } = store.getState();
  if (currentNoteDraft === savedNoteText) return null;
  return { currentNoteDraft, savedNoteText, targetCommentIncludeInNarrative };
}

/** Also those of another device. What is about to begin here stays. */
export async function showStoredTrials(store: DataCollectionStore, row: TargetListItem): Promise<void> {
  const { encounterServiceId: sessionId } = store.getState();
  // Gives the open target only while both the session and the target are those of the call. It is
  // asked during the read and again after it, since the user may have moved on in between.
  const findOpen = () =>
    store.getState().encounterServiceId === sessionId ? findOpenTarget(store, row.id) : null;
  if (!sessionId) return;
  try {
    const { components, trials, summary } = await readSettledData(
      () => findOpen() !== null,
      () => readCollectedData(sessionId, row),
    );
    const open = findOpen();
    if (!open) return;
    // A local trial survives only if it has not begun and its id is not among the stored ones.
    // With local A (begun) and B (not begun) and stored A and C, the result is B, A, C, where A is
    // the stored copy.
    const isNew = (trial: TaskAnalysisTrial) => !hasBegun(trial) && !trials.some(({ id }) => id === trial.id);
    store.setState({
      currentTarget: { ...row, ...summary, ...followedSettings(open) },
      currentComponents: components,
      currentTrials: [...store.getState().currentTrials.filter(isNew), ...trials],
    });
  } catch (error) {
    // What is on the screen stays as it was; unlike in loadTargetDetail, a failed read does not
    // close the target.
    log.warn('the trials of the open target could not be read again', error);
  }
}

/** Edit mode is left by its own action. */
export function clearCurrentTarget(store: DataCollectionStore): void {
  // Outdates a load that is still running, which could otherwise put the target back after it was
  // closed.
  beginLoad('target');
  store.setState(NO_OPEN_TARGET);
}

/** Task-analysis answers wait until the settings are there. */
export async function refreshTaScoringSettings(store: DataCollectionStore): Promise<void> {
  const { currentTarget, currentTargetEncounterAssignmentId: sessionId } = store.getState();
  if (!isTaskAnalysis(currentTarget) || !sessionId) return;
  const isLatest = beginLoad('taSettings');
  // The answer counts only if no newer refresh or target load has begun and the same target is
  // still open in the same session.
  const isCurrent = () => {
    const state = store.getState();
    const isSameTarget = state.currentTarget?.id === currentTarget.id;
    return isLatest() && isSameTarget && state.currentTargetEncounterAssignmentId === sessionId;
  };
  store.setState({ taSettings: 'pending' });
  try {
    const { items } = await loadFromBundledDb(sessionId);
    // An outdated refresh leaves taSettings alone, because the state now belongs to whatever
    // replaced it.
    if (!isCurrent()) return;
    store.setState({ taSettings: 'ready' });
    // If the target is no longer among the items read, the state is still 'ready' and the settings
    // shown stay unchanged.
    const target = items.filter(isTarget).find(({ id }) => id === currentTarget.id);
    if (target) showFollowedSettings(store, target);
  } catch (error) {
    log.warn("Re-reading the open target's scoring settings failed", error);
    if (isCurrent()) store.setState({ taSettings: 'failed' });
  }
}

/**
 * Reads by kind of target: nothing for an ABC measure, trials with their step components for a
 * task analysis, and the recorded components for the rest. Failures are passed on to the caller.
 */
async function readCollectedData(sessionId: string, target: TargetListItem): Promise<CollectedData> {
  if (isAbcObservationMeasure(target.formOfMeasureDetail)) {
    return { components: [], trials: [], summary: {}, rowSummary: {} };
  }
  if (isTaskAnalysis(target)) {
    const { trials, stepComponents } = await loadTaskAnalysisTrials(sessionId, target);
    // A sheet of paper has none, only a score: the row knows it.
    const summary = trials.length > 0 ? totalsFromTrials(target, trials) : {};
    return { components: stepComponents, trials, summary, rowSummary: summary };
  }
  // The summaries come from loadRecordedTarget as they are; the list of trials is empty because
  // only a task analysis has them.
  return { ...(await loadRecordedTarget(sessionId, target)), trials: [] };
}
