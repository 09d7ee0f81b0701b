/*
 * Shows one repeating series as a card and offers to create its missing sessions when their
 * creation has stalled. The texts for schedule and status come from describeSeries, while the
 * draft flag and the generation state decide which notes appear below them. Pressing the button
 * only reports the series id to the parent, which does the work and answers through isCompleting
 * and, later, a new series object.
 */
import { memo } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Button } from '../../../../components/buttons/Button';
import { usePalette } from '../../../../components/hooks/usePalette';
import { GroupedList } from '../../../../components/lists/GroupedList';
import { spacing, typography } from '../../../../ground/theme/themeTokens';
import type { RecurringSeries } from '../../../../services/sessions/series/recurringScheduleService';
import { useAppColorScheme } from '../../../../stores/useAppearanceStore';
import { describeSeriesSchedule, seriesStatusLabel } from './describeSeries';

export interface SeriesCardProps {
  readonly series: RecurringSeries;
  /**
   * Puts the button into its loading state and changes the status label. The stalled text and the
   * button stay until a newly read series has another generation state.
   */
  readonly isCompleting: boolean;
  /**
   * Takes the id, so that one function can serve all cards of a list. Its identity should stay the
   * same between renders, or memo can't skip any card.
   */
  readonly onComplete: (seriesId: string) => void;
}

const DRAFT_NOTE = 'Created but never confirmed, so no sessions exist yet.';

/** One repeating series: whose it is, when it takes place, and what became of its sessions. */
export const SeriesCard = memo(function SeriesCard({ series, isCompleting, onComplete }: SeriesCardProps) {
  // The generating text is held back for a draft, as it would contradict the note that no sessions
  // exist yet. The stalled part depends on the generation state alone.
  const { id, isDraft, generationState } = series;
  const palette = usePalette();
  const scheme = useAppColorScheme();
  const warning = [typography.footnote, { color: palette.errorTextStrong }];
  return (
    <GroupedList>
      <View testID={`recurrence-series-${id}`} style={styles.card}>
        <View style={styles.title}>
          <Text style={[styles.provider, { color: palette.text }]}>
            {series.practitionerName || 'Provider not set'}
          </Text>
          <Text style={[typography.footnote, { color: isDraft ? palette.textTertiaryStrong : palette.text }]}>
            {seriesStatusLabel(series, isCompleting)}
          </Text>
        </View>
        <Text style={[typography.subhead, { color: palette.textSecondary }]}>
          {describeSeriesSchedule(series)}
        </Text>
        {isDraft ? <Text style={warning}>{DRAFT_NOTE}</Text> : null}
        {!isDraft && generationState === 'generating' ? (
          <Text
            testID={`recurrence-series-generating-${id}`}
            style={[typography.footnote, { color: palette.textSecondary }]}
          >
            {generatingText(series)}
          </Text>
        ) : null}
        {generationState === 'stalled' ? (
          <>
            <Text testID={`recurrence-series-stalled-${id}`} style={warning}>
              {stalledText(series)}
            </Text>
            <Button
              testID={`recurrence-series-finish-${id}`}
              label="Create the rest"
              loadingLabel="Creating the rest…"
              loading={isCompleting}
              scheme={scheme}
              onPress={() => onComplete(id)}
              style={styles.finish}
            />
          </>
        ) : null}
      </View>
    </GroupedList>
  );
});

/**
 * A count of 0 is left out just like a missing one: 12 gives "Your sessions are on the way (12 so
 * far).", and 0 gives "Your sessions are on the way."
 */
function generatingText({ generatedOccurrences }: RecurringSeries): string {
  const soFar = generatedOccurrences ? ` (${generatedOccurrences} so far)` : '';
  return `Your sessions are on the way${soFar}. You can leave this screen.`;
}

/**
 * The count is worked in as for the generating text: 5 gives "stopped before it finished, with 5
 * created.", while 0 or null ends the sentence after "finished".
 */
function stalledText({ generatedOccurrences }: RecurringSeries): string {
  const created = generatedOccurrences ? `, with ${generatedOccurrences} created` : '';
  return `Creating these sessions stopped before it finished${created}. Create the rest here; scheduling the series again would duplicate sessions. If this keeps failing, contact support.`;
}

/**
 * The provider may shrink, so a long name wraps instead of pushing the status out of the card. The
 * button aligns itself to the start, as it would otherwise stretch over the card's whole width.
 */
const styles = StyleSheet.create({
  card: { gap: spacing.sm, padding: spacing.md },
  title: { flexDirection: 'row', justifyContent: 'space-between', gap: spacing.md },
  provider: { ...typography.headline, flexShrink: 1 },
  finish: { alignSelf: 'flex-start' },
});
