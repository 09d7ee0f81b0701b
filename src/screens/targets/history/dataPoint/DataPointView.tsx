// A stored data point: when and by whom it was recorded, what it holds, its comment, and whether it counts.
import { useNavigation } from '@react-navigation/native';
import { ScrollView, StyleSheet, View } from 'react-native';
import { ScreenHeader } from '../../../../components/headers/ScreenHeader';
import { usePalette } from '../../../../components/hooks/usePalette';
import { GroupedList } from '../../../../components/lists/GroupedList';
import { useReadableColumnStyle } from '../../../../components/page/layoutHooks';
import { formatDate, formatTime } from '../../../../ground/dates/formatDates';
import { featureFlagService } from '../../../../ground/flags/featureFlagService';
import { EDGE_TO_EDGE } from '../../../../ground/theme/edgeToEdge';
import { spacing } from '../../../../ground/theme/themeTokens';
import { scoreDisplayOf } from '../../../../queries/targets/historyItem';
import type { DataPoint } from '../../../../services/observations/manualEntries/loadDataPoint';
import { ConfigurationRow } from '../../../behaviors/configuration/ConfigurationRow';
import { BreadcrumbTitle } from '../../config/header/BreadcrumbTitle';
import { ExclusionSection } from './ExclusionSection';
import { RecordedValues } from './RecordedValues';
import { SessionNote } from './SessionNote';
import { type LoadedDataPoint, useDataPointParams } from './useDataPoint';

interface DataPointViewProps {
  readonly title: string;
  /**
   * Narrows the loaded data to a data point that exists, so the view needs no null checks. The
   * caller has to test for it first and spread it back in.
   */
  readonly loaded: LoadedDataPoint & { readonly dataPoint: DataPoint };
  /** Null for a data point that can't be edited here. */
  readonly onEdit: (() => void) | null;
  /**
   * Loads the data point again. It is handed to the comment and the exclusion section, the two
   * parts below that can change what is stored.
   */
  readonly reload: () => Promise<void>;
}

/**
 * Shows the data point without holding any state: what is on screen comes from loaded, and a
 * change made in one of the sections appears after a reload. Pressing Edit merely calls onEdit,
 * upon which the parent swaps this view for the form.
 */
export function DataPointView({ title, loaded, onEdit, reload }: DataPointViewProps) {
  const { target, dataPoint, form } = loaded;
  // The default applies when the route has no name at all. An empty name stays empty, and the
  // header then falls back to the title.
  const { patientName = form.patientName } = useDataPointParams();
  const { goBack } = useNavigation();
  const palette = usePalette();
  const readableColumn = useReadableColumnStyle();
  // Worked out from the measure's code together with the recorded data. When nothing comes back,
  // the row for the score is left out rather than shown with a dash.
  const score = scoreDisplayOf(dataPoint.codeId, dataPoint);
  // A missing date or recorder shows a dash, while the session row disappears without a start, as
  // for an entry that belongs to no session. A null onEdit leaves the header without an action.
  // The exclusion section depends on a feature flag, so a data point can be shown with no word on
  // whether it counts.
  return (
    <View style={[styles.fill, { backgroundColor: palette.background }]}>
      <ScreenHeader
        flat
        title={patientName || title}
        subtitle={patientName ? title : undefined}
        onBack={goBack}
        trailingActions={onEdit ? [{ text: 'Edit', label: 'Edit data point', onPress: onEdit }] : []}
      />
      <ScrollView dataSet={EDGE_TO_EDGE} contentContainerStyle={[styles.content, readableColumn]}>
        <BreadcrumbTitle title={target.name} theme={palette} style={styles.title} />
        <GroupedList separatorInset={spacing.md}>
          <ConfigurationRow label="Date" value={dataPoint.date ? formatDate(dataPoint.date) : '—'} />
          {dataPoint.sessionStart ? (
            <ConfigurationRow label="Session" value={sessionTimes(dataPoint)} />
          ) : null}
          <ConfigurationRow label="Recorded by" value={dataPoint.performerName ?? '—'} valueFlex />
          {score ? <ConfigurationRow label="Score" value={score} valueColor={palette.text} /> : null}
        </GroupedList>
        <RecordedValues target={target} dataPoint={dataPoint} />
        <SessionNote dataPoint={dataPoint} reload={reload} />
        {featureFlagService.isEnabled('enableClinicalDataExclusion') ? (
          <ExclusionSection dataPoint={dataPoint} reload={reload} />
        ) : null}
      </ScrollView>
    </View>
  );
}

/**
 * A missing time becomes an empty array, which flatMap drops, so a session without an end shows
 * its start alone and no dangling dash. With both, the two times stand on either side of the dash.
 */
const sessionTimes = ({ sessionStart, sessionEnd }: DataPoint): string =>
  [sessionStart, sessionEnd].flatMap((time) => (time ? formatTime(time) : [])).join(' – ');

const styles = StyleSheet.create({
  fill: { flex: 1 },
  content: { paddingTop: spacing.sm, paddingBottom: spacing.xl },
  title: { paddingHorizontal: spacing.md },
});
