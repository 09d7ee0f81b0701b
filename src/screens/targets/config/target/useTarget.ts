// A target with its history, its configuration and its rules, read together, and again after each change of them.
import { type RouteProp, useNavigation, useRoute } from '@react-navigation/native';
import { useCallback, useEffect, useState } from 'react';
import type { TaskAnalysisGraphData } from '../../../../components/charts/stepSeries';
import { useEventCallback } from '../../../../components/hooks/useEventCallback';
import { useFeatureFlagRevision } from '../../../../components/hooks/useFeatureFlagRevision';
import { useInFront } from '../../../../components/hooks/useInFront';
import { useReloadableQuery } from '../../../../components/hooks/useReloadableQuery';
import { useFocusReturn } from '../../../../components/page/useFocusReturn';
import { featureFlagService } from '../../../../ground/flags/featureFlagService';
import { logger } from '../../../../ground/logger/logger';
import type { HistoryItem } from '../../../../queries/targets/historyItem';
import type { TargetDataState } from '../../../../queries/targets/missingData';
import { loadTargetConfigurationForm } from '../../../../queries/targets/targetConfigurationForm';
import { loadTargetDataState, loadTargetHistoryItems } from '../../../../queries/targets/targetHistory';
import type { StudentsParams } from '../../../../routes/routes';
import { subscribeDataPointReverts } from '../../../../services/sync/status/syncNotices';
import { loadPhaseProgressionConfig } from '../../../../services/targets/phases/phaseRuleStorage';
import { loadStepRules } from '../../../../services/targets/steps/stepRuleStorage';
import { idsEqual } from '../../../../shared/ids/idsEqual';
import { fieldVisibilityForMeasureType } from '../../../../shared/targets/measureFields';
import { useAuthStore } from '../../../../stores/auth/useAuthStore';
import type { CarePlanNavigation } from '../../../carePlan/CarePlanNavigation';
import { useNewestRun } from '../../../carePlan/useNewestRun';
import { loadTaskAnalysisGraphData } from '../history/taskAnalysisGraph';
import type { SavedTarget } from './targetEdits';

export interface LoadedTarget extends SavedTarget {
  /** Newest first. */
  readonly historyItems: readonly HistoryItem[];
  readonly dataState: TargetDataState;
  /** Only of a task analysis. */
  readonly graph: TaskAnalysisGraphData | null;
}

const log = logger.child('TargetConfigurationScreen');

/**
 * One load serves every occasion: the query hook, also after a sync, a refresh asked for by the
 * route, the return of focus, a reverted data point, and the caller through reload. These can
 * overlap, so each load is a numbered run of sorts, and only the newest may set state.
 */
export function useTarget() {
  useFeatureFlagRevision();
  const { targetId, historyRefreshNeeded } =
    useRoute<RouteProp<StudentsParams, 'TargetConfiguration'>>().params;
  const navigation = useNavigation<CarePlanNavigation>();
  const userId = useAuthStore((state) => state.userId);
  // Null while target comments are switched off, and the history is then read for no reader. As
  // load depends on it, a change of user or flag makes a new load.
  const readerId = featureFlagService.isEnabled('enableTargetComments') ? userId : null;
  const [target, setTarget] = useState<LoadedTarget | null>(null);
  const [hasFailed, setHasFailed] = useState(false);
  const startRun = useNewestRun();

  /** What was read before stays when it can't be read again. */
  const load = useCallback(async () => {
    const isNewest = startRun();
    try {
      const read = await readTarget(targetId, readerId);
      // An older run that ends late is dropped; otherwise it could put an outdated target over a
      // newer one.
      if (!isNewest()) return;
      // Null when no form was found for the id. That counts as read and not as failed, so callers
      // have to tell the two apart by hasFailed.
      setTarget(read);
      setHasFailed(false);
    } catch (error) {
      log.error('Failed to load the target', error);
      // The error is logged for an older run too, but only the newest one may report a failure.
      if (isNewest()) setHasFailed(true);
    }
  }, [targetId, readerId, startRun]);
  const { isLoading } = useReloadableQuery(load, {
    refetchOnSyncComplete: true,
    refetchEnabled: useInFront(),
  });

  useEffect(() => {
    if (!historyRefreshNeeded) return;
    // Cleared at once, so that one request leads to one load and a later run of this effect finds
    // nothing to do.
    navigation.setParams({ historyRefreshNeeded: undefined });
    void load();
  }, [historyRefreshNeeded, navigation, load]);
  // A session may have recorded data meanwhile.
  useFocusReturn(() => {
    // With the param set, the effect above already loads, and the target would be read twice.
    if (!historyRefreshNeeded) void load();
  });
  const reloadReverted = useEventCallback((observationId: string) => {
    // A revert matters only if its observation is among the items read; before the first read
    // there are none, and nothing is loaded.
    if (target?.historyItems.some(({ id }) => idsEqual(id, observationId))) void load();
  });
  useEffect(() => subscribeDataPointReverts(reloadReverted), [reloadReverted]);
  // Loading is reported only until there is a target, so later reads go on behind what is shown.
  // After a failed reload, hasFailed is true while the former target is still there.
  return { target, isLoading: isLoading && !target, hasFailed, reload: load };
}

async function readTarget(targetId: string, readerId: string | null): Promise<LoadedTarget | null> {
  // None of these needs another's result, so they run side by side. If one fails, the whole read
  // fails, and a target is never put together from parts.
  const [form, historyItems, progression, stepRules] = await Promise.all([
    loadTargetConfigurationForm(targetId),
    loadTargetHistoryItems(targetId, { userId: readerId }),
    loadPhaseProgressionConfig({ kind: 'target', targetId }),
    loadStepRules(targetId),
  ]);
  if (!form) return null;
  // Waits for the history items, as it is worked out from them.
  const dataState = await loadTargetDataState(targetId, historyItems);
  const { showSteps } = fieldVisibilityForMeasureType(form.formOfMeasure);
  // Read only for a measure that shows steps, which is known once the form is there; for others no
  // query is made and the graph is null.
  const graph = showSteps ? await loadTaskAnalysisGraphData(targetId) : null;
  return { form, historyItems, dataState, progression, stepRules, graph };
}
