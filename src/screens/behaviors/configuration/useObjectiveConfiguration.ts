// Reads the configuration of a behaviour objective once: a sync that lands meanwhile must not overwrite what the user edits.
import { type RouteProp, useRoute } from '@react-navigation/native';
import { useCallback, useState } from 'react';
import { useReloadableQuery } from '../../../components/hooks/useReloadableQuery';
import { logger } from '../../../ground/logger/logger';
import { loadTargetDataState } from '../../../queries/targets/targetHistory';
import {
  fetchEpisodeOfCareProvidersForTarget,
  listTargetProviders,
  type ProviderOption,
} from '../../../queries/targets/targetProviders';
import type { StudentsParams } from '../../../routes/routes';
import { getBehaviorGoalDetail } from '../../../services/behaviors/behaviorObjectives';
import type { ObjectiveConfiguration } from './objectiveConfiguration';

/**
 * Loads an objective's configuration and the providers to choose from. The configuration is put
 * together from the goal's detail, its assigned providers and its data state; if one of these
 * reads throws, the error reaches the query. The list of providers to choose from is less vital:
 * its failure is only logged, and it can be read again on its own.
 */
const FAILURE = {
  name: 'BehaviorConfigurationScreen',
  message: 'Failed to load behavior configuration',
};
const log = logger.child(FAILURE.name);

export function useObjectiveConfiguration() {
  // The route calls it behaviorId, but the id is that of the objective.
  const objectiveId = useRoute<RouteProp<StudentsParams, 'BehaviorConfiguration'>>().params.behaviorId;
  /** Null until it was read, and when there is none. */
  const [saved, setSaved] = useState<ObjectiveConfiguration | null>(null);
  const [providers, setProviders] = useState<readonly ProviderOption[]>([]);

  // Stays the same function while the objective does, and so does load, which depends on it.
  const loadProviders = useCallback(
    async (failureMessage: string) => {
      try {
        setProviders(await fetchEpisodeOfCareProvidersForTarget(objectiveId));
      } catch (provErr) {
        // Not rethrown, so the configuration still appears; providers keeps what it held before,
        // which is an empty list at first.
        log.warn(failureMessage, { behaviorId: objectiveId, provErr });
      }
    },
    [objectiveId],
  );
  const load = useCallback(async () => {
    const configuration = await readConfiguration(objectiveId);
    // A missing objective is no failure: load finishes normally and saved becomes null.
    if (!configuration) log.warn('Goal not found for behavior config', { behaviorId: objectiveId });
    else await loadProviders('fetchEpisodeOfCareProvidersForTarget failed');
    // Set after the providers were tried, so that the configuration doesn't show up ahead of them.
    setSaved(configuration);
  }, [objectiveId, loadProviders]);
  const { isLoading, hasFailed, readAgain } = useReloadableQuery(load, { failure: FAILURE });
  return {
    objectiveId,
    saved,
    isLoading,
    hasFailed,
    readAgain,
    providers,
    retryProviders: () => void loadProviders('fetchEpisodeOfCareProvidersForTarget retry failed'),
  };
}

async function readConfiguration(objectiveId: string): Promise<ObjectiveConfiguration | null> {
  const detail = await getBehaviorGoalDetail(objectiveId);
  if (!detail) return null;
  // Ids and names come from this one list, so the same index means the same person: members a/Ann
  // and b/Ben give the ids a, b and the names Ann, Ben.
  const members = await listTargetProviders(objectiveId);
  return {
    ...detail,
    assignedProviderIds: members.map(({ id }) => id),
    assignedProviderNames: members.map(({ name }) => name),
    ...(await loadTargetDataState(objectiveId)),
  };
}
