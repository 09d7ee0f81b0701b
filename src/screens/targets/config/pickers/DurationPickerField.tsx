// A form row for a duration, chosen as hours, minutes and seconds under it.

import { StyleSheet, View } from 'react-native';
import { usePalette } from '../../../../components/hooks/usePalette';
import { DurationWheel } from '../../../../components/pickers/DurationWheel';
import { PickerToggleField } from '../../../../components/pickers/PickerToggleField';
import { formatDuration } from '../../../../shared/time/durations';
import { type InlinePickerProps, SELECT_LABEL } from './inlinePicker';

export interface DurationPickerFieldProps extends InlinePickerProps {
  /**
   * Null means nothing is chosen and shows "Select"; 0 is a chosen duration and goes through
   * formatDuration.
   */
  readonly valueSecs: number | null;
  /**
   * Called by the wheel, and also by the mere opening of an unset field.
   */
  readonly onChange: (seconds: number) => void;
}

export function DurationPickerField(props: DurationPickerFieldProps) {
  const { label, valueSecs, onChange, isExpanded } = props;
  const palette = usePalette();
  const toggle = () => {
    // The wheel shows zero for null, so opening the field makes that zero the real value.
    // Otherwise someone who wants zero and turns nothing would leave the field unset. Closing the
    // row again doesn't bring null back, and an existing value such as 90 is untouched.
    if (!isExpanded && valueSecs === null) onChange(0);
    props.onToggle();
  };
  return (
    <PickerToggleField
      label={label}
      displayValue={valueSecs === null ? SELECT_LABEL : formatDuration(valueSecs)}
      isExpanded={isExpanded}
      onToggle={toggle}
      theme={palette}
      disabled={props.disabled}
    >
      <View style={styles.wheel}>
        <DurationWheel
          valueSecs={valueSecs ?? 0}
          onChange={onChange}
          theme={palette}
          accessibilityPrefix={label}
        />
      </View>
    </PickerToggleField>
  );
}

const styles = StyleSheet.create({ wheel: { flex: 1 } });
