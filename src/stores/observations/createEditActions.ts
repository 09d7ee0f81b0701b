// Corrects the data of the open target after its session. The edits are copies; nothing is written before they are saved.

import { generateId } from '../../ground/ids/ids';
import { presentTime } from '../../ground/platform/serverClock';
import { enqueueDataCollectionWrite } from '../../services/observations/persistence/dataCollectionWrites';
import {
  type ObservationData,
  saveObservationEdits,
} from '../../services/observations/persistence/saveObservationEdits';
import type { ObservationComponent, TaStepResult } from '../../services/observations/scores';
import {
  confirmedZeroSummary,
  totalsFromComponents,
} from '../../services/observations/summaries/totalsFromComponents';
import { totalsFromTrials } from '../../services/observations/summaries/totalsFromTrials';
import type { TargetListItem } from '../../services/observations/TargetListItem';
import { isTaskAnalysis } from '../../services/observations/targetRules';
import { hasBegun, linkedProbeStoppedSteps } from '../../services/observations/taskAnalysisSteps';
import { useSessionsStore } from '../sessions/useSessionsStore';
import { type DataCollectionStore, type EditActions, NO_EDITS } from './DataCollectionState';
import { showStoredData } from './dataPoints';
import { findOpenTarget, setListRowSummary } from './listRows';
import { refuseWithoutDurationType } from './recordDuration';
import { createTrial, withSteps } from './taskAnalysisTrials';
import { admitDataCollectionCommand, dataOwner, guardDataCollectionWrite } from './writeGuard';

/**
 * Builds the actions that edit a copy of the open target's data. Entering edit mode fills the edit
 * fields and keeps them as a JSON snapshot; adding, changing and removing then replace those
 * copies in the store. The snapshot later tells whether something changed, which components are
 * new and what the save starts from, so edit mode must be entered before a save can write. Saving
 * goes through the write queue, then leaves edit mode and brings the list row and the open target
 * up to date.
 */
type EntryValues = Partial<ObservationComponent>;

/**
 * Toggling goes from independent to prompted to notCompleted. A result without an entry here, such
 * as notCompleted or notAttempted, goes to independent.
 */
const NEXT_RESULTS: Partial<Record<TaStepResult, TaStepResult>> = {
  independent: 'prompted',
  prompted: 'notCompleted',
};

