// Why the session is canceled, declined or incomplete, and the way out where there is one.
import { StyleSheet, Text } from 'react-native';
import { SmallButton } from '../../../../components/buttons/SmallButton';
import { Spinner } from '../../../../components/display/Spinner';
import { usePalette } from '../../../../components/hooks/usePalette';
import { spacing, typography } from '../../../../ground/theme/themeTokens';
import {
  statusReasonText,
  withAssistanceSentence,
} from '../../../../services/sessions/status/sessionStatusTexts';
import { onlineValidationStatusService } from '../../../../services/sessions/validation/OnlineValidationStatusService';
import { useSessionsStore } from '../../../../stores/sessions/useSessionsStore';
import type { SessionFacts } from '../useSessionFacts';
import { Card } from './Card';

export interface StatusReasonCardProps {
  readonly facts: SessionFacts;
  readonly hasPrimaryAction: boolean;
}

/**
 * Whether there is a card depends on the reason text alone. Without one nothing is drawn, not even
 * the Reschedule button.
 */
export function StatusReasonCard({ facts, hasPrimaryAction }: StatusReasonCardProps) {
  const { session, displayStatus, isOwner, settings } = facts;
  const { id, cancellationReason, declinedReason, incompleteReason } = session;
  const palette = usePalette();
  const reason = statusReasonText(displayStatus, cancellationReason, declinedReason, incompleteReason);
  // Has to stay below usePalette, since hooks must run on every render.
  if (!reason) return null;
  const isDeclined = displayStatus === 'declined';
  // Tells that a better reason may still arrive: the session is declined, has no stored reason and
  // its server status is awaited. Once declinedReason is filled in, the spinner goes even if the
  // service is still waiting.
  const isReasonComing =
    isDeclined && !declinedReason && onlineValidationStatusService.isAwaitingServerStatus(id);
  // Compares strictly with false, so a setting that is null or undefined doesn't offer the button.
  // Someone other than the owner doesn't get it either.
  const canReschedule =
    displayStatus === 'canceled' && isOwner && settings.wasScheduledAgainstAuthorization === false;
  // The sentence about assistance is added only for the owner of a declined session who has no
  // primary action to turn to; others see the bare reason. The store is read at the moment of the
  // press, so the card needs no subscription to it.
  return (
    <Card style={styles.card}>
      <Text style={[typography.subhead, { color: palette.text }]}>
        {isDeclined && isOwner && !hasPrimaryAction ? withAssistanceSentence(reason) : reason}
      </Text>
      {isReasonComing ? <Spinner size="small" color={palette.primary} style={styles.spinner} /> : null}
      {canReschedule ? (
        <SmallButton
          label="Reschedule"
          accessibilityLabel="Reschedule session"
          onPress={() => useSessionsStore.getState().rescheduleSession(id)}
        />
      ) : null}
    </Card>
  );
}

const styles = StyleSheet.create({
  card: { gap: spacing.smd },
  spinner: { alignSelf: 'flex-start' },
});
