// A row of the form: what the field is called, what is chosen, and what can be done about it.
import type { ReactNode } from 'react';
import { type AccessibilityRole, StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../../components/buttons/Touchable';
import { Spinner } from '../../../../components/display/Spinner';
import { usePalette } from '../../../../components/hooks/usePalette';
import { LockIcon } from '../../../../components/icons/LockIcon';
import { ListChevron } from '../../../../components/lists/ListChevron';
import { useIsLargeFontScale } from '../../../../components/page/layoutHooks';
import { spacing, typography } from '../../../../ground/theme/themeTokens';

export interface FieldRowProps {
  readonly label: string;
  /** What is chosen. */
  readonly value: string | null;
  /** What to do while nothing is. */
  readonly prompt: string;
  /** Smaller lines under the value. */
  readonly details?: readonly string[];
  /**
   * False blocks the press and dims the label and the prompt; a chosen value keeps its full color.
   */
  readonly isEnabled: boolean;
  /**
   * Puts a spinner in place of the value and details and reports the row as busy, but does not
   * block the press.
   */
  readonly isLoading?: boolean;
  /**
   * Swaps the chevron or `trailing` for a lock and does nothing else. A row that must not be
   * pressed also needs `isEnabled` to be false.
   */
  readonly isLocked?: boolean;
  /** In place of the chevron. */
  readonly trailing?: ReactNode;
  readonly onPress: () => void;
  readonly testID?: string;
  /**
   * Replaces the whole composed label, so the value and details are no longer read out unless this
   * text contains them.
   */
  readonly accessibilityLabel?: string;
  readonly accessibilityRole?: AccessibilityRole;
  /** More about the value, inside the same pressable area. */
  readonly children?: ReactNode;
}

const LOCK_SIZE = 20;

/**
 * The entire row is one pressable area with one spoken label. By default that label joins the
 * field's name, the value or prompt, and the details: "Service, ABA, Ends May 31". The detail
 * lines also serve as React keys, so they must differ from each other.
 */
export function FieldRow(props: FieldRowProps) {
  const { label, value, prompt, details = [], isEnabled, isLoading = false, isLocked = false } = props;
  const palette = usePalette();
  // With a large font the value moves below the label, since side by side both would be squeezed.
  const isStacked = useIsLargeFontScale();
  const shown = value ?? prompt;
  // The prompt takes the accent color while the row can be pressed, which sets it apart from a
  // chosen value, and a dim one when it can't.
  const color = value ? palette.text : isEnabled ? palette.primaryTextStrong : palette.textTertiaryStrong;
  // False when stacked, which React Native skips in a style array. It doubles as the test for
  // right-aligned text, so the alignment goes with the layout.
  const side = !isStacked && styles.valueAtEnd;
  return (
    <Touchable
      accessibilityRole={props.accessibilityRole ?? 'button'}
      accessibilityLabel={props.accessibilityLabel ?? [label, shown, ...details].join(', ')}
      accessibilityState={{ disabled: !isEnabled, busy: isLoading }}
      testID={props.testID}
      disabled={!isEnabled}
      onPress={props.onPress}
      style={styles.field}
    >
      <View style={styles.row}>
        <View style={[styles.texts, isStacked && styles.stackedTexts]}>
          <Text
            style={[
              typography.body,
              { color: isEnabled ? palette.textSecondary : palette.textTertiaryStrong },
            ]}
          >
            {label}
          </Text>
          <View style={[styles.value, side]}>
            {isLoading ? (
              <Spinner size="small" color={palette.primary} />
            ) : (
              <Text style={[typography.body, side && styles.textAtEnd, { color }]}>{shown}</Text>
            )}
            {isLoading
              ? null
              : details.map((line) => (
                  <Text
                    key={line}
                    style={[typography.caption1, side && styles.textAtEnd, { color: palette.textSecondary }]}
                  >
                    {line}
                  </Text>
                ))}
          </View>
        </View>
        {isLocked ? (
          <LockIcon size={LOCK_SIZE} testID="lock-icon" />
        ) : (
          (props.trailing ?? <ListChevron disabled={!isEnabled} />)
        )}
      </View>
      {props.children}
    </Touchable>
  );
}

/**
 * The row has only a minimum height, so details, stacked text and children can make it taller.
 */
const styles = StyleSheet.create({
  field: { minHeight: 44, paddingHorizontal: spacing.md, paddingVertical: spacing.smd, gap: spacing.sm },
  row: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  texts: { flex: 1, minWidth: 0, flexDirection: 'row', gap: spacing.md },
  stackedTexts: { flexDirection: 'column', gap: spacing.xs },
  value: { minWidth: 0 },
  valueAtEnd: { flex: 1, alignItems: 'flex-end' },
  textAtEnd: { textAlign: 'right' },
});
