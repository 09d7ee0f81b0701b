// One objective of a behaviour with its configuration. Both are read anew each time the screen comes to the front, and after
// a sync; only the first time shows that it loads.
import { type RouteProp, useFocusEffect, useRoute } from '@react-navigation/native';
import { useCallback, useState } from 'react';
import { useInFront } from '../../../components/hooks/useInFront';
import { useOnSyncLanded } from '../../../components/hooks/useOnSyncLanded';
import { toLoggableError } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { loadObjective, type ObjectiveRecord } from '../../../queries/carePlan/objectives';
import { listTargetProviders } from '../../../queries/targets/targetProviders';
import type { StudentsParams } from '../../../routes/routes';
import {
  type BehaviorGoalDetail,
  getBehaviorGoalDetail,
} from '../../../services/behaviors/behaviorObjectives';
import type { MeasureForm } from '../../../shared/measures/Measure';
import { goalStatusFromLifecycle } from '../../../shared/targets/goalStatus';
import { useNewestRun } from '../../carePlan/useNewestRun';
import { isObjectiveConfigured } from '../configuration/objectiveConfiguration';

export type ObjectiveTab = 'history' | 'configuration';

export interface Objective extends ObjectiveRecord {
  readonly formOfMeasure: MeasureForm;
  readonly normalisedStatus: string;
}

export interface ShownConfiguration extends BehaviorGoalDetail {
  /** Names. */
  readonly assignedProviders: readonly string[];
}

/**
 * The flags tell apart what a null `value` means: still loading, failed, or, with both flags
 * false, read and not found. After a failed read `value` can still hold the earlier answer.
 */
interface Loaded<Value> {
  readonly value: Value | null;
  readonly isLoading: boolean;
  readonly hasFailed: boolean;
}

/**
 * Only this first state has `isLoading` true. No later step sets it again, so reading anew leaves
 * the old content on screen.
 */
const NOT_LOADED = { value: null, isLoading: true, hasFailed: false };
const FUTURE_STATUSES: readonly string[] = ['future', 'future-unconfigured'];
const log = logger.child('ObjectiveDetailsScreen');

export function useObjective() {
  const {
    objectiveId,
    patientName,
    scrollToAbcObservations = false,
  } = useRoute<RouteProp<StudentsParams, 'ObjectiveDetails'>>().params;
  const [tab, setTab] = useState<ObjectiveTab>('history');

  // A change of either parameter makes a new function, and that alone makes `useReadInFront` read
  // again.
  const readObjective = useCallback(async (): Promise<Objective | null> => {
    const found = await loadObjective(objectiveId);
    return found && toObjective(found, patientName);
  }, [objectiveId, patientName]);
  // Goes to `useReadInFront` as `onAppear`, so a read after a sync doesn't pull the user away from
  // the tab they chose.
  const showObjective = useCallback(
    (found: Objective | null) => {
      // There is no history worth opening on yet, unless somebody comes for what was observed.
      const isFuture = found !== null && FUTURE_STATUSES.includes(found.normalisedStatus);
      if (isFuture && !scrollToAbcObservations) setTab('configuration');
    },
    [scrollToAbcObservations],
  );
  const [objective, setObjective, readObjectiveAgain] = useReadInFront(
    readObjective,
    'Failed to load the objective',
    showObjective,
  );

  const readConfiguration = useCallback(async (): Promise<ShownConfiguration | null> => {
    const detail = await getBehaviorGoalDetail(objectiveId);
    if (!detail) return null;
    // Null and empty names are dropped by the flattening and repeated ones by the Set: 'A', null,
    // 'B', 'A' becomes 'A', 'B'.
    const names = (await listTargetProviders(objectiveId)).flatMap(({ name }) => name || []);
    return { ...detail, assignedProviders: [...new Set(names)] };
  }, [objectiveId]);
  const [configuration] = useReadInFront(readConfiguration, 'Failed to load the objective configuration');

  return {
    objective: objective.value,
    isLoading: objective.isLoading,
    hasFailed: objective.hasFailed,
    readAgain: readObjectiveAgain,
    configuration,
    status: effectiveStatus(objective.value, configuration.value),
    tab,
    setTab,
    /** Shown at once, without reading the objective again. */
    setLifecycleStatus: (lifecycleStatus: string) =>
      setObjective((current) => current && withPhase(current, lifecycleStatus)),
  };
}

