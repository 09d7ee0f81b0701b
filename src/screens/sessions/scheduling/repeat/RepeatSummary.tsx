// What the repeat settings come to, in a sentence.
import { StyleSheet, Text } from 'react-native';
import { usePalette } from '../../../../components/hooks/usePalette';
import { spacing, typography } from '../../../../ground/theme/themeTokens';
import type { RepeatRule } from '../../../../services/sessions/series/repeatRules';
import { describeRepeat } from './describeRepeat';

export interface RepeatSummaryProps {
  readonly rule: RepeatRule;
  readonly startTime: Date;
  readonly endTime: Date;
  readonly endsWithAuthorization: boolean;
}

/**
 * Shown as the last line and also spoken, so both take it from here.
 */
const TIME_ZONE_NOTE = "Times use your organization's time zone.";

/**
 * When describeRepeat returns nothing for the rule, the text asks for days instead. The testID is
 * the same in both cases.
 */
export function RepeatSummary({ rule, startTime, endTime, endsWithAuthorization }: RepeatSummaryProps) {
  const palette = usePalette();
  const style = [styles.summary, { color: palette.text }];
  const description = describeRepeat(rule, startTime, endTime);
  if (!description) {
    return (
      <Text testID="repeat-summary" style={style}>
        Pick the days this repeats on.
      </Text>
    );
  }
  const { headline, until } = description;
  // The space in front belongs to the string, so leaving the words out leaves no stray space
  // before the line break or the spoken full stop.
  const withAuthorization = endsWithAuthorization ? ' (with the authorization)' : '';
  // Nested Text elements flow as one paragraph, so the line breaks come from the "\n" in the
  // strings. The spoken label builds the same content separately, with full stops for the breaks;
  // a change to the visible wording has to be made there too.
  return (
    <Text
      testID="repeat-summary"
      accessibilityLabel={`${headline}. Ends ${until}${withAuthorization}. ${TIME_ZONE_NOTE}`}
      style={style}
    >
      <Text testID="repeat-summary-headline" style={styles.strong}>
        {headline}
      </Text>
      {'\nEnds '}
      <Text style={styles.strong}>{until}</Text>
      {`${withAuthorization}\n`}
      <Text testID="repeat-summary-time-zone" style={[typography.caption1, { color: palette.textSecondary }]}>
        {TIME_ZONE_NOTE}
      </Text>
    </Text>
  );
}

const styles = StyleSheet.create({
  summary: { ...typography.subhead, paddingHorizontal: spacing.md, paddingVertical: spacing.sm },
  strong: { fontWeight: '700' },
});
