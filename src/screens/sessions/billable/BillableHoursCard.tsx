// The billable hours of the period that the calendar shows, or of a report period, in three parts. A press on a part narrows the
// calendar to its sessions.
import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { LocalFlagMarker } from '../../../components/display/LocalFlagMarker';
import { Icon } from '../../../components/icons/Icon';
import { HEADER_MAX_FONT_SCALE } from '../../../ground/theme/layoutConstants';
import { colors, spacing, type ThemePalette, typography, withAlpha } from '../../../ground/theme/themeTokens';
import { sessionCountText } from '../monthGrid/monthWeeks';
import { BillableBar } from './BillableBar';
import { BillablePartChip } from './BillablePartChip';
import { BillableWeekList } from './BillableWeekList';
import {
  BILLABLE_PART_LABELS,
  BILLABLE_PARTS,
  type BillablePart,
  type BillableSummary,
} from './billableSummary';
import { hoursText } from './billableTexts';
import type { BillableWeek } from './billableWeeks';

/**
 * Set while the card covers a report period of its own. Its presence adds the way back, the line
 * with both date ranges and the list of weeks, and it takes the press away from the part chips.
 */
export interface BillableReport {
  /** The days that the totals cover, and those of the calendar below. */
  readonly dates: string;
  readonly calendarDates: string;
  readonly onFollowCalendar: () => void;
  /**
   * Drawn in the expanded breakdown only; null and an empty list both draw nothing.
   */
  readonly weeks: readonly BillableWeek[] | null;
  readonly onSelectWeek: (week: BillableWeek) => void;
  /**
   * Read only while the summary is null. 'failed' changes the text; 'loading' and null both show
   * "Loading…".
   */
  readonly unavailable: 'loading' | 'failed' | null;
}

export interface BillableHoursCardProps {
  /**
   * Null puts a status text where the totals would be.
   */
  readonly summary: BillableSummary | null;
  /** The list has filters. */
  readonly filtered: boolean;
  /**
   * The card keeps no state, so the owner has to flip this in onToggleExpanded.
   */
  readonly expanded: boolean;
  readonly onToggleExpanded: () => void;
  readonly selectedPart: BillablePart | null;
  /**
   * Gets null to clear the choice, from a second press on the selected chip or from the pill.
   */
  readonly onSelectPart: (part: BillablePart | null) => void;
  readonly dark: boolean;
  readonly periodLabel: string;
  readonly onOpenPeriod: () => void;
  /** Null while the card follows the calendar. */
  readonly report: BillableReport | null;
}

/**
 * The parts of the card take its props whole, plus the palette that BillableHoursCard picks once
 * for all of them.
 */
interface PartProps extends BillableHoursCardProps {
  readonly theme: ThemePalette;
}

/**
 * Spread into the card's texts so that large system fonts stop growing at the same limit.
 */
const SCALED = { maxFontSizeMultiplier: HEADER_MAX_FONT_SCALE } as const;

/**
 * The top row is drawn in each state, so the period can still be changed, or the calendar followed
 * again, while sessions load or after they failed to.
 */
export function BillableHoursCard(props: BillableHoursCardProps) {
  const { summary, report } = props;
  const theme = colors[props.dark ? 'dark' : 'light'];
  const small = [typography.caption1, { color: theme.textSecondary }];
  // Totals gets the summary a second time, after the spread: the check has ruled out null for this
  // variable but not for the field in props.
  return (
    <View testID="sessions-billable-card" style={[styles.card, { backgroundColor: theme.surface }]}>
      <TopRow {...props} theme={theme} />
      {report ? (
        <Text {...SCALED} testID="sessions-billable-report-dates" style={small}>
          {`${report.dates} · calendar below still shows ${report.calendarDates}`}
        </Text>
      ) : null}
      {summary ? (
        <Totals {...props} summary={summary} theme={theme} />
      ) : (
        <Text {...SCALED} testID="sessions-billable-unavailable" style={small}>
          {report?.unavailable === 'failed' ? 'The sessions for this period couldn’t be read.' : 'Loading…'}
        </Text>
      )}
    </View>
  );
}

