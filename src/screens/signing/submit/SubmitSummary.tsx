// What is being submitted: the day, the times and the length of the session.
import { StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { calculateSessionDurationMinutes, formatTime } from '../../../ground/dates/formatDates';
import { borderRadius, spacing, typography } from '../../../ground/theme/themeTokens';
import { formatDuration } from '../../../shared/time/durations';
import { describeRefreshedFields } from './submitTexts';

export interface SubmitSummaryProps {
  readonly dateLabel: string;
  readonly start: string;
  /**
   * Null, undefined and an empty string are treated alike: the arrow and the end time are left
   * out, and the start stands alone.
   */
  readonly end: string | null | undefined;
}

/**
 * Draws from its props and keeps no state, so new times show with the next render. The group's
 * label tells screen readers what the loose texts inside belong to.
 */
export function SubmitSummary({ dateLabel, start, end }: SubmitSummaryProps) {
  const { surface, text, textSecondary } = usePalette();
  // Worked out even without an end. The duration line is shown for a result above zero, so zero, a
  // negative number or NaN hides it. The minutes are multiplied by 60 for formatDuration: 45 go in
  // as 2700.
  const minutes = calculateSessionDurationMinutes(start, end);
  return (
    <View
      role="group"
      accessibilityLabel="Session being submitted"
      style={[styles.card, { backgroundColor: surface }]}
    >
      <Text style={[typography.headline, { color: text }]}>{dateLabel}</Text>
      <View style={styles.times}>
        <Text style={[typography.body, { color: text }]}>{formatTime(start)}</Text>
        {end ? (
          <>
            <Icon name="arrow-forward" size={16} color={textSecondary} />
            <Text style={[typography.body, { color: text }]}>{formatTime(end)}</Text>
          </>
        ) : null}
      </View>
      {minutes > 0 ? (
        <Text style={[typography.subhead, { color: textSecondary }]}>
          {`Duration: ${formatDuration(minutes * 60, 'minutes')}`}
        </Text>
      ) : null}
    </View>
  );
}

/** `fields`: what another device changed. */
export function ChangeBanner({ fields }: { readonly fields: readonly string[] }) {
  // The alert role lets screen readers announce the banner as it appears; when to mount it is up
  // to the parent. Two fields, "Start time" and "End time", end the text with "The start time, end
  // time were updated to the latest version."; an empty list gives a general sentence instead.
  const { warningBackgroundSoft, warningBorderSoft, warningTextOnTint } = usePalette();
  return (
    <View
      role="alert"
      accessibilityLabel="Session updated on another device"
      style={[styles.banner, { backgroundColor: warningBackgroundSoft, borderColor: warningBorderSoft }]}
    >
      <Icon name="alert-circle-outline" size={20} color={warningTextOnTint} />
      <Text style={[styles.bannerText, { color: warningTextOnTint }]}>
        {`This session was changed on another device. ${describeRefreshedFields(fields)}`}
      </Text>
    </View>
  );
}

/**
 * `bannerText` needs its `flex: 1`: it takes the width left beside the icon, so that a long list
 * of fields wraps instead of running out of the row.
 */
const styles = StyleSheet.create({
  card: { gap: spacing.xs, marginHorizontal: spacing.md, padding: spacing.md, borderRadius: borderRadius.md },
  times: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  banner: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    marginHorizontal: spacing.md,
    padding: spacing.smd,
    borderWidth: 1,
    borderRadius: borderRadius.sm,
  },
  bannerText: { ...typography.subhead, flex: 1 },
});
