/*
 * Shows and edits one optional day, which comes in and goes out as a string, with null for no day.
 * The stored string is parsed into a date for the input, and a date chosen there goes back to the
 * caller as a day key. No state is kept here, so the caller has to pass the new value in again.
 */
import { format } from 'date-fns';
import { MEDIUM_DATE_FORMAT } from '../../../../config/constants';
import { formatDateKey, parseStoredDay } from '../../../../shared/time/calendarDates';
import { ConfigurationRow } from '../../../behaviors/configuration/ConfigurationRow';
import { DateTextInput } from '../../../observations/inputs/DateTextInput';

interface MasteryDateFieldProps {
  /** A stored date. */
  readonly value: string | null;
  readonly isEditable: boolean;
  readonly onChange: (day: string | null) => void;
}

/** The day by which the target should be mastered. */
export function MasteryDateField({ value, isEditable, onChange }: MasteryDateFieldProps) {
  return (
    <ConfigurationRow
      label="Target Mastery Date"
      trailingAccessory={
        <DateTextInput
          value={value ? parseStoredDay(value) : null}
          display={(date) => format(date, MEDIUM_DATE_FORMAT)}
          enabled={isEditable}
          onChange={(date) => onChange(formatDateKey(date))}
          onClear={() => onChange(null)}
          accessibilityLabel="Target mastery date"
        />
      }
    />
  );
}
