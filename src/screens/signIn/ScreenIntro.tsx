// What a centred form is about: an icon in a round badge, a heading and lines of explanation.
import { StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../components/hooks/usePalette';
import { Icon } from '../../components/icons/Icon';
import { spacing, typography, withAlpha } from '../../ground/theme/themeTokens';

export interface ScreenIntroProps {
  readonly icon: string;
  readonly heading: string;
  /** Lines that are empty are left out. */
  readonly subtitle: string | readonly (string | null)[];
}

/**
 * Half of it is the corner radius, which makes the badge a circle. The 48 icon leaves 16 on each
 * side.
 */
const BADGE_SIZE = 80;

/**
 * A single subtitle and a list take the same path: flat turns 'a' into ['a'] and leaves ['a',
 * null] as it is, and the null is then skipped. The text of a line is its React key, so two equal
 * lines in one list would clash.
 */
export function ScreenIntro({ icon, heading, subtitle }: ScreenIntroProps) {
  const palette = usePalette();
  return (
    <View style={styles.intro}>
      <View style={[styles.badge, { backgroundColor: withAlpha(palette.primary, 0.12) }]}>
        <Icon name={icon} size={48} color={palette.primary} />
      </View>
      <Text accessibilityRole="header" style={[styles.heading, { color: palette.text }]}>
        {heading}
      </Text>
      {[subtitle].flat().map((line) =>
        line ? (
          <Text key={line} style={[styles.subtitle, { color: palette.textSecondary }]}>
            {line}
          </Text>
        ) : null,
      )}
    </View>
  );
}

/**
 * The badge's bottom margin adds to the gap, so the icon stands further from the heading than the
 * lines do from one another.
 */
const styles = StyleSheet.create({
  intro: { alignItems: 'center', gap: spacing.sm },
  badge: {
    width: BADGE_SIZE,
    height: BADGE_SIZE,
    marginBottom: spacing.sm,
    borderRadius: BADGE_SIZE / 2,
    alignItems: 'center',
    justifyContent: 'center',
  },
  heading: { ...typography.title2, textAlign: 'center' },
  subtitle: { ...typography.body, textAlign: 'center' },
});
