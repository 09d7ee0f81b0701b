// The live summary at the head of a help answer: what is counted right now.
import { StyleSheet, Text, View } from 'react-native';
import { borderRadius, spacing, type ThemePalette, typography } from '../../ground/theme/themeTokens';
import { useFontScale } from '../page/layoutHooks';

/**
 * Draws a tinted box with a title, one row per count and an optional closing note. The counts are
 * supplied by the caller and drawn as they come, zeros included. Labels serve as React keys, so
 * two rows must not share one.
 */
export interface HelpNow {
  readonly title: string;
  readonly rows: readonly { readonly count: number; readonly label: string }[];
  readonly note?: string | null;
}

export interface HelpNowBoxProps {
  readonly now: HelpNow;
  readonly testID: string;
  readonly theme: ThemePalette;
}

/**
 * A minimum, not a fixed width: the labels line up while the numbers fit, and a longer number
 * widens its own row instead of being cut. It is scaled with the font, so a scale of 1.5 gives 48.
 */
const COUNT_WIDTH = 32;

export function HelpNowBox({ now, testID, theme }: HelpNowBoxProps) {
  const countWidth = COUNT_WIDTH * useFontScale();
  const text = { color: theme.infoTintText };
  return (
    <View
      testID={testID}
      style={[styles.box, { backgroundColor: theme.infoTint, borderColor: theme.infoTintBorder }]}
    >
      <Text testID={`${testID}-title`} style={[typography.callout, styles.title, text]}>
        {now.title}
      </Text>
      {now.rows.map(({ count, label }) => (
        <View key={label} role="group" accessibilityLabel={`${count} ${label}`} style={styles.row}>
          <Text style={[styles.count, text, { minWidth: countWidth }]}>{count}</Text>
          <Text style={[styles.label, text]}>{label}</Text>
        </View>
      ))}
      {now.note ? (
        <Text style={[typography.caption1, { color: theme.infoTintTextSecondary }]}>{now.note}</Text>
      ) : null}
    </View>
  );
}

/**
 * Tabular figures have equal widths, which keeps a row steady when its count changes from 1 to 8.
 */
const styles = StyleSheet.create({
  box: { gap: spacing.xs, padding: spacing.smd, borderWidth: 1, borderRadius: borderRadius.smd },
  title: { fontWeight: '700' },
  row: { flexDirection: 'row' },
  count: { ...typography.subhead, fontWeight: '600', fontVariant: ['tabular-nums'] },
  label: { ...typography.subhead, flex: 1 },
});
