// The count of a rate; its period is fixed and only shown.
import { useMemo } from 'react';
import { StyleSheet, View } from 'react-native';
import { spacing } from '../../ground/theme/themeTokens';
import type { RatePeriod } from '../../shared/targets/rates';
import { useEventCallback } from '../hooks/useEventCallback';
import { usePalette } from '../hooks/usePalette';
import { LockIcon } from '../icons/LockIcon';
import { countOptions } from './countOptions';
import { DrumPicker } from './DrumPicker';
import type { PickerOption } from './DrumPickerWheel';

/**
 * Shows two wheels side by side: one for the count, which reports a choice together with `id`, and
 * one for the period, which cannot be turned. The chosen count lives with the parent, and the
 * range on offer is worked out from it at each render.
 */
export interface RateCountPickerProps {
  readonly id: string;
  /** Null while none is chosen: then 0 can be chosen, too. */
  readonly count: number | null;
  readonly ratePeriod: RatePeriod;
  readonly onSelect: (id: string, count: number) => void;
}

const USUAL_MOST = 100;
const PERIOD_OPTIONS: readonly PickerOption<RatePeriod>[] = [
  { label: 'Per Minute', value: 'perMinute' },
  { label: 'Per Hour', value: 'perHour' },
];
/**
 * The locked wheel needs a handler like the other one, but its choice must not reach `onSelect`.
 */
const ignoreChange = () => {};

export function RateCountPicker({ id, count, ratePeriod, onSelect }: RateCountPickerProps) {
  const palette = usePalette();
  // Per hour a tapped rate may well be higher: it stays in sight, and can be corrected upwards, too.
  const most = count !== null && count > USUAL_MOST ? count + USUAL_MOST : USUAL_MOST;
  // `countOptions` leaves out its upper bound, hence the + 1. A count of 240 offers 0 to 340; 100
  // or null offers 0 to 100. The memo keeps the same array until the limit moves, as it does when
  // 240 is corrected to 250 and the range grows to 350.
  const countChoices = useMemo(() => countOptions(most + 1), [most]);
  const select = useEventCallback((next: number) => onSelect(id, next));
  return (
    <View style={styles.row}>
      <DrumPicker
        options={countChoices}
        selectedValue={count}
        onValueChange={select}
        theme={palette}
        width={100}
        accessibilityLabel="Count"
      />
      <View testID="rate-period-wheel-clip" inert style={styles.locked}>
        <DrumPicker
          options={PERIOD_OPTIONS}
          selectedValue={ratePeriod}
          onValueChange={ignoreChange}
          theme={palette}
          width={160}
          accessibilityLabel="Period (locked)"
        />
      </View>
      <LockIcon size={14} testID="rate-period-lock-slot" />
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  locked: { opacity: 0.6, pointerEvents: 'none' },
});
