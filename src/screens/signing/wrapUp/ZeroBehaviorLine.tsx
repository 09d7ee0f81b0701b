// One behaviour without data: its value, and below it, once opened, the picker that changes it.
import { memo } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { usePalette } from '../../../components/hooks/usePalette';
import { countOptions } from '../../../components/pickers/countOptions';
import { DrumPicker } from '../../../components/pickers/DrumPicker';
import { DurationWheel } from '../../../components/pickers/DurationWheel';
import { PickerToggleRow } from '../../../components/pickers/PickerToggleRow';
import { RateCountPicker } from '../../../components/pickers/RateCountPicker';
import { DURATION_TYPE_UNCONFIGURED_MESSAGE } from '../../../config/measures';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { lacksDurationType } from '../../../services/observations/targetRules';
import { measureOf } from '../../../shared/measures/MEASURES';
import { behaviorValueLabel, measureLabel, type ZeroBehaviorRow } from './zeroBehaviorRows';

/**
 * Draws the card of one row: a pressable line with the name, the measure and the current value,
 * and under it, while isOpen is true, a picker. The card keeps neither the open state nor the
 * value. It reports a press through onToggle and a new value through onChange, both with the row's
 * id, and shows the result when the parent passes new props. The picker depends on the entry of
 * the row's measure: a rate, a duration or a count.
 */
export interface ZeroBehaviorLineProps {
  readonly row: ZeroBehaviorRow;
  readonly isOpen: boolean;
  readonly onToggle: (id: string) => void;
  readonly onChange: (id: string, value: number) => void;
}

const DURATION_COLUMNS = ['HR', 'MIN', 'SEC'] as const;
/**
 * Built once when the module loads, so the wheels of all cards share one array and no render has
 * to build it again.
 */
const VALUE_OPTIONS = countOptions(1000);

/**
 * memo compares props by reference: a card is skipped only while row, isOpen and both callbacks
 * are the same as before. Setting a value must therefore make a new row object; one changed in
 * place would go on showing its old value.
 */
export const ZeroBehaviorLine = memo(function ZeroBehaviorLine(props: ZeroBehaviorLineProps) {
  const { row, isOpen, onToggle, onChange } = props;
  const { surface, text, textSecondary, primaryTextStrong } = usePalette();
  // Serves both the line as a whole and the PickerToggleRow inside it. The outer Touchable is
  // hidden from accessibility and focus, so a screen reader is not offered the same action twice.
  const toggle = () => onToggle(row.id);
  return (
    <View style={[styles.card, { backgroundColor: surface }]}>
      <Touchable
        accessible={false}
        focusable={false}
        activeOpacity={0.7}
        onPress={toggle}
        style={styles.line}
      >
        <View style={styles.texts}>
          <Text style={[typography.body, { color: text }]}>{row.name}</Text>
          <Text style={[typography.caption1, { color: textSecondary }]}>{measureLabel(row)}</Text>
        </View>
        <PickerToggleRow
          valueLabel={behaviorValueLabel(row)}
          toggleA11yHint={`${row.name}, ${measureLabel(row)}`}
          color={primaryTextStrong}
          expanded={isOpen}
          onToggleExpand={toggle}
          style={styles.value}
        />
      </Touchable>
      {isOpen ? (
        <View style={styles.picker}>
          <ValuePicker row={row} onChange={onChange} />
        </View>
      ) : null}
    </View>
  );
});

function ValuePicker({ row, onChange }: Pick<ZeroBehaviorLineProps, 'row' | 'onChange'>) {
  const palette = usePalette();
  const { id, value } = row;
  const { entry } = measureOf(row);
  // RateCountPicker is given the id, so onChange fits as it is; the other pickers report a number
  // alone and need the id added.
  if (entry === 'period') {
    return <RateCountPicker id={id} count={value} ratePeriod={row.ratePeriod} onSelect={onChange} />;
  }
  // All that is neither a period nor an episode is counted on the wheel. Below this line only
  // episodes are left, whose value is in seconds: 90 stands for a minute and a half.
  if (entry !== 'episode') return <BehaviorValueWheel row={row} onChange={onChange} />;
  // Without a duration type a message takes the place of the wheel. Nothing here calls onChange,
  // so the row keeps the value it has.
  if (lacksDurationType(row)) {
    return (
      <Text style={[typography.subhead, { color: palette.text }]}>{DURATION_TYPE_UNCONFIGURED_MESSAGE}</Text>
    );
  }
  return (
    <DurationWheel
      valueSecs={value}
      onChange={(seconds) => onChange(id, seconds)}
      theme={palette}
      columnLabels={DURATION_COLUMNS}
    />
  );
}

/**
 * A component of its own because it calls a hook for its callback: ValuePicker returns early for
 * some measures, and hooks may not come after a conditional return.
 */
function BehaviorValueWheel({ row, onChange }: Pick<ZeroBehaviorLineProps, 'row' | 'onChange'>) {
  const palette = usePalette();
  const change = useEventCallback((value: number) => onChange(row.id, value));
  return (
    <DrumPicker
      options={VALUE_OPTIONS}
      selectedValue={row.value}
      onValueChange={change}
      theme={palette}
      width={200}
      accessibilityLabel={`Select ${row.formOfMeasureDetail}`}
    />
  );
}

const styles = StyleSheet.create({
  card: { marginHorizontal: spacing.md, borderRadius: 14 },
  line: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.smd,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.sm,
  },
  texts: { flex: 1, minWidth: 0 },
  value: { justifyContent: 'flex-end' },
  picker: { alignItems: 'center', paddingHorizontal: spacing.md, paddingBottom: spacing.md },
});
