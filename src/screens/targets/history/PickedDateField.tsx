/*
 * Joins a date field with a modal picker that it opens. The date itself belongs to the parent:
 * both ways of entering a day end in `onChange`, and the new value comes back as `date`. The only
 * state kept here is whether the picker is open.
 */
import { useState } from 'react';
import { usePalette } from '../../../components/hooks/usePalette';
import { DatePickerModal } from '../../../components/modals/DatePickerModal';
import { spacing } from '../../../ground/theme/themeTokens';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { SessionDateField } from '../../observations/inputs/SessionDateField';

interface PickedDateFieldProps {
  readonly label?: string;
  readonly date: Date;
  readonly minimumDate?: Date;
  /** Today when missing. */
  readonly maximumDate?: Date;
  readonly onChange: (date: Date) => void;
}

/** The day of an entry, typed or picked. */
export function PickedDateField(props: PickedDateFieldProps) {
  // The default is evaluated anew on each render, so on a screen left open past midnight the limit
  // moves on with the next render.
  const { label, date, minimumDate, maximumDate = new Date(), onChange } = props;
  const [isOpen, setIsOpen] = useState(false);
  return (
    <>
      <SessionDateField
        label={label}
        date={date}
        onPress={() => setIsOpen(true)}
        onChange={onChange}
        maximumDate={maximumDate}
        theme={usePalette()}
        style={{ paddingHorizontal: spacing.md }}
      />
      <DatePickerModal
        visible={isOpen}
        weekStartsOn={useAuthStore((state) => state.weekStartsOn)}
        value={date}
        minimumDate={minimumDate}
        maximumDate={maximumDate}
        onConfirm={(day) => {
          // Only confirming reports a day; cancelling just closes the picker and leaves `date` as
          // it was.
          onChange(day);
          setIsOpen(false);
        }}
        onCancel={() => setIsOpen(false)}
      />
    </>
  );
}
