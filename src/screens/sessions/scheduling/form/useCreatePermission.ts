/*
 * Asks the permission service whether the chosen learner can be scheduled on the chosen day, and
 * holds the answer as React state. Each change of an input or of the database's readiness starts
 * the question again and drops the answer to the one before. While an input is missing nothing is
 * asked, and the result is neither checking nor refused.
 */
import { useEffect, useState } from 'react';
import { useDatabaseReady } from '../../../../components/hooks/useDatabaseReady';
import {
  checkSessionCreatePermission,
  type PermissionResult,
} from '../../../../services/sessions/editing/sessionPermissionsService';
import { formatDateKey } from '../../../../shared/time/calendarDates';
import { log } from './formLog';
import type { FormValues } from './formValues';

export interface CreatePermission {
  /** Null while there is no answer. */
  readonly permission: PermissionResult | null;
  readonly isChecking: boolean;
}

const UNASKED: CreatePermission = { permission: null, isChecking: false };

/** Whether the user may schedule the chosen learner on the chosen day. What was held there takes no assignment any more. */
export function useCreatePermission(
  { date, learner }: FormValues,
  userId: string | null,
  wasHeldThere: boolean,
): CreatePermission {
  const isReady = useDatabaseReady();
  const [answer, setAnswer] = useState(UNASKED);
  const day = date && formatDateKey(date);
  const episodeOfCareId = learner?.episodeOfCareId;

  useEffect(() => {
    const isAsked = day && episodeOfCareId && userId;
    setAnswer(isAsked ? { permission: null, isChecking: true } : UNASKED);
    // With the database closed the state stays at checking; its opening changes isReady, which
    // runs the effect again.
    if (!isAsked || !isReady) return undefined;
    let isCurrent = true;
    const settle = (permission: PermissionResult | null) => {
      if (isCurrent) setAnswer({ permission, isChecking: false });
    };
    // Without a day the service judges the learner alone.
    checkSessionCreatePermission(userId, episodeOfCareId, wasHeldThere ? null : day).then(settle, (error) => {
      log.warn('Failed to check session permissions:', error);
      settle(null);
    });
    return () => {
      isCurrent = false;
    };
  }, [day, episodeOfCareId, userId, wasHeldThere, isReady]);
  return answer;
}
