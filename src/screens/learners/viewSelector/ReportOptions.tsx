// The period of a report view and whether it draws graphs.
import { format } from 'date-fns';
import { useState } from 'react';
import { ToggleSwitch } from '../../../components/fields/ToggleSwitch';
import { GroupedList, ThemedListRow } from '../../../components/lists/GroupedList';
import { SectionHeader } from '../../../components/lists/SectionHeader';
import { DatePickerModal } from '../../../components/modals/DatePickerModal';
import { LONG_DATE_FORMAT } from '../../../config/constants';
import type { ReportRange } from '../../../routes/carePlanViews';
import { useAuthStore } from '../../../stores/auth/useAuthStore';

export interface ReportOptionsProps {
  readonly range: ReportRange;
  readonly displayGraphs: boolean;
  readonly onChangeRange: (range: ReportRange) => void;
  readonly onChangeDisplayGraphs: (displayGraphs: boolean) => void;
}

/**
 * The keys match those of ReportRange, so one field name finds the label, the current date and the
 * property to replace.
 */
const DATES = { start: 'Start date', end: 'End date' } as const;
type DateField = keyof typeof DATES;

/**
 * Holds neither the range nor the switch: both come from the parent and go back to it through the
 * callbacks. The one thing kept here is which date is being picked.
 */
export function ReportOptions(props: ReportOptionsProps) {
  const { range, displayGraphs, onChangeRange, onChangeDisplayGraphs } = props;
  // Null means that the calendar is closed. One calendar serves both dates, and this field picks
  // its title, value and limits. With a range from 5 to 31 January, the start can be at most the
  // 31st and the end at least the 5th, which keeps the range in order.
  const [edited, setEdited] = useState<DateField | null>(null);
  const dateRow = (field: DateField) => (
    <ThemedListRow
      label={DATES[field]}
      value={format(range[field], LONG_DATE_FORMAT)}
      accessibilityHint={`Opens a calendar to choose the ${DATES[field].toLowerCase()}`}
      onPress={() => setEdited(field)}
    />
  );
  return (
    <>
      <SectionHeader title="VIEW OPTIONS" />
      <GroupedList separatorInset={16}>
        {dateRow('start')}
        {dateRow('end')}
        <ThemedListRow
          label="Display graphs"
          trailing={
            <ToggleSwitch
              accessibilityLabel="Display graphs"
              value={displayGraphs}
              onValueChange={onChangeDisplayGraphs}
            />
          }
        />
      </GroupedList>
      <DatePickerModal
        visible={edited !== null}
        title={edited ? DATES[edited] : undefined}
        weekStartsOn={useAuthStore((state) => state.weekStartsOn)}
        value={edited ? range[edited] : null}
        minimumDate={edited === 'end' ? range.start : undefined}
        maximumDate={edited === 'start' ? range.end : undefined}
        onConfirm={(day) => {
          // Replaces one end and keeps the other: with "end" being edited, picking 20 January
          // turns 5 to 31 January into 5 to 20 January. The guard also narrows the type, as edited
          // may be null.
          if (edited) onChangeRange({ ...range, [edited]: day });
          setEdited(null);
        }}
        onCancel={() => setEdited(null)}
      />
    </>
  );
}
