// Leads through the behaviours without data: shows them, records what the clinician says, and ends the session when that was
// asked for. Without such behaviours it goes on by itself.
import { useFocusEffect } from '@react-navigation/native';
import { useCallback, useEffect, useRef, useState } from 'react';
import { Alert } from 'react-native';
import { useIsOpen } from '../../../components/hooks/useIsOpen';
import { useLocationRetryToast } from '../../../components/hooks/useLocationRetryToast';
import { logger } from '../../../ground/logger/logger';
import { refusedWriteMessage } from '../../../ground/platform/CommandAdmissionClosedError';
import type { ConfirmZeroBehaviorsParams } from '../../../routes/routes';
import { useDataCollectionStore } from '../../../stores/observations/useDataCollectionStore';
import { useSessionsStore } from '../../../stores/sessions/useSessionsStore';
import {
  readSessionTargetList,
  useSessionTargetList,
} from '../../sessions/details/observations/sessionTargetList';
import { returnToSession, type SessionStepNavigation } from '../returnToSession';
import { endConfirmedSession } from './endConfirmedSession';
import { readTargetsAgain, recordZeroBehaviors, takeBackChanged } from './recordZeroBehaviors';
import { nextZeroBehaviorRows, type ZeroBehaviorRow } from './zeroBehaviorRows';

export interface ZeroBehaviors {
  /** Null until they are known. */
  readonly rows: readonly ZeroBehaviorRow[] | null;
  readonly isSaving: boolean;
  readonly setValue: (id: string, value: number) => void;
  readonly confirm: () => Promise<void>;
}

const NOT_SAVED_TEXT = 'Not everything could be saved. What you entered is still here. Please try again.';
const NOT_ENDED_TEXT = `Your session has not ended yet. ${NOT_SAVED_TEXT}`;

const log = logger.child('ConfirmZeroBehaviorsScreen');

export function useZeroBehaviors(
  params: ConfirmZeroBehaviorsParams,
  navigation: SessionStepNavigation,
): ZeroBehaviors {
  const { encounterAssignmentId: sessionId, endsSession, startSessionAfter } = params;
  const list = useSessionTargetList(sessionId);
  const onLocationFailure = useLocationRetryToast();
  const [rows, setRows] = useState<readonly ZeroBehaviorRow[] | null>(null);
  const [isSaving, setIsSaving] = useState(false);
  /** Set for good once the clinician confirms, or the screen goes on by itself. */
  const isDecided = useRef(false);
  const lastAttempt = useRef<readonly ZeroBehaviorRow[]>([]);

  const isOpen = useIsOpen();
  const leave = () => {
    if (!isOpen()) return;
    returnToSession(navigation, sessionId, endsSession ? { initialTab: 'general' } : { leaveOnReturn: true });
  };
  const endWhenAsked = async () => {
    if (endsSession) await endConfirmedSession(params, onLocationFailure);
  };
  const leaveUnended = () => {
    log.note("Confirm-zero: this session's targets did not load; leaving without ending");
    if (!endsSession) leave();
    else if (isOpen()) navigation.goBack();
  };
  const leaveWithoutRows = async () => {
    await endWhenAsked().catch((error) => log.warn('Ending with no unconfirmed zeros failed', error));
    leave();
  };

  // The store holds one session: another tab may have opened one meanwhile.
  useFocusEffect(
    useCallback(() => {
      const status = useSessionsStore.getState().getSessionById(sessionId)?.status;
      void useDataCollectionStore.getState().loadTargetsForSession(sessionId, status);
    }, [sessionId]),
  );

  // biome-ignore lint/correctness/useExhaustiveDependencies: only news of the list decide
  useEffect(() => {
    // The load may have begun after this render.
    const { isLoading, hasFailed, listItems, targets } = readSessionTargetList(sessionId);
    if (isDecided.current || isLoading) return;
    // With another session to start, this one ends all the same: two would run. Its zeros can be confirmed afterwards.
    if (hasFailed && listItems.length === 0 && !startSessionAfter) {
      isDecided.current = true;
      leaveUnended();
      return;
    }
    const next = nextZeroBehaviorRows(rows, targets);
    setRows(next);
    if (next.length > 0) return;
    isDecided.current = true;
    void leaveWithoutRows();
  }, [sessionId, list]);

  const confirm = async () => {
    if (!rows || isSaving) return;
    isDecided.current = true;
    setIsSaving(true);
    try {
      await readTargetsAgain(sessionId);
      await takeBackChanged(sessionId, rows, lastAttempt.current);
      lastAttempt.current = rows;
      await recordZeroBehaviors(sessionId, rows);
      await endWhenAsked();
      leave();
    } catch (error) {
      log.warn('Confirm zero behaviors / end session failed', error);
      Alert.alert(
        'Issue Saving Session',
        refusedWriteMessage(error) ?? (endsSession ? NOT_ENDED_TEXT : NOT_SAVED_TEXT),
      );
    } finally {
      setIsSaving(false);
    }
  };
  // The rows stay while the list is read again: somebody may be turning a picker.
  const isShown = rows !== null && rows.length > 0 && (isSaving || !list.isUnavailable);
  return {
    rows: isShown ? rows : null,
    isSaving,
    setValue: (id, value) =>
      setRows((latest) => latest?.map((row) => (row.id === id ? { ...row, value } : row)) ?? null),
    confirm,
  };
}
