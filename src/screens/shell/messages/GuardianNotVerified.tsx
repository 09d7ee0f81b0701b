/*
 * Fills the area of a locked family conversation with a centred notice that names the learner. It
 * holds no state and starts no action: the invite box is a plain View without a press handler,
 * announced to screen readers as a disabled button.
 */
import { StyleSheet, Text, View } from 'react-native';
import { Icon } from '../../../components/icons/Icon';
import { borderRadius, spacing, typography, withAlpha } from '../../../ground/theme/themeTokens';
import { useMessagesTheme } from './useMessagesTheme';

/** Takes the place of a family thread until the guardian has proved who they are. */
export function GuardianNotVerified({ learnerName }: { readonly learnerName: string }) {
  const { palette, channelColor } = useMessagesTheme();
  // The channel is fixed because this notice concerns family conversations only. The colour marks
  // the shield and, at 0.12 alpha, the tile behind it.
  const { label } = channelColor('family');
  return (
    <View style={styles.area}>
      <View style={[styles.tile, { backgroundColor: withAlpha(label, 0.12) }]}>
        <Icon name="shield-outline" size={32} color={label} />
      </View>
      <Text accessibilityRole="header" style={[typography.title3, { color: palette.text }]}>
        Guardian not yet verified
      </Text>
      <Text style={[styles.text, { color: palette.textSecondary }]}>
        {`Family messaging unlocks once ${learnerName}'s guardian completes identity verification.`}
      </Text>
      <View
        accessible
        role="button"
        aria-disabled
        accessibilityLabel="Invite guardian (coming later)"
        style={[styles.invite, { borderColor: palette.border }]}
      >
        <Text style={[typography.footnote, { color: palette.textTertiaryStrong }]}>
          Invite guardian (coming later)
        </Text>
      </View>
    </View>
  );
}

/**
 * The tile's radius of 36 is half its side of 72, which makes it a circle. `maxWidth` keeps the
 * sentence in short, centred lines when the pane is wide.
 */
const styles = StyleSheet.create({
  area: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: spacing.smd, padding: spacing.lg },
  tile: { width: 72, height: 72, borderRadius: 36, alignItems: 'center', justifyContent: 'center' },
  text: { ...typography.subhead, textAlign: 'center', maxWidth: 360 },
  invite: {
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.smd,
    borderWidth: 1,
    borderRadius: borderRadius.smd,
  },
});
