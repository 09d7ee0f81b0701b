// Reads the target list of a goal.
import { type RouteProp, useRoute } from '@react-navigation/native';
import { useCallback, useState } from 'react';
import { useFollowStoredData } from '../../../components/hooks/useFollowStoredData';
import { useReloadableQuery } from '../../../components/hooks/useReloadableQuery';
import { SYSTEM_CONTACT_ID } from '../../../config/clinicalIds';
import { logger } from '../../../ground/logger/logger';
import {
  fetchTargetsForGoal,
  listLibraryTargetDefinitions,
  listPatientTargetsForDefinition,
} from '../../../queries/targets/targetDefinitions';
import type { StudentsParams } from '../../../routes/routes';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { type GoalTargetItem, mergeTargetRows } from './targetListItems';

/**
 * Kept as one state, so that the rows and the library flag always stem from the same load.
 */
interface LoadedTargets {
  readonly rows: readonly GoalTargetItem[];
  /** The system library has targets for the goal. */
  readonly hasLibrary: boolean;
}

/**
 * A constant outside the hook, so that rows keeps its identity from render to render until
 * something is loaded.
 */
const NOTHING: LoadedTargets = { rows: [], hasLibrary: false };
const FAILURE = { name: 'TargetsScreen', message: 'fetchTargetsForGoal failed' };
const log = logger.child(FAILURE.name);

export type TargetList = ReturnType<typeof useTargetList>;

export function useTargetList() {
  const { goalId, goalDefinitionId, carePlanId, episodeOfCareId } =
    useRoute<RouteProp<StudentsParams, 'Targets'>>().params;
  const userId = useAuthStore((state) => state.userId) ?? '';
  // Null until a first load succeeds. A later failure doesn't set it back, so the rows already
  // read stay on screen.
  const [loaded, setLoaded] = useState<LoadedTargets | null>(null);

  const load = useCallback(
    async (isNewest: () => boolean) => {
      const lookupId = goalDefinitionId ?? goalId ?? '';
      // The three reads run side by side. If either target list fails, the whole load fails; the
      // library check answers false instead.
      const [ownTargets, learnerTargets, hasLibrary] = await Promise.all([
        fetchTargetsForGoal(lookupId, userId),
        listPatientTargetsForDefinition(carePlanId, lookupId, lookupId, episodeOfCareId),
        goalDefinitionId ? hasSystemLibrary(goalDefinitionId) : false,
      ]);
      const rows = mergeTargetRows(ownTargets, learnerTargets);
      // Asked after the waiting, not before: a slow answer for an earlier goal or user must not
      // replace a newer one.
      if (isNewest()) setLoaded({ rows, hasLibrary });
    },
    [goalId, goalDefinitionId, carePlanId, episodeOfCareId, userId],
  );
  const { isLoading, hasFailed, readAgain } = useReloadableQuery(load, { failure: FAILURE });
  useFollowStoredData(() => void readAgain());

  // Works on the newest rows, so several changes in a row don't overwrite each other. Before the
  // first load there is nothing to change, and the state stays null. The changes are to the list
  // in memory; callers do their own writing.
  const changeRows = useCallback((change: (rows: readonly GoalTargetItem[]) => readonly GoalTargetItem[]) => {
    setLoaded((current) => current && { ...current, rows: change(current.rows) });
  }, []);
  // With earlier rows at hand a failed reload leaves isUnknown false; it is true only when no read
  // has succeeded yet.
  return {
    ...(loaded ?? NOTHING),
    isLoading,
    /** Nobody knows whether there are targets. */
    isUnknown: hasFailed && loaded === null,
    readAgain,
    ...{ changeRows, userId },
  };
}

/** The list can do without the way to it. */
async function hasSystemLibrary(goalDefinitionId: string): Promise<boolean> {
  // The await stands inside the try so that a rejection is caught here. Let through, it would fail
  // the Promise.all in load and take the target rows with it.
  try {
    return (await listLibraryTargetDefinitions(goalDefinitionId, SYSTEM_CONTACT_ID)).length > 0;
  } catch (error) {
    log.warn('system target library probe failed', error);
    return false;
  }
}