function TopRow({ report, periodLabel, expanded, theme, onOpenPeriod, onToggleExpanded }: PartProps) {
  // The empty view takes the spare width and so pushes the marker and the expander to the far
  // edge.
  return (
    <View style={styles.row}>
      {report ? (
        <RoundButton
          testID="sessions-billable-follow-calendar"
          label="Back to the calendar's period"
          icon="arrow-back"
          theme={theme}
          onPress={report.onFollowCalendar}
        />
      ) : null}
      <Touchable
        testID="sessions-billable-period"
        accessibilityRole="button"
        accessibilityLabel={`Report period, ${periodLabel}`}
        accessibilityHint="Choose the period the totals cover"
        hitSlop={6}
        onPress={onOpenPeriod}
        style={[styles.row, styles.chip, { backgroundColor: withAlpha(theme.primary, 0.12) }]}
      >
        <Text
          {...SCALED}
          testID="sessions-billable-period-text"
          style={[typography.footnote, { color: theme.primaryTextStrong }]}
        >
          {periodLabel}
        </Text>
        <Icon name="chevron-down" size={14} color={theme.primaryTextStrong} />
      </Touchable>
      <View style={styles.fill} />
      <LocalFlagMarker flag="enableBillableHoursSummary" />
      <RoundButton
        testID="sessions-billable-expander"
        label="Billable hours breakdown"
        icon={expanded ? 'chevron-up' : 'chevron-down'}
        expanded={expanded}
        theme={theme}
        onPress={onToggleExpanded}
      />
    </View>
  );
}

/**
 * Runs only with a summary. The total and the bar stay in place; below them comes either the full
 * breakdown or one line of text.
 */
function Totals(props: PartProps & { readonly summary: BillableSummary }) {
  const { summary, filtered, expanded, selectedPart, theme, dark } = props;
  const { parts } = summary;
  // Used in the visible text and in the spoken label, so both tell when filters are on.
  const count = `${sessionCountText(summary.sessions)}${filtered ? ' (filtered)' : ''}`;
  // The bar wants one number per part, so the hours are taken out of the shares and the session
  // counts left behind. The collapsed line reads the same numbers.
  const hours = {
    submitted: parts.submitted.hours,
    toSubmit: parts.toSubmit.hours,
    upcoming: parts.upcoming.hours,
  };
  // The total carries one label, so its three texts can be read out as one phrase. The collapsed
  // line leaves upcoming out: with 3, 2 and 1 hours it says "3h submitted · 2h to submit", which
  // is less than the total of 6. The pill stands outside the choice between line and breakdown, so
  // a selection can be cleared while the card is collapsed.
  return (
    <>
      <View
        testID="sessions-billable-total"
        role="img"
        accessibilityLabel={`Billable, ${hoursText(summary.hours)}, ${count}`}
        style={[styles.row, styles.total]}
      >
        <Text {...SCALED} style={[styles.caption, { color: theme.textSecondary }]}>
          BILLABLE
        </Text>
        <Text {...SCALED} style={[typography.title3, { color: theme.text }]}>
          {hoursText(summary.hours)}
        </Text>
        <Text {...SCALED} style={[typography.caption1, { color: theme.textSecondary }]}>
          {count}
        </Text>
      </View>
      <BillableBar amounts={hours} theme={theme} testID="sessions-billable-bar" />
      {expanded ? (
        <Breakdown {...props} />
      ) : (
        <Text
          {...SCALED}
          testID="sessions-billable-line"
          style={[typography.caption1, { color: theme.textSecondary }]}
        >
          {`${hours.submitted}h submitted · `}
          <Text style={[styles.bold, { color: dark ? theme.primary : theme.primaryDark }]}>
            {`${hours.toSubmit}h to submit`}
          </Text>
        </Text>
      )}
      {selectedPart ? <ShowingPill {...props} selectedPart={selectedPart} /> : null}
    </>
  );
}

/**
 * Shows the three parts as chips and, for a report, its weeks below the sum.
 */
