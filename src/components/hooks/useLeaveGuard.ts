// Guards a screen with unsaved work: every way of leaving it is held and handed to the caller, who asks the user.
// Leaving through the returned function, after a save, asks nothing. Where several parts of a screen are guarded, one asks.
import { type NavigationAction, useNavigation, usePreventRemove } from '@react-navigation/native';
import { useCallback, useEffect, useState } from 'react';
import { holdUnsavedForm } from '../../ground/platform/unsavedForms';
import { useBusyHold } from './useBusyHold';

export interface LeaveGuardOptions {
  /** Leaves the navigator that holds the screen's own. */
  readonly leaveParent?: boolean;
}

/** `proceed` performs the held navigation. */
export type LeaveAttemptHandler = (proceed: () => void, action: NavigationAction) => void;

const heldActions = new WeakSet<NavigationAction>();

export function useLeaveGuard(
  isDirty: boolean,
  onAttempt: LeaveAttemptHandler,
  { leaveParent = false }: LeaveGuardOptions = {},
): () => void {
  const navigation = useNavigation();
  const [leaveCount, setLeaveCount] = useState(0);

  usePreventRemove(isDirty && leaveCount === 0, ({ data: { action } }) => {
    if (heldActions.has(action)) return;
    heldActions.add(action);
    onAttempt(() => navigation.dispatch(action), action);
  });
  useBusyHold(isDirty);
  useEffect(() => (isDirty ? holdUnsavedForm() : undefined), [isDirty]);

  // Only after the render that lifts the guard; one step back for each call.
  useEffect(() => {
    if (leaveCount > 0) ((leaveParent && navigation.getParent()) || navigation).goBack();
  }, [leaveCount, leaveParent, navigation]);

  return useCallback(() => setLeaveCount((count) => count + 1), []);
}