export function createEditActions(store: DataCollectionStore): EditActions {
  const addComponent = (values: EntryValues) => {
    const { editComponents, currentTarget } = store.getState();
    // The sequence of 0 only fills the field, as `numbered` sets the real one. The values are
    // spread last, so they win over these defaults.
    const component = {
      id: generateId(),
      observationId: currentTarget?.id ?? '',
      timestamp: presentTime().toISOString(),
      sequence: 0,
      addedAfterSession: true,
      ...values,
    };
    store.setState({ editComponents: numbered([...editComponents, component]) });
  };
  const changeComponent = (componentId: string, values: EntryValues) => {
    const { editComponents } = store.getState();
    store.setState({
      editComponents: editComponents.map((component) =>
        component.id === componentId ? { ...component, ...values } : component,
      ),
    });
  };
  // `next` receives the present result, which lets toggling and setting share this path. An
  // unknown trial or step changes nothing.
  const setStepResult = (
    trialId: string,
    stepNumber: number,
    next: (result: TaStepResult) => TaStepResult,
  ) => {
    const { editTrials } = store.getState();
    store.setState({
      editTrials: editTrials.map((trial) => {
        const step = trial.steps.find((other) => other.stepNumber === stepNumber);
        if (trial.id !== trialId || !step) return trial;
        const result = next(step.result);
        // The steps that a No had stopped were never tried.
        const reopened = result === 'notCompleted' ? [] : linkedProbeStoppedSteps(trial.steps, step);
        // Takes the prompt level off the changed step, whatever its new result is, since it was
        // recorded with the former answer.
        const { promptLevelId, promptLevelName, ...answer } = step;
        // Steps are matched by identity, so `linkedProbeStoppedSteps` has to return the objects of
        // `trial.steps` themselves and not copies.
        const steps = trial.steps.map((other) => {
          if (other === step) return { ...answer, result };
          return reopened.includes(other) ? { ...other, result: 'notAttempted' as const } : other;
        });
        return withSteps(trial, steps);
      }),
    });
  };
  // Compares JSON texts, so a component that is added and removed again leaves the edits
  // unchanged: the numbering ends as it began. Outside edit mode the answer is false.
  const isEditDirty = () => {
    const { isEditMode, originalEditSnapshot } = store.getState();
    return isEditMode && snapshotOf(store) !== originalEditSnapshot;
  };

  return {
    enterEditMode() {
      // The components are shown newest first but edited oldest first, so they are reversed before
      // they are numbered from 1. Trials that have not begun are left out.
      const { currentComponents, currentTrials } = store.getState();
      store.setState({
        isEditMode: true,
        editComponents: numbered(currentComponents.toReversed()),
        editTrials: currentTrials.filter(hasBegun),
      });
      // Needs a second update, because `snapshotOf` reads the edit fields that the first one has
      // just set.
      store.setState({ originalEditSnapshot: snapshotOf(store) });
    },
    exitEditMode: () => store.setState(NO_EDITS),
    isEditDirty,

    addEditCountComponent: () => addComponent({ value: 1 }),
    addEditDurationComponent: () => addComponent({ durationMs: 0 }),
    // Begins without an answer: `isCorrect` is missing until a prompt level is chosen. The same
    // holds for a new DTT entry until it is marked.
    addEditPromptComponent: () => addComponent({}),
    addEditRateComponent: () => addComponent({ value: 0, durationMs: 0 }),
    addEditDttComponent: () => addComponent({}),
    updateEditDurationValue: (componentId, durationMs) => changeComponent(componentId, { durationMs }),
    updateEditPromptLevel: (componentId, promptLevelId, promptLevelName, isCorrect) =>
      changeComponent(componentId, { promptLevelId, promptLevelName, isCorrect }),
    updateEditRateValues: (componentId, value, durationMs) =>
      changeComponent(componentId, { value, durationMs }),
    setEditDttCorrect: (componentId, isCorrect) => changeComponent(componentId, { isCorrect }),
    // Numbering again closes the gap: after the second of three is removed, the others are 1 and
    // 2.
    removeEditComponent(componentId) {
      const { editComponents } = store.getState();
      store.setState({ editComponents: numbered(editComponents.filter(({ id }) => id !== componentId)) });
    },

    addEditTrial() {
      const { editTrials, currentTarget } = store.getState();
      store.setState({ editTrials: [...editTrials, createTrial(currentTarget, editTrials, 'empty')] });
    },
    removeEditTrial(trialId) {
      const kept = store.getState().editTrials.filter(({ id }) => id !== trialId);
      // Trials of two devices may have the same number; the last one of those is listed first.
      const order = kept.toReversed().sort((first, second) => first.trialNumber - second.trialNumber);
      // The list keeps its order and only the numbers close up. Trials listed as 4, 2, 1 are
      // ordered 1, 2, 4 and become 3, 2, 1. Of two trials with the same number, the one listed
      // first gets the higher number, because the sort keeps the reversed order of equals.
      store.setState({
        editTrials: kept.map((trial) => ({ ...trial, trialNumber: order.indexOf(trial) + 1 })),
      });
    },
    toggleEditStepResult: (trialId, stepNumber) =>
      setStepResult(trialId, stepNumber, (result) => NEXT_RESULTS[result] ?? 'independent'),
    setEditStepResult: (trialId, stepNumber, result) => setStepResult(trialId, stepNumber, () => result),

    saveEdits: () =>
      admitDataCollectionCommand(false, async () => {
        if (!guardDataCollectionWrite(store)) return false;
        // The owner and the edits are taken before the wait, so what is saved does not change when
        // the user moves on meanwhile.
        const owner = dataOwner(store);
        const { currentTarget, editComponents, editTrials, originalEditSnapshot } = store.getState();
        // With nothing to save against, the call succeeds only if no edits would be lost.
        if (!owner || !currentTarget || !originalEditSnapshot) return !isEditDirty();
        const before = JSON.parse(originalEditSnapshot) as ObservationData;
        // A component is new when its id is not in the snapshot. Only new ones need the duration
        // type, so correcting or removing older ones is not refused for lack of it.
        const isAdded = ({ id }: ObservationComponent) =>
          !before.components.some((component) => component.id === id);
        if (editComponents.some(isAdded) && refuseWithoutDurationType(currentTarget)) return false;
        const after = { components: editComponents, trials: editTrials };
        // A rejection skips every step below, which is why the edits survive it. The trials that
        // come back, not the edited ones, are shown afterwards.
        const trials = await enqueueDataCollectionWrite(() =>
          saveObservationEdits({ owner, target: currentTarget, before, after }),
        );
        useSessionsStore.getState().handInAgain(owner.sessionId);
        // Other edits may have begun meanwhile.
        if (store.getState().originalEditSnapshot === originalEditSnapshot) store.setState(NO_EDITS);
        // Another session is loaded by now: the save stands, but the list and the target on screen
        // are not its own.
        if (store.getState().encounterServiceId !== owner.sessionId) return true;
        showSavedData(store, currentTarget, { components: editComponents, trials });
        // A sync may have brought other data since the target was opened.
        if (!isTaskAnalysis(currentTarget)) {
          await showStoredData(store, owner.sessionId, currentTarget.id);
        }
        return true;
      }),
  };
}

/**
 * The keys must stay those of `ObservationData`, because `saveEdits` parses this text back into
 * one.
 */
const snapshotOf = (store: DataCollectionStore): string => {
  const { editComponents: components, editTrials: trials } = store.getState();
  return JSON.stringify({ components, trials });
};

/**
 * Makes copies, so the components shown outside edit mode are not changed.
 */
const numbered = (components: readonly ObservationComponent[]): ObservationComponent[] =>
  components.map((component, index) => ({ ...component, sequence: index + 1 }));

function showSavedData(
  store: DataCollectionStore,
  target: TargetListItem,
  { components, trials }: ObservationData,
): void {
  const hasTrials = isTaskAnalysis(target);
  // The components of a task analysis are the answers of its trials, and go with them.
  const answerIds = new Set(trials.flatMap(({ steps }) => steps.map(({ id }) => id)));
  // For a task analysis this drops the answers of removed trials; other targets keep all their
  // components. Both lists are turned back to the order of the display fields, newest or highest
  // first.
  const currentComponents = components.filter(({ id }) => !hasTrials || answerIds.has(id)).toReversed();
  const currentTrials = trials.toSorted((first, second) => second.trialNumber - first.trialNumber);
  const hasObservations = currentComponents.length + trials.length > 0;
  // A confirmed zero lasts only while no data are left. One added component ends it, and the
  // totals are used instead.
  const confirmedZero = !hasObservations && target.confirmedZero === true;
  const totals = hasTrials
    ? totalsFromTrials(target, currentTrials)
    : totalsFromComponents(target, currentComponents);
  const summary = confirmedZero
    ? confirmedZeroSummary(target)
    : { ...totals, hasObservations, confirmedZero };
  setListRowSummary(store, target.id, summary);
  // The target may have been closed during the save; then only its row is updated.
  const open = findOpenTarget(store, target.id);
  if (open) store.setState({ currentComponents, currentTrials, currentTarget: { ...open, ...summary } });
}
