// Activities that the organisation's service suggests for the learner. They are asked for when the tab is opened, and kept
// only while it stays open.
import { useCallback, useEffect, useRef, useState } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { SmallButton } from '../../../components/buttons/SmallButton';
import { Spinner } from '../../../components/display/Spinner';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { useReadableColumnStyle } from '../../../components/page/layoutHooks';
import { logger } from '../../../ground/logger/logger';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { aiService, type SessionIdea, type SessionIdeasRequest } from '../../../services/notes/aiService';
import { IdeaCard } from './IdeaCard';

const log = logger.child('SessionIdeasView');

/**
 * One of four states is drawn, and their order matters: loading hides an earlier failure or list,
 * and a failure hides ideas that an earlier request brought. The empty notice therefore appears
 * only after a request that succeeded without ideas.
 */
export function SessionIdeasView(request: SessionIdeasRequest) {
  const palette = usePalette();
  const column = useReadableColumnStyle();
  const { ideas, isLoading, hasFailed, generate } = useSessionIdeas(request);
  if (isLoading) {
    return (
      <View role="status" style={styles.centre}>
        <Spinner size="large" color={palette.primary} />
        <Text style={[typography.subhead, { color: palette.textSecondary }]}>
          Generating session ideas...
        </Text>
      </View>
    );
  }
  if (hasFailed) {
    return (
      <Notice
        icon="cloud-offline-outline"
        title="Unable to generate ideas"
        detail="Check your internet connection and try again."
      >
        <SmallButton label="Retry" accessibilityLabel="Retry generating ideas" onPress={generate} />
      </Notice>
    );
  }
  if (ideas.length === 0) {
    return (
      <Notice
        icon="bulb-outline"
        title="No ideas available"
        detail="AI could not generate session ideas for this target."
      />
    );
  }
  return (
    <ScrollView contentContainerStyle={[styles.list, column]}>
      <View style={styles.heading}>
        <Icon name="sparkles" size={20} color={palette.primary} />
        <Text accessibilityRole="header" style={[typography.headline, { color: palette.text }]}>
          AI-Suggested Activities
        </Text>
      </View>
      {ideas.map((idea, index) => (
        <IdeaCard key={index} idea={idea} />
      ))}
      <SmallButton
        label="Regenerate Ideas"
        accessibilityLabel="Regenerate session ideas"
        icon="refresh"
        onPress={generate}
      />
    </ScrollView>
  );
}

/**
 * Holds the answer and the state of the request. The two refs steer requests without causing a
 * drawing of their own.
 */
function useSessionIdeas({ patientId, carePlanGoals, recentSessions }: SessionIdeasRequest) {
  const [ideas, setIdeas] = useState<readonly SessionIdea[]>([]);
  // Starts as true because the first request goes out in an effect, after the first drawing. With
  // false, the empty notice would flash before the spinner.
  const [isLoading, setIsLoading] = useState(true);
  const [hasFailed, setHasFailed] = useState(false);
  const hasSucceeded = useRef(false);
  // Number of the newest request. With two under way, the first holds 1 and the second 2, so the
  // answer to the first is dropped even if it arrives last.
  const latest = useRef(0);

  // Serves the first request, the retry and the regenerate button. Its identity changes with the
  // three request values, and that runs the effect below again.
  const generate = useCallback(async () => {
    latest.current += 1;
    const asked = latest.current;
    setIsLoading(true);
    setHasFailed(false);
    try {
      const answer = await aiService.generateSessionIdeas({ patientId, carePlanGoals, recentSessions });
      // An outdated answer leaves all state alone, the spinner included, because the newer request
      // will settle it.
      if (asked !== latest.current) return;
      hasSucceeded.current = true;
      // An answer without a list counts as a success with no ideas, so the empty notice is shown
      // and not the failure.
      setIdeas(Array.isArray(answer?.ideas) ? answer.ideas : []);
    } catch (error) {
      // The failure of an outdated request must not cover the result of a newer one.
      if (asked !== latest.current) return;
      log.warn('setHasGenerated', error);
      setHasFailed(true);
    }
    // Reached after success and failure alike, but only by the newest request.
    setIsLoading(false);
  }, [patientId, carePlanGoals, recentSessions]);

  useEffect(() => {
    // Changed request values ask again only until one answer has succeeded. After that the ideas
    // on screen stay, and the new values are sent when the user regenerates.
    if (!hasSucceeded.current) void generate();
  }, [generate]);
  return { ideas, isLoading, hasFailed, generate };
}

interface NoticeProps {
  readonly icon: string;
  readonly title: string;
  readonly detail: string;
  readonly children?: React.ReactNode;
}

function Notice({ icon, title, detail, children }: NoticeProps) {
  const palette = usePalette();
  return (
    <View role="status" style={styles.centre}>
      <Icon name={icon} size={48} color={palette.textTertiary} />
      <Text style={[typography.headline, { color: palette.text }]}>{title}</Text>
      <Text style={[styles.detail, { color: palette.textSecondary }]}>{detail}</Text>
      {children}
    </View>
  );
}

const styles = StyleSheet.create({
  centre: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: spacing.smd, padding: spacing.lg },
  detail: { ...typography.subhead, textAlign: 'center' },
  list: { gap: spacing.smd, padding: spacing.md },
  heading: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
});
