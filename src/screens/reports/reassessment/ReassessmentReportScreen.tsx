// Chooses the days and the page layout of an assessment report or an export of graphs, and has the server make it.
import { useNavigation } from '@react-navigation/native';
import { addDays, endOfDay, format, startOfDay, subMonths } from 'date-fns';
import { useState } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { PrimaryActionButton } from '../../../components/buttons/PrimaryActionButton';
import { ScreenHeader } from '../../../components/headers/ScreenHeader';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { GroupedList, ThemedListRow } from '../../../components/lists/GroupedList';
import { DatePickerModal } from '../../../components/modals/DatePickerModal';
import { useReadableColumnStyle } from '../../../components/page/layoutHooks';
import { DEFAULT_GRAPH_LAYOUT, type GraphLayout } from '../../../config/constants';
import { EDGE_TO_EDGE } from '../../../ground/theme/edgeToEdge';
import { borderRadius, commonStyles, spacing, typography } from '../../../ground/theme/themeTokens';
import type { ReassessmentReportParams } from '../../../routes/routes';
import {
  ASSESSMENT_REPORT_TYPE,
  REASSESSMENT_REPORT_TYPE,
} from '../../../services/reports/ReassessmentReportService';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { GraphLayoutPicker } from './GraphLayoutPicker';
import { useReportGeneration } from './useReportGeneration';

/**
 * Both ends are kept as exact instants: the start at the first moment of its day, the end at the
 * last. defaultReportDays sets them so, choose in ReportDayRows restores that on every change, and
 * the screen spreads the pair unchanged into useReportGeneration. Code that makes a range
 * elsewhere must keep to this, or the last day would be cut off at the hour at which it was
 * picked.
 */
interface ReportDays {
  readonly start: Date;
  readonly end: Date;
}

/**
 * Gives, for instance, "March 1, 2030". The visible text of a day and its spoken label both use
 * it, so they cannot drift apart.
 */
const DATE_FORMAT = 'MMMM d, yyyy';
const MONTHS = 6;

/**
 * Holds the two choices of the user, the days and the graph layout, and hands them with the ids
 * from the route to useReportGeneration. That hook does the work and returns what the button
 * needs: whether a request runs, whether there is a connection, and the function to start. The
 * hook goes back through the same navigation call as the header's back button.
 */
export function ReassessmentReportScreen(props: ReassessmentReportParams) {
  const { patientId, episodeOfCareId } = props;
  const navigation = useNavigation();
  const palette = usePalette();
  const readableColumn = useReadableColumnStyle();
  // The function itself is passed, not its result, so the range is computed on the first render
  // only. A screen left open past midnight keeps the days it began with.
  const [days, setDays] = useState(defaultReportDays);
  const [graphLayout, setGraphLayout] = useState<GraphLayout>(DEFAULT_GRAPH_LAYOUT);
  // Derived anew from the route on each render and never stored, so title, button label and
  // request follow the same report type.
  const report = reportOf(props);
  // Spreading the days supplies the start and end that the options ask for. A change of range or
  // layout during a request does not touch that request, since generate reads its options before
  // it first waits.
  const { isBusy, isConnected, generate } = useReportGeneration({
    patientId,
    episodeOfCareId,
    isGraphs: report.isGraphs,
    serviceType: report.serviceType,
    ...days,
    graphLayout,
    onDone: navigation.goBack,
  });
  return (
    <View style={[styles.screen, { backgroundColor: palette.background }]}>
      <ScreenHeader flat title={report.title} onBack={navigation.goBack} />
      <ScrollView dataSet={EDGE_TO_EDGE} contentContainerStyle={styles.content}>
        <View style={readableColumn}>
          <View style={[styles.card, { backgroundColor: palette.surface }]}>
            <Icon name="document-text-outline" size={32} color={palette.primary} />
            <Text role="heading" aria-level={2} style={[typography.headline, { color: palette.text }]}>
              Generate Report
            </Text>
            <Text style={[styles.explanation, { color: palette.textSecondary }]}>
              Select a date range to include in the report. The server will compile the learner's goals,
              targets, and progress data into a Word document.
            </Text>
          </View>
          {isConnected ? null : <OfflineBanner />}
          <SectionLabel text="DATE RANGE" />
          <ReportDayRows days={days} onChange={setDays} />
          <SectionLabel text="GRAPH LAYOUT" />
          <GroupedList>
            <GraphLayoutPicker value={graphLayout} onChange={setGraphLayout} />
          </GroupedList>
          <PrimaryActionButton
            label={report.isGraphs ? 'Generate Graphs' : 'Generate Report'}
            icon="document-attach-outline"
            accessibilityHint="Generates the initial or reassessment report as a Word document"
            disabled={!isConnected}
            loading={isBusy}
            onPress={() => void generate()}
            style={styles.generate}
          />
        </View>
      </ScrollView>
    </View>
  );
}

/**
 * Turns the route's report type into a title and the two values that tell the service what to
 * make. A null serviceType means that no type is named: graphs don't have one, and a session may
 * come without one.
 */
