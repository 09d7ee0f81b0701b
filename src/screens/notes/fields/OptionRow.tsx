// One option of a choice: a round mark and its label.
import { memo } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { CheckIcon } from '../../../components/icons/statusIcons';
import { useIsDesktop } from '../../../components/page/layoutHooks';
import { spacing, typography } from '../../../ground/theme/themeTokens';

export interface OptionRowProps {
  readonly label: string;
  /**
   * Changes only what is announced; the mark is round for both roles.
   */
  readonly checked: boolean;
  /** Of one option among several, or of several. */
  readonly role: 'radio' | 'checkbox';
  /**
   * Without it the row is disabled, in its accessibility state as well as for presses.
   */
  readonly onPress?: () => void;
}

/**
 * OptionDetailInput adds `spacing.smd`, the row's gap, to this size to line its text up with the
 * label. Changing the mark or the gap in one place only would break that.
 */
export const OPTION_MARK_SIZE = { phone: 24, desktop: 18 } as const;

/**
 * `memo` compares props shallowly, so a row is skipped when label, state and handler are all
 * unchanged; a newly made `onPress` draws it again.
 */
export const OptionRow = memo(({ label, checked, role, onPress }: OptionRowProps) => {
  const palette = usePalette();
  const isDesktop = useIsDesktop();
  const disabled = !onPress;
  return (
    <Touchable
      accessibilityRole={role}
      accessibilityLabel={label}
      accessibilityState={{ checked, disabled }}
      disabled={disabled}
      onPress={onPress}
      style={[styles.row, isDesktop && styles.desktopRow]}
    >
      <CheckMark checked={checked} />
      <Text style={[styles.label, { color: palette.text }]}>{label}</Text>
    </Touchable>
  );
});

export function CheckMark({ checked }: { readonly checked: boolean }) {
  const palette = usePalette();
  // Half the size as radius makes the mark a circle: 24 gives 12. The tick takes 0.7 of the size,
  // so 16.8 on a phone and 12.6 on a desktop.
  const size = useIsDesktop() ? OPTION_MARK_SIZE.desktop : OPTION_MARK_SIZE.phone;
  // Unchecked sets no background, so whatever lies behind the row shows through the ring.
  const colors = checked
    ? { borderColor: palette.primaryFillStrong, backgroundColor: palette.primaryFillStrong }
    : { borderColor: palette.textTertiary };
  return (
    <View
      dataSet={{ rowMark: 'true' }}
      style={[styles.mark, { width: size, height: size, borderRadius: size / 2 }, colors]}
    >
      {checked ? <CheckIcon size={size * 0.7} color="#FFFFFF" /> : null}
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: spacing.smd, minHeight: 48, paddingVertical: 8 },
  desktopRow: { minHeight: 38, paddingVertical: 4 },
  mark: { alignItems: 'center', justifyContent: 'center', borderWidth: 1.5 },
  label: { ...typography.subhead, flexShrink: 1 },
});
