// A list from which one entry is chosen; entries that are out of reach are shown and do nothing.
import { ScrollView } from 'react-native';
import { ChoiceSheet } from './ChoiceSheet';
import { type PickerItem, PickerRow } from './PickerRow';

export interface PickerModalProps<Value extends string | number> {
  readonly visible: boolean;
  readonly title: string;
  readonly items: readonly PickerItem<Value>[];
  /**
   * Null or undefined leaves every row without a checkmark.
   */
  readonly selectedValue?: Value | null;
  /**
   * Not called when the entry that is already selected is pressed.
   */
  readonly onSelect: (value: Value) => void;
  readonly onClose: () => void;
}

export function PickerModal<Value extends string | number>(props: PickerModalProps<Value>) {
  const { visible, title, items, selectedValue, onSelect, onClose } = props;
  // No action is passed, so the header holds only the close button and a press on a row is what
  // makes the choice.
  return (
    <ChoiceSheet visible={visible} title={title} onClose={onClose}>
      <ScrollView>
        {items.map((item) => (
          <PickerRow
            key={item.value}
            item={item}
            isSelected={item.value === selectedValue}
            onPress={() => {
              // A repeated choice just closes the list, so the caller's handler sees real changes
              // only. The choice is reported before the close, while the caller still has the list
              // open.
              if (item.value !== selectedValue) onSelect(item.value);
              onClose();
            }}
          />
        ))}
      </ScrollView>
    </ChoiceSheet>
  );
}
