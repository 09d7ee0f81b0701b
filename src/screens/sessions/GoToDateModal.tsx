/*
 * Wraps the shared date picker for jumping to a day: confirming passes the date on and then
 * closes, while cancelling only closes.
 */
import { DatePickerModal } from '../../components/modals/DatePickerModal';
import type { WeekDay } from '../../components/pickers/MonthCalendar';

export interface GoToDateModalProps {
  readonly visible: boolean;
  readonly currentDate: Date;
  readonly weekStartsOn: WeekDay;
  readonly onSelectDate: (date: Date) => void;
  readonly onClose: () => void;
}

export function GoToDateModal(props: GoToDateModalProps) {
  const { visible, currentDate, weekStartsOn, onSelectDate, onClose } = props;
  return (
    <DatePickerModal
      visible={visible}
      title="Go to Date"
      value={currentDate}
      weekStartsOn={weekStartsOn}
      onConfirm={(date) => {
        onSelectDate(date);
        // Closing happens here, so `onSelectDate` has only the date to deal with.
        onClose();
      }}
      onCancel={onClose}
    />
  );
}
