/*
 * Shows the text of the rule that moved a target to another phase, and below it a row with the day
 * and score of each session that met the rule. The loader does the evaluation from the two ids,
 * and the component only renders its result, without a loading or error state of its own.
 */
import { useCallback } from 'react';
import { Text } from 'react-native';
import { useLoaded } from '../../../../components/hooks/useLoaded';
import { usePalette } from '../../../../components/hooks/usePalette';
import { formatDate } from '../../../../ground/dates/formatDates';
import { spacing, typography } from '../../../../ground/theme/themeTokens';
import { countedPercent, type SessionScore } from '../../../../services/targets/counting/countedWindows';
import { ConfigurationRow } from '../../../behaviors/configuration/ConfigurationRow';
import { FormSection } from '../../../behaviors/configuration/FormSection';
import { loadQualifyingSessions } from './loadQualifyingSessions';

interface QualifyingSessionListProps {
  readonly targetId: string;
  readonly activityId: string;
}

/** Why the phase of a target changed by itself. */
export function QualifyingSessionList({ targetId, activityId }: QualifyingSessionListProps) {
  const palette = usePalette();
  const { value } = useLoaded(
    'PhaseChangeScreen',
    useCallback(() => loadQualifyingSessions(targetId, activityId), [targetId, activityId]),
  );
  // Covers a load that has not finished as well as a change that no rule made: the section is then
  // left out. A result with no sessions still shows the rule's text.
  if (!value) return null;
  const { ruleText, sessions } = value;
  return (
    <FormSection title="SESSIONS THAT QUALIFIED">
      <Text style={[typography.subhead, { color: palette.textSecondary, padding: spacing.md }]}>
        {ruleText}
      </Text>
      {sessions.map((session) => (
        <ConfigurationRow
          key={session.sessionId}
          label={formatDate(session.day)}
          value={scoreText(session)}
        />
      ))}
    </FormSection>
  );
}

/** As the rule counted it: rounded, 79.6% would seem not to be below 80%. */
function scoreText(session: SessionScore): string {
  // With 8 correct of 10 trials and no percent of its own, a session reads "8/10 (80%)". One that
  // has a percent shows just that, and the test against undefined lets a percent of 0 count as
  // one.
  const percent = `${countedPercent([session])}%`;
  return session.percent === undefined ? `${session.correct}/${session.trials} (${percent})` : percent;
}
