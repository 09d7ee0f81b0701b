// Tells which of the two steps of choosing a new PIN the user is in.
import { Platform, StyleSheet, Text, View } from 'react-native';
import { borderRadius, spacing, typography, withAlpha } from '../../ground/theme/themeTokens';
import { usePalette } from '../hooks/usePalette';
import { Icon } from '../icons/Icon';
import { useAccessibilityAnnouncement } from '../page/useAccessibilityAnnouncement';

export interface PinSetupStepLabelProps {
  readonly confirming: boolean;
  /**
   * Names what was entered in the first step: "New PIN" gives "New PIN entered · Step 2 of 2".
   */
  readonly enteredLabel?: string;
}

export function PinSetupStepLabel({ confirming, enteredLabel = 'PIN' }: PinSetupStepLabelProps) {
  const palette = usePalette();
  // The hook has to run on every render, so the condition sits in its argument. Null stands for
  // the first step, which has nothing to announce.
  useAccessibilityAnnouncement(
    confirming ? `${enteredLabel} entered. Step 2 of 2: enter the same PIN again to confirm.` : null,
  );
  // Label for the native platforms, with a full stop where the visible text has a dot.
  const spoken = confirming ? `${enteredLabel} entered. Step 2 of 2` : 'Step 1 of 2';
  // On the web the note is a polite live region, so a change of its visible text is read out by
  // itself. Elsewhere the spoken label takes the place of that text.
  return (
    <View
      accessible
      testID={confirming ? 'pin-setup-step-confirm' : 'pin-setup-step-choose'}
      {...(Platform.OS === 'web' ? { 'aria-live': 'polite' as const } : { accessibilityLabel: spoken })}
      style={[
        styles.note,
        confirming && [styles.entered, { backgroundColor: withAlpha(palette.primary, 0.1) }],
      ]}
    >
      {confirming ? <Icon name="checkmark-circle" size={16} color={palette.primary} /> : null}
      <Text style={[typography.footnote, { color: confirming ? palette.text : palette.textSecondary }]}>
        {confirming ? `${enteredLabel} entered · Step 2 of 2` : 'Step 1 of 2'}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  note: { flexDirection: 'row', alignItems: 'center', alignSelf: 'center', gap: 6 },
  entered: { paddingHorizontal: spacing.smd, paddingVertical: spacing.xs, borderRadius: borderRadius.round },
});
