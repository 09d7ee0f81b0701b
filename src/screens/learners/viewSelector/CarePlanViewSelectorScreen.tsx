// Chooses how a care plan is looked at. Nothing changes until the choice is applied.
import { type RouteProp, useNavigation, useRoute } from '@react-navigation/native';
import { useEffect, useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { FadingBottomBar } from '../../../components/buttons/FadingBottomBar';
import { PrimaryActionButton } from '../../../components/buttons/PrimaryActionButton';
import { ScreenHeader } from '../../../components/headers/ScreenHeader';
import { useFooterGrowth } from '../../../components/hooks/useFooterGrowth';
import { usePalette } from '../../../components/hooks/usePalette';
import { GroupedList } from '../../../components/lists/GroupedList';
import { SectionHeader } from '../../../components/lists/SectionHeader';
import { useReadableColumnStyle } from '../../../components/page/layoutHooks';
import { logger } from '../../../ground/logger/logger';
import {
  CARE_PLAN_VIEWS,
  defaultReportRange,
  parseDateParam,
  type ReportRange,
} from '../../../routes/carePlanViews';
import type { StudentsParams } from '../../../routes/routes';
import { formatDateKey } from '../../../shared/time/calendarDates';
import { dropNavCallback, invokeNavCallback } from '../../../stores/navCallbacks';
import { ReportOptions } from './ReportOptions';
import { ViewOptionRow } from './ViewOptionRow';

type Params = NonNullable<StudentsParams['CarePlanViewSelector']>;

/**
 * Space kept free below the scrolled content so that the bottom bar doesn't cover the last row.
 * The growth reported by the footer's layout is added to it.
 */
const ROOM_FOR_BUTTON = 82;

export function CarePlanViewSelectorScreen() {
  // The route can be opened without params, so they default to an empty object, and the view then
  // to "standard".
  const { params = {} } = useRoute<RouteProp<StudentsParams, 'CarePlanViewSelector'>>();
  const { initialView = 'standard', callbackKey, onApply } = params;
  const navigation = useNavigation();
  const palette = usePalette();
  const readableColumn = useReadableColumnStyle();
  const { growth, onLayout } = useFooterGrowth();

  // Read once per mount. These values are what canApply compares with, so they must not move when
  // the component renders again, for example when the default range shifts at midnight.
  const [initial] = useState(() => readInitialOptions(params));
  const [view, setView] = useState(initialView);
  const [range, setRange] = useState(initial.range);
  const [displayGraphs, setDisplayGraphs] = useState(initial.displayGraphs);
  // Releases the callback when the screen goes away, whether or not the choice was applied. A key
  // used after that finds nothing to call.
  useEffect(() => () => dropNavCallback(callbackKey), [callbackKey]);

  const isReport = view !== 'standard';
  // Compares day keys instead of Date objects: two dates on the same day are equal even when their
  // times differ. Start 2026-01-05 with a new end gives another joined string and so counts as a
  // change.
  const hasNewRange = formatRange(range).join() !== formatRange(initial.range).join();
  // Something has to differ from the starting state before Apply is enabled. A changed period
  // counts for a report view alone, because the standard view hands out no dates.
  const canApply =
    view !== initialView || displayGraphs !== initial.displayGraphs || (isReport && hasNewRange);

  const apply = () => {
    // The standard view passes null for both dates, even if a period was picked before switching
    // back to it.
    const [startDate, endDate] = isReport ? formatRange(range) : [null, null];
    logger.note('[CarePlanViewSelector] Apply: dismissing then navigating in one tick');
    // First, so that a callback that navigates does so from the screen that asked.
    navigation.goBack();
    onApply?.(view, displayGraphs, startDate, endDate);
    // Called in the same handler as goBack, before the cleanup of the unmounted screen drops the
    // key. Deferring this call could lose the choice.
    invokeNavCallback(callbackKey, view, displayGraphs, startDate, endDate);
  };

  return (
    <View style={[styles.screen, { backgroundColor: palette.background }]}>
      <ScreenHeader flat title="Views and Filters" onBack={navigation.goBack} />
      <ScrollView contentContainerStyle={{ paddingBottom: ROOM_FOR_BUTTON + growth }}>
        <View style={readableColumn}>
          <SectionHeader title="View" />
          <View role="radiogroup" aria-label="View">
            <GroupedList separatorInset={50}>
              {CARE_PLAN_VIEWS.map(({ key, label, description }) => (
                <ViewOptionRow
                  key={key}
                  {...{ label, description }}
                  isSelected={key === view}
                  onPress={() => setView(key)}
                />
              ))}
            </GroupedList>
          </View>
          {isReport ? (
            <ReportOptions
              {...{ range, displayGraphs }}
              onChangeRange={setRange}
              onChangeDisplayGraphs={setDisplayGraphs}
            />
          ) : null}
        </View>
      </ScrollView>
      <FadingBottomBar>
        <PrimaryActionButton
          label="Apply"
          accessibilityLabel="Apply view settings"
          disabled={!canApply}
          onPress={apply}
          onLayout={onLayout}
        />
      </FadingBottomBar>
    </View>
  );
}

/**
 * Turns the route's date strings into a range. The default start or end stands in for a param that
 * is absent or can't be parsed, independently of the other: a start of 2026-01-05 is kept although
 * the end is "soon".
 */
function readInitialOptions({ initialDisplayGraphs = false, initialStartDate, initialEndDate }: Params) {
  const { start, end } = defaultReportRange();
  return {
    displayGraphs: initialDisplayGraphs,
    range: { start: parseDateParam(initialStartDate, start), end: parseDateParam(initialEndDate, end) },
  };
}

/**
 * Used both for comparing and for the values handed to the callbacks, so what counts as a change
 * is exactly what the caller would receive. The tuple type lets apply take it apart into start and
 * end.
 */
const formatRange = ({ start, end }: ReportRange) => [formatDateKey(start), formatDateKey(end)] as const;

const styles = StyleSheet.create({ screen: { flex: 1 } });
