/*
 * Lets a day be typed into a field or picked in a modal, with both ways reporting through the same
 * onChange. The date belongs to the caller, and only whether the modal is open is kept here.
 */
import { useState } from 'react';
import { usePalette } from '../../components/hooks/usePalette';
import { DatePickerModal } from '../../components/modals/DatePickerModal';
import { spacing } from '../../components/theme/themeTokens';
import { SessionDateField } from '../dataCollection/inputs/SessionDateField';

interface PickedDateFieldProps {
  readonly label?: string;
  readonly date: Date;
  readonly minimumDate?: Date;
  readonly onChange: (date: Date) => void;
}

/** The day of an entry, today at the latest, typed or picked. */
export function PickedDateField({ label, date, minimumDate, onChange }: PickedDateFieldProps) {
  const [isOpen, setIsOpen] = useState(false);
  // Taken anew on each render, so the latest allowed day moves on when the component renders after
  // midnight.
  const today = new Date();
  return (
    <>
      <SessionDateField
        label={label}
        date={date}
        onPress={() => setIsOpen(true)}
        onChange={onChange}
        maximumDate={today}
        theme={usePalette()}
        style={{ paddingHorizontal: spacing.md }}
      />
      <DatePickerModal
        visible={isOpen}
        value={date}
        minimumDate={minimumDate}
        maximumDate={today}
        onConfirm={(day) => {
          // Only a confirmed day is reported; cancelling closes the modal and leaves the date as
          // it was.
          onChange(day);
          setIsOpen(false);
        }}
        onCancel={() => setIsOpen(false)}
      />
    </>
  );
}
