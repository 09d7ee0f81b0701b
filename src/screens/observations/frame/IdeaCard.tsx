/*
 * Lays out one session idea as a card: title and description first, then the goals as small
 * wrapping labels, then the activities as a bulleted list. It only displays what it is given and
 * offers no action. The two lists are optional, and an empty one leaves no heading or gap behind.
 */
import { StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../../components/hooks/usePalette';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import type { SessionIdea } from '../../../services/notes/aiService';

/** One suggested activity, with the goals that it serves and its steps. */
export function IdeaCard({ idea }: { readonly idea: SessionIdea }) {
  const palette = usePalette();
  // The defaults stand in for a missing list, so that the `length` checks below work without
  // further tests.
  const { title, description, targetGoals = [], suggestedActivities = [] } = idea;
  const body = [typography.subhead, { color: palette.textSecondary }];
  // Goals and steps are plain texts that may occur twice, so their position serves as the key.
  return (
    <View style={[styles.card, { backgroundColor: palette.surface }]}>
      <Text style={[typography.headline, { color: palette.text }]}>{title}</Text>
      <Text style={body}>{description}</Text>
      {targetGoals.length > 0 ? (
        <View style={styles.goals}>
          {targetGoals.map((goal, index) => (
            <Text
              key={index}
              style={[
                styles.goal,
                { color: palette.accentTextStrong, backgroundColor: palette.accentBackgroundSoft },
              ]}
            >
              {goal}
            </Text>
          ))}
        </View>
      ) : null}
      {suggestedActivities.length > 0 ? (
        <View>
          <Text style={[typography.callout, { color: palette.text }]}>Steps:</Text>
          {suggestedActivities.map((activity, index) => (
            <Text key={index} style={body}>{`• ${activity}`}</Text>
          ))}
        </View>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  card: { gap: spacing.sm, padding: spacing.md, borderRadius: 14 },
  goals: { flexDirection: 'row', flexWrap: 'wrap', gap: spacing.xs },
  goal: { ...typography.caption1, paddingHorizontal: spacing.sm, paddingVertical: 2, borderRadius: 10 },
});
