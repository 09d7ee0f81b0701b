// On the desktop, the head of the session above the list of its targets and the open one.
import { memo } from 'react';
import { Button } from '../../../components/buttons/Button';
import { StatusChip } from '../../../components/display/StatusChip';
import { DesktopPageToolbar } from '../../../components/headers/DesktopPageToolbar';
import { getSessionStatusColor, getSessionStatusLabel } from '../../../components/icons/sessionStatusDisplay';
import { isAwaitingValidation } from '../../../services/sessions/status/sessionStatusRules';
import type { CollectedSession } from './useCollectedSession';

/**
 * Both picked fields can be null, and the chip is drawn only when neither is.
 */
export interface SessionToolbarProps extends Pick<CollectedSession, 'session' | 'displayStatus'> {
  /**
   * Decides only whether the end button is drawn. Going back stays possible either way.
   */
  readonly canEnd: boolean;
  /** Goes back to the session; `endsSession` ends it there. */
  readonly onOpenSession: (endsSession: boolean) => void;
}

/**
 * The memo compares props shallowly, so a caller that passes a new onOpenSession on each drawing
 * gets no benefit from it. The toolbar changes no session itself: both buttons call the same
 * function, back with false and the end button with true.
 */
export const SessionToolbar = memo(function SessionToolbar(props: SessionToolbarProps) {
  const { session, displayStatus, canEnd, onOpenSession } = props;
  return (
    <DesktopPageToolbar
      title="Session Details"
      onBack={() => onOpenSession(false)}
      chip={
        session && displayStatus ? (
          <StatusChip
            label={getSessionStatusLabel(displayStatus)}
            accent={getSessionStatusColor(displayStatus)}
            busy={isAwaitingValidation(displayStatus, session.validationStatus)}
          />
        ) : null
      }
      actions={
        canEnd ? (
          <Button
            label="End Session"
            variant="primary"
            testID="data-collection-end-session"
            onPress={() => onOpenSession(true)}
          />
        ) : null
      }
    />
  );
});
