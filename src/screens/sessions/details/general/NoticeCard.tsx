// Tells of something that went wrong with the session, until the clinician dismisses it.
import { StyleSheet, Text } from 'react-native';
import { Touchable } from '../../../../components/buttons/Touchable';
import { LocalFlagMarker } from '../../../../components/display/LocalFlagMarker';
import { usePalette } from '../../../../components/hooks/usePalette';
import { Icon } from '../../../../components/icons/Icon';
import type { FeatureFlag } from '../../../../ground/flags/featureFlags';
import { spacing, tapTarget, typography } from '../../../../ground/theme/themeTokens';
import { Card } from './Card';

export interface NoticeCardProps {
  readonly text: string;
  /**
   * Adds a marker for the flag. Whether the notice is shown at all is up to the caller.
   */
  readonly flag?: FeatureFlag;
  /**
   * Read out in place of the visible word "Dismiss", so that several notices on one page can be
   * told apart. It has no effect without onDismiss.
   */
  readonly dismissLabel?: string;
  /** Without it the notice stays. */
  readonly onDismiss?: () => void;
}

/**
 * Holds no state of its own: pressing Dismiss only calls onDismiss, and the card goes away when
 * its parent stops rendering it. A handler therefore has to change whatever the parent bases the
 * notice on.
 */
export function NoticeCard({ text, flag, dismissLabel, onDismiss }: NoticeCardProps) {
  const palette = usePalette();
  return (
    <Card style={styles.card}>
      {flag ? <LocalFlagMarker flag={flag} /> : null}
      <Icon name="alert-circle" size={20} color={palette.warningTextStrong} />
      <Text role="alert" style={[styles.text, { color: palette.text }]}>
        {text}
      </Text>
      {onDismiss ? (
        <Touchable
          accessibilityRole="button"
          accessibilityLabel={dismissLabel}
          onPress={onDismiss}
          style={tapTarget}
        >
          <Text style={[typography.callout, { color: palette.primaryTextStrong }]}>Dismiss</Text>
        </Touchable>
      ) : null}
    </Card>
  );
}

/**
 * The text's flex takes the width left between the icon and the button, so a long notice wraps
 * instead of pushing Dismiss out of the card.
 */
const styles = StyleSheet.create({
  card: { flexDirection: 'row', alignItems: 'flex-start', gap: spacing.sm },
  text: { ...typography.subhead, flex: 1 },
});
