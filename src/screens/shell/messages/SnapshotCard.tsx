/*
 * Turns a progress snapshot into a card with a heading, a row of three figures and an optional
 * time. The numbers are made into texts first and then drawn by one loop, so the columns share
 * their layout. A single channel colour serves the border, icon, heading and values, while the
 * names and the time take theirs from the palette.
 */
import { StyleSheet, Text, View } from 'react-native';
import { Icon } from '../../../components/icons/Icon';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import type { ProgressSnapshot } from '../../../stores/Conversation';
import { useMessagesTheme } from './useMessagesTheme';

export interface SnapshotCardProps {
  readonly snapshot: ProgressSnapshot;
  readonly timeText?: string;
}

/** A learner's progress in three figures, always in the family channel's colour. */
export function SnapshotCard({ snapshot, timeText }: SnapshotCardProps) {
  const { palette, channelColor } = useMessagesTheme();
  const { label: color } = channelColor('family');
  // Each pair holds a name and its finished text. The name is also the React key, so names must
  // stay distinct. requesting is taken as a percentage already: 88 reads 88%, and nothing here
  // scales or rounds it.
  const figures = [
    ['Mastered', String(snapshot.mastered)],
    ['Requesting', `${snapshot.requesting}%`],
    ['Sessions', String(snapshot.sessions)],
  ] as const;
  return (
    <View style={[styles.card, { backgroundColor: palette.surface, borderColor: color }]}>
      <View style={styles.heading}>
        <Icon name="sparkles-outline" size={16} color={color} />
        <Text style={[typography.callout, { color }]}>Progress snapshot</Text>
      </View>
      <View style={styles.figures}>
        {figures.map(([name, value]) => (
          <View key={name} style={styles.figure}>
            <Text style={[typography.title2, { color }]}>{value}</Text>
            <Text style={[typography.caption1, { color: palette.textSecondary }]}>{name}</Text>
          </View>
        ))}
      </View>
      {timeText ? (
        <Text style={[typography.caption2, styles.time, { color: palette.textTertiaryStrong }]}>
          {timeText}
        </Text>
      ) : null}
    </View>
  );
}

/**
 * flex: 1 gives the figures equal shares of the row, however long their values are. maxWidth lets
 * the card shrink in a parent narrower than 300.
 */
const styles = StyleSheet.create({
  card: {
    alignSelf: 'center',
    width: 300,
    maxWidth: '100%',
    gap: spacing.sm,
    padding: spacing.smd,
    borderWidth: 1,
    borderRadius: 14,
  },
  heading: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  figures: { flexDirection: 'row' },
  figure: { flex: 1, alignItems: 'center' },
  time: { textAlign: 'right' },
});
