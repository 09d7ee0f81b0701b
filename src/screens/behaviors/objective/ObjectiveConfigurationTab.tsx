// The configuration of an objective to read.
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { SelectableText } from '../../../components/display/SelectableText';
import { Spinner } from '../../../components/display/Spinner';
import { usePalette } from '../../../components/hooks/usePalette';
import { LockIcon } from '../../../components/icons/LockIcon';
import { GroupedList } from '../../../components/lists/GroupedList';
import { ListNotice } from '../../../components/lists/ListNotice';
import { SectionHeader } from '../../../components/lists/SectionHeader';
import { useReadableColumnStyle } from '../../../components/page/layoutHooks';
import { CARD_AREA_STYLE } from '../../../ground/theme/layoutConstants';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { FORMS } from '../../../shared/measures/MEASURES';
import { formOfMeasureLabel } from '../../../shared/targets/measureRules';
import { durationTypeLabel, formatDuration } from '../../../shared/time/durations';
import type { ShownConfiguration } from './useObjective';
import type { ObjectiveScreen } from './useObjectiveScreen';

interface ObjectiveConfigurationTabProps {
  readonly screen: ObjectiveScreen;
  /**
   * Added to the padding below the content, so the last group can be scrolled above whatever
   * covers the bottom edge.
   */
  readonly bottomInset: number;
}

/**
 * Stands in for a value that is missing or empty.
 */
const NO_VALUE = '—';

/**
 * Shows the settings as plain rows, and which rows appear depends on the objective's form of
 * measure. While loading there is only a spinner, and a failure without a value gives only a
 * notice.
 */
export function ObjectiveConfigurationTab({ screen, bottomInset }: ObjectiveConfigurationTabProps) {
  const { objective, configuration, isAbc } = screen;
  const palette = usePalette();
  const readableColumn = useReadableColumnStyle();
  if (configuration.isLoading) {
    return <Spinner size="large" color={palette.primary} style={styles.loading} />;
  }
  const { value, hasFailed } = configuration;
  // A failure alone is not enough for the notice: if a value is at hand, it is still shown.
  if (!value && hasFailed) {
    return (
      <ListNotice isError icon="alert-circle-outline" text="Could not load this objective's configuration." />
    );
  }
  const formOfMeasure = objective?.formOfMeasure ?? '';
  // The form of measure lists the settings that apply to it, and the rows below ask this list.
  // Without an objective, or for a form that has no behaviour objective, the list is empty and
  // those rows are left out.
  const settings = objective ? (FORMS[objective.formOfMeasure].objective?.settings ?? []) : [];
  const providers = value?.assignedProviders ?? [];
  // Providers stand one to a line, and with more than one the label moves to the top to sit beside
  // the first name. A session-long observation takes precedence over a stored period. The mastery
  // section, with its weeks, is dropped as a whole for ABC.
  return (
    <ScrollView
      style={CARD_AREA_STYLE}
      contentContainerStyle={[readableColumn, { paddingBottom: spacing.lg + bottomInset }]}
    >
      <GroupedList separatorInset={spacing.md}>
        <SummaryRow label="Assign to" value={providers.join('\n')} alignTop={providers.length > 1} />
        <SummaryRow label="High priority" value={value?.highPriority ? 'Yes' : 'No'} />
      </GroupedList>
      <SectionHeader title="Observations" />
      <GroupedList separatorInset={spacing.md}>
        <SummaryRow label="Form of measure" value={formOfMeasureLabel(formOfMeasure)} isLocked />
        {settings.includes('durationType') ? (
          <SummaryRow label="Duration type" value={durationTypeLabel(value?.durationType)} />
        ) : null}
        {settings.includes('observationPeriod') ? (
          <SummaryRow
            label="Observation period"
            value={value?.isSessionDuration ? 'Session duration' : durationText(value?.observationPeriod)}
          />
        ) : null}
      </GroupedList>
      {isAbc ? null : (
        <>
          <SectionHeader title="Mastery criteria" />
          <GroupedList separatorInset={spacing.md}>
            {settings.includes('maximumCount') ? (
              <SummaryRow label="Maximum count" value={numberText(value?.maximumCount)} />
            ) : null}
            {settings.includes('maximumDuration') ? (
              <SummaryRow label="Maximum duration" value={durationText(value?.maximumDuration)} />
            ) : null}
            {settings.includes('maximumRate') ? (
              <SummaryRow label="Maximum rate" value={rateText(value)} />
            ) : null}
            <SummaryRow label="Consecutive weeks" value={numberText(value?.consecutiveWeeks)} />
          </GroupedList>
        </>
      )}
      {value?.instructions ? (
        <>
          <SectionHeader title="Instructions" />
          <GroupedList separatorInset={spacing.md}>
            <SelectableText style={[styles.instructions, { color: palette.text }]}>
              {value.instructions}
            </SelectableText>
          </GroupedList>
        </>
      ) : null}
    </ScrollView>
  );
}

/**
 * Tests for null and undefined only, so a zero is shown as "0" and not as a missing value.
 */
const numberText = (value: number | null | undefined) => (value == null ? undefined : String(value));

/**
 * Takes seconds. Zero is formatted like any other number; only a missing value gives undefined and
 * thereby the dash.
 */
const durationText = (seconds: number | null | undefined) =>
  seconds == null ? undefined : formatDuration(seconds);

/**
 * Joins the maximum and its period. A maximum of 3 with period 1 reads "3 per hour", with another
 * number "3 per minute", and with a null period just "3". Without a maximum the period doesn't
 * matter and the row shows the dash.
 */
function rateText(configuration: ShownConfiguration | null): string | undefined {
  if (configuration?.maximumRate == null) return undefined;
  const { maximumRate, ratePeriod } = configuration;
  if (ratePeriod === null) return String(maximumRate);
  return `${maximumRate} ${ratePeriod === 1 ? 'per hour' : 'per minute'}`;
}

interface SummaryRowProps {
  readonly label: string;
  /**
   * Undefined and the empty string look the same: both give the dash in a paler colour.
   */
  readonly value: string | undefined;
  readonly alignTop?: boolean;
  /**
   * Adds a lock icon after the value; it changes nothing else, as no row here can be edited.
   */
  readonly isLocked?: boolean;
}

/**
 * The dash is chosen by truthiness, which is why numbers have to arrive as text: "0" is shown,
 * whereas a bare 0 would turn into the dash.
 */
function SummaryRow({ label, value, alignTop = false, isLocked = false }: SummaryRowProps) {
  const palette = usePalette();
  return (
    <View style={[styles.row, alignTop && styles.alignedTop]}>
      <Text style={[styles.label, { color: palette.textSecondary }]}>{label}</Text>
      <SelectableText style={[styles.value, { color: value ? palette.text : palette.textTertiaryStronger }]}>
        {value || NO_VALUE}
      </SelectableText>
      {isLocked ? <LockIcon size={14} /> : null}
    </View>
  );
}

/**
 * The value takes the remaining width and is set to the right, while the label may shrink, so long
 * texts on either side wrap within the row.
 */
const styles = StyleSheet.create({
  loading: { flex: 1 },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    minHeight: 48,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.smd,
  },
  alignedTop: { alignItems: 'flex-start' },
  label: { ...typography.callout, fontWeight: '700', flexShrink: 1 },
  value: { ...typography.body, flex: 1, textAlign: 'right' },
  instructions: { ...typography.body, padding: spacing.md },
});