/** Keeps what was read before when a read fails. An answer that comes after the screen was left is dropped. */
function useReadInFront<Value>(
  read: () => Promise<Value | null>,
  failureMessage: string,
  /** Once for each time that the screen comes to the front. */
  onAppear?: (value: Value | null) => void,
) {
  // `read` and `onAppear` must keep their identity between renders. A new one makes a new `show`,
  // which runs the focus effect again; as each read sets state and so renders, an inline function
  // would read without end.
  const [loaded, setLoaded] = useState<Loaded<Value>>(NOT_LOADED);
  const startRun = useNewestRun();
  const show = useCallback(
    async (isAppearing: boolean) => {
      // The run is taken before the wait. If another read starts meanwhile, `isNewest` turns false
      // and the older answer can't overwrite the newer one.
      const isNewest = startRun();
      try {
        const value = await read();
        if (!isNewest()) return;
        setLoaded({ value, isLoading: false, hasFailed: false });
        if (isAppearing) onAppear?.(value);
      } catch (error) {
        log.error(failureMessage, toLoggableError(error));
        // Every failure is logged, but only the newest read may mark the state as failed. The
        // value from before stays beside the flag.
        if (isNewest()) setLoaded(({ value }) => ({ value, isLoading: false, hasFailed: true }));
      }
    },
    [read, failureMessage, onAppear, startRun],
  );
  useFocusEffect(
    useCallback(() => {
      void show(true);
      // Starts a run that reads nothing, which makes a read still under way outdated when the
      // screen loses focus.
      return () => void startRun();
    }, [show, startRun]),
  );
  useOnSyncLanded(() => void show(false), useInFront(), loaded.hasFailed);
  // Changes only the value and leaves the flags. It works on the current state, so it needs no
  // dependencies and stays the same function.
  const change = useCallback(
    (update: (value: Value | null) => Value | null) =>
      setLoaded((current) => ({ ...current, value: update(current.value) })),
    [],
  );
  // Counts as an appearance, so `onAppear` runs and may choose the tab again.
  const readAgain = useCallback(() => show(true), [show]);
  return [loaded, change, readAgain] as const;
}

/**
 * A patient name from the route wins over the record's unless it is null or undefined. For the
 * form of measure an empty text also counts as missing and becomes 'duration'.
 */
function toObjective(record: ObjectiveRecord, patientName: string | undefined): Objective {
  return {
    ...record,
    patientName: patientName ?? record.patientName,
    formOfMeasure: record.formOfMeasure || 'duration',
    normalisedStatus: goalStatusFromLifecycle(record.lifecycleStatus, record.achievementStatusId),
  };
}

/**
 * The achievement status belonged to the former phase, so it is cleared and the status follows
 * from the lifecycle status alone. The original object stays unchanged.
 */
const withPhase = (objective: Objective, lifecycleStatus: string): Objective => ({
  ...objective,
  lifecycleStatus,
  achievementStatusId: null,
  normalisedStatus: goalStatusFromLifecycle(lifecycleStatus),
});

/** An objective whose settings are incomplete is shown so, whatever its phase. */
function effectiveStatus(
  objective: Objective | null,
  configuration: ShownConfiguration | null,
): string | undefined {
  // Until both reads have answered, the objective's own status is given, or undefined without an
  // objective. 'future-unconfigured' can therefore replace it a moment later, when the
  // configuration arrives.
  if (!objective || !configuration) return objective?.normalisedStatus;
  // The objective's form of measure overrides the one in the configuration, so the check uses the
  // same value, with its default, as the rest of the screen.
  const settings = { ...configuration, formOfMeasure: objective.formOfMeasure };
  return isObjectiveConfigured(settings, configuration.providerCount)
    ? objective.normalisedStatus
    : 'future-unconfigured';
}
