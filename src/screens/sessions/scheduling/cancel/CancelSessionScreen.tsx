// Asks why a session will not take place, and cancels it.
import { type RouteProp, useNavigation, useRoute } from '@react-navigation/native';
import type { StackNavigationProp } from '@react-navigation/stack';
import { useEffect, useState } from 'react';
import { Alert, ScrollView, StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../../components/buttons/Touchable';
import { usePalette } from '../../../../components/hooks/usePalette';
import { Icon } from '../../../../components/icons/Icon';
import { GroupedList } from '../../../../components/lists/GroupedList';
import { useReadableColumnStyle } from '../../../../components/page/layoutHooks';
import { useToast } from '../../../../components/toasts/toastContext';
import { commonStyles, spacing, typography } from '../../../../ground/theme/themeTokens';
import type { SessionsParams } from '../../../../routes/routes';
import { cancellationReasonLabel } from '../../../../services/sessions/status/sessionStatusTexts';
import { useSessionsStore } from '../../../../stores/sessions/useSessionsStore';
import { FormHeader } from '../FormHeader';

/**
 * The codes are what the store receives; the user sees the label that belongs to each. Their order
 * here is the order of the rows.
 */
export const CANCELLATION_REASONS = [
  'ProviderCancellation',
  'StudentAbsence',
  'StudentUnavailable',
  'MandateCompletedThisWeek',
  'SchoolClosure',
  'SchoolEventTrip',
  'Holiday',
] as const;

/**
 * Control runs in one direction: a row sets the reason, confirm asks for certainty, cancelSession
 * changes the store, and the effect then leaves the screen. Each step starts only when the one
 * before it succeeded.
 */
export function CancelSessionScreen() {
  const navigation = useNavigation<StackNavigationProp<SessionsParams>>();
  const { params } = useRoute<RouteProp<SessionsParams, 'CancelSession'>>();
  const { showToast } = useToast();
  const palette = usePalette();
  const readableColumn = useReadableColumnStyle();
  // Holds the code, not the label, and is null until a row is pressed. Rows can replace a choice
  // but not clear it.
  const [reason, setReason] = useState<string | null>(null);
  // Turns true once and is never set back. It carries the success from the press handler over into
  // the effect.
  const [isCanceled, setIsCanceled] = useState(false);

  const cancelSession = (code: string) => {
    // When the store does not report success, nothing else happens: no toast, no navigation, and
    // the chosen reason stays, so the user can try again. The store is read at the press, so the
    // screen needs no subscription to it.
    if (!useSessionsStore.getState().cancelSession(params.encounterAssignmentId, code)) return;
    showToast({ message: 'Session cancelled', variant: 'success' });
    setIsCanceled(true);
  };
  // Only after the render in which the form beneath has let its changes go: it would hold the way out.
  useEffect(() => {
    // The effect also runs on the first render, when nothing has been cancelled yet.
    if (!isCanceled) return;
    // The bottom route of this stack tells where the user came from. Over SessionDetails, going to
    // the top would only show those details again, so the parent navigator goes back instead. With
    // SessionsList, SessionScheduling and CancelSession in the stack, popToTop lands on
    // SessionsList.
    const isOverDetails = navigation.getState().routes[0]?.name === 'SessionDetails';
    if (isOverDetails) navigation.getParent()?.goBack();
    else navigation.popToTop();
  }, [isCanceled, navigation]);
  const confirm = () => {
    // The confirm button stays active without a reason, so a press has to explain what is missing.
    // The check also narrows the reason to a string for the dialog below.
    if (!reason) {
      Alert.alert('Reason Required', 'Please select a cancellation reason before proceeding.');
      return;
    }
    // Only the destructive button has a handler; the other one just closes the dialog. The handler
    // keeps the reason that was chosen when the dialog opened.
    Alert.alert(
      'Cancel Session',
      'Are you sure you want to cancel this session? You can reschedule it afterwards from the session details.',
      [
        { text: 'No, Go Back', style: 'cancel' },
        { text: 'Yes, Cancel Session', style: 'destructive', onPress: () => cancelSession(reason) },
      ],
    );
  };
  // Each row compares its code with the single reason in state, so at most one is selected, as a
  // radio group requires.
  return (
    <View style={[styles.screen, { backgroundColor: palette.background }]}>
      <FormHeader
        testID="cancel-session-header"
        title="Cancel Session"
        cancelLabel="Go back"
        confirmLabel="Confirm cancellation reason"
        onCancel={navigation.goBack}
        onConfirm={confirm}
      />
      <ScrollView>
        <View role="radiogroup" aria-label="Select a Reason" style={[styles.column, readableColumn]}>
          <Text
            accessibilityRole="header"
            style={[commonStyles.sectionHeader, styles.heading, { color: palette.textSecondary }]}
          >
            Select a Reason
          </Text>
          <GroupedList separatorInset={spacing.md}>
            {CANCELLATION_REASONS.map((code) => (
              <ReasonRow key={code} code={code} selected={code === reason} onPress={() => setReason(code)} />
            ))}
          </GroupedList>
        </View>
      </ScrollView>
    </View>
  );
}

interface ReasonRowProps {
  readonly code: string;
  readonly selected: boolean;
  readonly onPress: () => void;
}

/**
 * The spoken label carries a prefix that the visible text lacks, and the checkmark is repeated in
 * the accessibility state, so the choice does not depend on seeing the icon.
 */
function ReasonRow({ code, selected, onPress }: ReasonRowProps) {
  const palette = usePalette();
  const label = cancellationReasonLabel(code);
  return (
    <Touchable
      accessibilityRole="radio"
      accessibilityLabel={`Cancellation reason: ${label}`}
      accessibilityState={{ selected }}
      onPress={onPress}
      style={styles.reason}
    >
      <Text style={[typography.body, { color: palette.text }]}>{label}</Text>
      {selected ? <Icon name="checkmark" size={22} color={palette.primary} /> : null}
    </Touchable>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1 },
  column: { paddingVertical: spacing.sm },
  heading: { paddingHorizontal: spacing.lg },
  reason: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    minHeight: 48,
    paddingHorizontal: spacing.md,
  },
});
