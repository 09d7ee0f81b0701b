// What the sessions screen keeps for the billable hours card: the report period, the selected part, and the sessions that the
// calendar is left with.
import { type Day, format } from 'date-fns';
import { useEffect, useMemo, useState } from 'react';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import type { Session } from '../../../services/sessions/list/Session';
import { useSessionsStore } from '../../../stores/sessions/useSessionsStore';
import { useIsPeriodLoaded } from '../calendar/useIsPeriodLoaded';
import type { BillableHoursCardProps, BillableReport } from './BillableHoursCard';
import { type BillablePart, summarizeBillable } from './billableSummary';
import type { ReportPeriodPickerProps } from './ReportPeriodPicker';
import {
  formatPeriodRange,
  isSamePeriod,
  periodOfDays,
  type ReportPeriod,
  reportPeriodLabel,
} from './reportPeriods';
import { useBillableCardExpanded } from './useBillableCardExpanded';
import { useBillableReport } from './useBillableReport';

export interface BillableHoursOptions {
  /** The days that the calendar shows. */
  readonly days: readonly Date[];
  /** An error or a notice stands in the calendar's place. */
  readonly hasNotice: boolean;
  readonly weekStartsOn: Day;
  readonly dark: boolean;
  /** Shows the week in the calendar. */
  readonly onShowWeek: (firstDay: Date) => void;
}

export interface BillableHours {
  /** Null while there is no card. */
  readonly card: BillableHoursCardProps | null;
  readonly picker: ReportPeriodPickerProps;
  readonly calendarSessions: readonly Session[];
}

export function useBillableHours(options: BillableHoursOptions): BillableHours {
  const { days, weekStartsOn } = options;
  const { sessions, filters, isLoading, filtersCount } = useSessionsStore();
  const isOn = featureFlagService.isEnabled('enableBillableHoursSummary');
  const [expanded, toggleExpanded] = useBillableCardExpanded(isOn);
  const [isPickerOpen, setIsPickerOpen] = useState(false);

  const calendarPeriod = periodOfDays(days[0] ?? filters.date, days.at(-1) ?? filters.date);
  const periodKey = isOn ? `${filters.viewMode}:${format(calendarPeriod.start, 'yyyy-MM-dd')}` : 'off';
  // A sync has the sessions read anew: the card must not go meanwhile, nor the calendar move below the pointer.
  const isLoaded = useIsPeriodLoaded(periodKey, {
    isLoading,
    hasFailed: options.hasNotice,
    isEmpty: sessions.length === 0,
  });
  const isShown = isOn && filters.viewMode !== 'agenda' && isLoaded && !options.hasNotice;
  const [selection, setSelection] = useState<{ part: BillablePart | null; periodKey: string } | null>(null);
  const [chosenPeriod, setChosenPeriod] = useState<ReportPeriod | null>(null);
  useEffect(() => {
    if (!isOn) setChosenPeriod(null);
  }, [isOn]);
  // Coming back to the days later finds them whole again.
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs for each new period
  useEffect(() => setSelection(null), [periodKey]);
  const choosePeriod = (period: ReportPeriod | null) => {
    setIsPickerOpen(false);
    setChosenPeriod(period && !isSamePeriod(period, calendarPeriod) ? period : null);
    setSelection(null);
  };

  const reportPeriod = chosenPeriod && !isSamePeriod(chosenPeriod, calendarPeriod) ? chosenPeriod : null;
  const report = useBillableReport(isOn ? reportPeriod : null, weekStartsOn);
  const calendarSummary = useMemo(
    () => (isShown ? summarizeBillable(sessions, days) : null),
    [isShown, sessions, days],
  );
  const selectedPart = !reportPeriod && selection?.periodKey === periodKey ? (selection?.part ?? null) : null;
  const now = new Date();
  const reportProps: BillableReport | null = reportPeriod && {
    dates: formatPeriodRange(reportPeriod, now),
    calendarDates: formatPeriodRange(calendarPeriod, now),
    onFollowCalendar: () => choosePeriod(null),
    weeks: report.weeks,
    onSelectWeek: ({ start }) => options.onShowWeek(start),
    unavailable: report.summary ? null : report.failed ? 'failed' : 'loading',
  };
  return {
    card: isShown
      ? {
          summary: reportPeriod ? report.summary : calendarSummary,
          filtered: filtersCount() > 0,
          expanded,
          onToggleExpanded: toggleExpanded,
          selectedPart,
          onSelectPart: (part) => setSelection({ part, periodKey }),
          dark: options.dark,
          periodLabel: reportPeriodLabel(reportPeriod ?? calendarPeriod, now, weekStartsOn),
          onOpenPeriod: () => setIsPickerOpen(true),
          report: reportProps,
        }
      : null,
    picker: {
      visible: isPickerOpen,
      selected: reportPeriod ?? calendarPeriod,
      weekStartsOn,
      onSelect: choosePeriod,
      onClose: () => setIsPickerOpen(false),
    },
    calendarSessions: (selectedPart && calendarSummary?.sessionsByPart[selectedPart]) ?? sessions,
  };
}