function reportOf({ reportType, serviceType }: ReassessmentReportParams) {
  switch (reportType) {
    case 'graphs':
      return { title: 'Export Graphs', isGraphs: true, serviceType: null };
    case 'assessment':
      return { title: 'Initial Assessment Report', isGraphs: false, serviceType: ASSESSMENT_REPORT_TYPE };
    case 'reassessment':
      return { title: 'Reassessment Report', isGraphs: false, serviceType: REASSESSMENT_REPORT_TYPE };
    // Any other report type, or none, ends here and takes the type number from the route, where
    // "12" becomes 12. An empty or absent one becomes null rather than the 0 that Number would
    // make of an empty string.
    default:
      // A session's own type: the server knows which it has a report for.
      return {
        title: 'Reassessment Report',
        isGraphs: false,
        serviceType: serviceType ? Number(serviceType) : null,
      };
  }
}

/** Half a year, today included whole. */
export function defaultReportDays(): ReportDays {
  // The clock is read once, so both ends rest on the same day even around midnight. On 15 August
  // six months back is 15 February, and the added day makes the range 16 February to 15 August,
  // without counting the 15th twice. On 31 August of a common year subMonths stops at 28 February,
  // so the range starts on 1 March.
  const today = new Date();
  return { start: startOfDay(addDays(subMonths(today, MONTHS), 1)), end: endOfDay(today) };
}

interface ReportDayRowsProps {
  readonly days: ReportDays;
  readonly onChange: (days: ReportDays) => void;
}

/**
 * The days belong to the screen; this component keeps only which of them is being picked, and
 * reports each change as a whole new range.
 */
function ReportDayRows({ days, onChange }: ReportDayRowsProps) {
  const palette = usePalette();
  // Names the end being picked; null means that the picker is closed. One picker serves both rows,
  // so this value also decides which date it shows and which limits it has.
  const [edited, setEdited] = useState<keyof ReportDays | null>(null);
  const { start, end } = days;
  // Keeps the start from lying after the end, whatever day comes in: the other end moves along
  // when it would be passed. With 1 to 31 May, choosing 20 April as the end gives 20 April, whole,
  // for both. Otherwise the other end stays as it was.
  const choose = (day: Date) => {
    // The end is the last moment of its day, so picking that same day at any hour is not later and
    // leaves the end alone.
    if (edited === 'start') onChange({ start: startOfDay(day), end: day > end ? endOfDay(day) : end });
    if (edited === 'end') {
      onChange({ start: endOfDay(day) < start ? startOfDay(day) : start, end: endOfDay(day) });
    }
    // Closes the picker. The checks above used the value of this render, so the order of the calls
    // does not matter to them.
    setEdited(null);
  };
  // Builds the row for either end. The field name picks the date, the spoken label and the end
  // that a press opens for editing, so the rows differ only in the arguments given here.
  const dayRow = (field: keyof ReportDays, label: string) => (
    <ThemedListRow
      label={label}
      trailing={
        <Text style={[typography.body, { color: palette.primaryTextStrong }]}>
          {format(days[field], DATE_FORMAT)}
        </Text>
      }
      accessibilityLabel={`${field === 'start' ? 'Start' : 'End'} date: ${format(days[field], DATE_FORMAT)}`}
      accessibilityHint={`Opens date picker for report ${field} date`}
      onPress={() => setEdited(field)}
    />
  );
  // The start may be any day up to the end, while the end may lie between the start and now. The
  // picker has no value while nothing is edited. The store hook inside its props runs on every
  // render, open or closed, which keeps the order of hooks stable.
  return (
    <>
      <GroupedList separatorInset={spacing.md}>
        {dayRow('start', 'From')}
        {dayRow('end', 'To')}
      </GroupedList>
      <DatePickerModal
        visible={edited !== null}
        weekStartsOn={useAuthStore((state) => state.weekStartsOn)}
        value={edited && days[edited]}
        minimumDate={edited === 'end' ? start : undefined}
        maximumDate={edited === 'end' ? new Date() : end}
        onConfirm={choose}
        onCancel={() => setEdited(null)}
      />
    </>
  );
}

function SectionLabel({ text }: { readonly text: string }) {
  const palette = usePalette();
  return (
    <Text
      role="heading"
      aria-level={2}
      style={[commonStyles.sectionHeader, { color: palette.textSecondary }]}
    >
      {text}
    </Text>
  );
}

/**
 * Stands above the date rows for as long as the generate button is disabled for want of a
 * connection, and gives the reason for it. The status role lets screen readers announce the banner
 * without moving the focus.
 */
function OfflineBanner() {
  const palette = usePalette();
  const colors = { backgroundColor: palette.warningBackgroundSoft, borderColor: palette.warningBorderSoft };
  return (
    <View role="status" style={[styles.offline, colors]}>
      <Icon name="cloud-offline-outline" size={20} color={palette.warningTextOnTint} />
      <Text style={[styles.offlineText, { color: palette.warningTextOnTint }]}>
        You are offline. Connect to the internet to generate this report.
      </Text>
    </View>
  );
}

/**
 * The offline text takes the width left beside its icon, so that a long sentence wraps inside the
 * banner instead of running out of it.
 */
const styles = StyleSheet.create({
  screen: { flex: 1 },
  content: { paddingBottom: spacing.xl },
  card: {
    alignItems: 'center',
    gap: spacing.sm,
    margin: spacing.md,
    padding: spacing.lg,
    borderRadius: borderRadius.md,
  },
  explanation: { ...typography.subhead, textAlign: 'center' },
  offline: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    marginHorizontal: spacing.md,
    padding: spacing.smd,
    borderWidth: 1,
    borderRadius: borderRadius.sm,
  },
  offlineText: { ...typography.footnote, flex: 1 },
  generate: { marginTop: spacing.lg, paddingHorizontal: spacing.md },
});