function Breakdown(props: PartProps & { readonly summary: BillableSummary }) {
  const { summary, selectedPart, onSelectPart, report, theme } = props;
  // With nothing selected every chip is plain. With toSubmit selected, that chip is 'selected' and
  // the others are 'dimmed'; pressing it again sends null, while pressing upcoming moves the
  // selection straight there. In a report the chips get no handler and only show their numbers.
  return (
    <>
      <View style={[styles.row, styles.wrap]}>
        {BILLABLE_PARTS.map((part) => (
          <BillablePartChip
            key={part}
            part={part}
            share={summary.parts[part]}
            theme={theme}
            look={selectedPart === null ? 'plain' : selectedPart === part ? 'selected' : 'dimmed'}
            onPress={report ? undefined : () => onSelectPart(selectedPart === part ? null : part)}
          />
        ))}
      </View>
      <Text {...SCALED} style={[typography.caption2, { color: theme.textSecondary }]}>
        Submitted + To submit + Upcoming = Billable
      </Text>
      {report?.weeks?.length ? (
        <BillableWeekList weeks={report.weeks} theme={theme} onSelectWeek={report.onSelectWeek} />
      ) : null}
    </>
  );
}

/**
 * selectedPart is narrowed to a real part here, because Totals draws the pill only when there is
 * one.
 */
function ShowingPill(
  props: PartProps & { readonly summary: BillableSummary; readonly selectedPart: BillablePart },
) {
  const { summary, selectedPart, onSelectPart, theme } = props;
  const label = BILLABLE_PART_LABELS[selectedPart];
  // Sessions, not hours: the same count that the chip of this part shows.
  const count = summary.parts[selectedPart].sessions;
  // The whole pill is the button; the close icon is only a picture and has no press of its own.
  return (
    <Touchable
      testID="sessions-billable-showing"
      accessibilityRole="button"
      accessibilityLabel={`Showing ${label}, ${sessionCountText(count)}. Clear`}
      hitSlop={6}
      onPress={() => onSelectPart(null)}
      style={[styles.row, styles.chip, styles.start, { backgroundColor: withAlpha(theme.primary, 0.12) }]}
    >
      <Text
        {...SCALED}
        style={[typography.caption1, { color: theme.primaryTextStrong }]}
      >{`Showing ${label} · ${count}`}</Text>
      <Icon name="close" size={14} color={theme.primaryTextStrong} />
    </Touchable>
  );
}

interface RoundButtonProps {
  readonly testID: string;
  readonly label: string;
  readonly icon: string;
  /**
   * Left out by a button that opens nothing, so its accessibility state doesn't claim that it is
   * collapsed.
   */
  readonly expanded?: boolean;
  readonly theme: ThemePalette;
  readonly onPress: () => void;
}

/**
 * The button draws only an icon, so the label is the one text that names it to a screen reader.
 */
function RoundButton({ testID, label, icon, expanded, theme, onPress }: RoundButtonProps): ReactNode {
  return (
    <Touchable
      testID={testID}
      accessibilityRole="button"
      accessibilityLabel={label}
      accessibilityState={{ expanded }}
      hitSlop={8}
      onPress={onPress}
      style={[styles.round, { backgroundColor: withAlpha(theme.textTertiary, 0.18) }]}
    >
      <Icon name={icon} size={16} color={theme.text} />
    </Touchable>
  );
}

/**
 * In the style arrays chip follows row, so its gap of 4 replaces the wider one. start keeps the
 * pill as wide as its content, where the card would otherwise stretch it.
 */
const styles = StyleSheet.create({
  card: {
    gap: spacing.sm,
    marginHorizontal: spacing.md,
    marginVertical: spacing.sm,
    padding: spacing.smd,
    borderRadius: 12,
  },
  row: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  wrap: { flexWrap: 'wrap' },
  total: { alignItems: 'baseline' },
  fill: { flex: 1 },
  start: { alignSelf: 'flex-start' },
  chip: { gap: 4, minHeight: 32, paddingHorizontal: spacing.smd, borderRadius: 16 },
  caption: { ...typography.caption2, fontWeight: '700', letterSpacing: 0.5 },
  bold: { fontWeight: '700' },
  round: { width: 28, height: 28, borderRadius: 14, alignItems: 'center', justifyContent: 'center' },
});
