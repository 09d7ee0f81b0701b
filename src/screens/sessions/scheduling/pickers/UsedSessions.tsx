// The sessions that used a service's time in its current period.
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../../../components/hooks/usePalette';
import { CollapsibleSection } from '../../../../components/lists/CollapsibleSection';
import { formatDate } from '../../../../ground/dates/formatDates';
import { spacing, typography } from '../../../../ground/theme/themeTokens';
import type { UsedServiceItem } from '../../../../queries/learners/services';
import { toIsoUtc } from '../../../../shared/time/dates';
import { formatDuration } from '../../../../shared/time/durations';

/**
 * The stored minutes become whole seconds before formatting: 1.5 minutes give 90, and 0.255
 * minutes give 15.3, rounded to 15.
 */
const SECONDS_PER_MINUTE = 60;

/**
 * Starts collapsed, with the count in the title so that it can be read without opening. The row
 * keys add the index to the start time because two sessions may start together or both lack a
 * start. A provider name that is empty, not just null, also becomes "Unknown provider".
 */
export function UsedSessions({ sessions }: { readonly sessions: readonly UsedServiceItem[] }) {
  const palette = usePalette();
  const text = [typography.caption1, { color: palette.textSecondary }];
  return (
    <CollapsibleSection
      title={`Used sessions (${sessions.length})`}
      titleStyle={typography.callout}
      headerRowStyle={styles.header}
      initiallyExpanded={false}
    >
      <ScrollView style={styles.list}>
        {sessions.map((session, index) => (
          <View key={`${session.periodStart}-${index}`} style={styles.session}>
            <Text style={[text, styles.start]}>{startText(session.periodStart)}</Text>
            <Text numberOfLines={1} style={[text, styles.provider]}>
              {session.providerName || 'Unknown provider'}
            </Text>
            <Text style={text}>
              {formatDuration(Math.round(session.durationMinutes * SECONDS_PER_MINUTE), 'hours')}
            </Text>
          </View>
        ))}
      </ScrollView>
    </CollapsibleSection>
  );
}

/**
 * Takes the "Unknown time" path when toIsoUtc yields nothing. The pattern carries no year.
 */
function startText(stored: string | null): string {
  const start = toIsoUtc(stored);
  return start ? formatDate(start, 'MMM d, h:mm a') : 'Unknown time';
}

/**
 * The list grows to 168 at most and then scrolls within itself. The fixed width of the start lines
 * up the provider names, which take the space left and are cut to one line.
 */
const styles = StyleSheet.create({
  header: { paddingTop: spacing.smd },
  list: { maxHeight: 168 },
  session: { flexDirection: 'row', gap: spacing.sm, paddingVertical: spacing.xs },
  start: { width: 112 },
  provider: { flex: 1 },
});
