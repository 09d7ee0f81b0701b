import type { PickerOption } from './DrumPickerWheel';

/** Picker options for the numbers from 0 up to but not including `count`. */
export function countOptions(count: number): PickerOption<number>[] {
  return Array.from({ length: count }, (_, value) => ({ label: String(value), value }));
}
