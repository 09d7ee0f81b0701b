// Reads the target list of a goal.
import { type RouteProp, useRoute } from '@react-navigation/native';
import { useCallback, useState } from 'react';
import { useReloadableQuery } from '../../../components/hooks/useReloadableQuery';
import { useFocusReturn } from '../../../components/page/useFocusReturn';
import { SYSTEM_CONTACT_ID } from '../../../config/clinicalIds';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import {
  fetchTargetsForGoal,
  listLibraryTargetDefinitions,
  listPatientTargetsForDefinition,
} from '../../../queries/targets/targetDefinitions';
import type { StudentsParams } from '../../../routes/routes';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { useNewestRun } from '../useNewestRun';
import { mergeTargetRows, type TargetListItem } from './targetListItems';

interface LoadedTargets {
  readonly rows: readonly TargetListItem[];
  /** The system library has targets for the goal. */
  readonly hasLibrary: boolean;
  readonly error: string | null;
}

const NOTHING: LoadedTargets = { rows: [], hasLibrary: false, error: null };
const log = logger.child('TargetsScreen');

export type TargetList = ReturnType<typeof useTargetList>;

export function useTargetList() {
  const { goalId, goalDefinitionId, carePlanId, episodeOfCareId } =
    useRoute<RouteProp<StudentsParams, 'Targets'>>().params;
  const userId = useAuthStore((state) => state.userId) ?? '';
  const [loaded, setLoaded] = useState(NOTHING);
  const startRun = useNewestRun();

  const load = useCallback(async () => {
    const isNewest = startRun();
    const lookupId = goalDefinitionId ?? goalId ?? '';
    try {
      const [ownTargets, learnerTargets, hasLibrary] = await Promise.all([
        fetchTargetsForGoal(lookupId, userId),
        listPatientTargetsForDefinition(carePlanId, lookupId, lookupId, episodeOfCareId),
        goalDefinitionId ? hasSystemTargets(goalDefinitionId) : false,
      ]);
      log.info('fetchTargetsForGoal returned', { lookupId, goalId, count: ownTargets.length });
      const rows = mergeTargetRows(ownTargets, learnerTargets);
      if (isNewest()) setLoaded({ rows, hasLibrary, error: null });
    } catch (error) {
      log.error('fetchTargetsForGoal failed', { error });
      if (isNewest()) setLoaded({ ...NOTHING, error: errorMessage(error) });
    }
  }, [goalId, goalDefinitionId, carePlanId, episodeOfCareId, userId, startRun]);
  const { isLoading } = useReloadableQuery(load);
  useFocusReturn(() => void load());

  const changeRows = useCallback((change: (rows: readonly TargetListItem[]) => readonly TargetListItem[]) => {
    setLoaded((current) => ({ ...current, rows: change(current.rows) }));
  }, []);
  return { ...loaded, isLoading, changeRows, userId };
}

async function hasSystemTargets(goalDefinitionId: string): Promise<boolean> {
  try {
    return (await listLibraryTargetDefinitions(goalDefinitionId, SYSTEM_CONTACT_ID)).length > 0;
  } catch (error) {
    log.warn('system target library probe failed', { error });
    return false;
  }
}
