// The header of a form that covers the page: "Cancel", the title, and "OK".
import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { Spinner } from '../../../components/display/Spinner';
import { usePalette } from '../../../components/hooks/usePalette';
import { useTitleFocus } from '../../../components/page/useTitleFocus';
import { useTopInset } from '../../../components/page/windowControlsInset';
import { EDGE_TO_EDGE } from '../../../ground/theme/edgeToEdge';
import { HEADER_MAX_FONT_SCALE } from '../../../ground/theme/layoutConstants';
import { spacing, typography } from '../../../ground/theme/themeTokens';

export interface FormHeaderProps {
  readonly title: string;
  /** Stands after the title. */
  readonly titleAccessory?: ReactNode;
  /**
   * Accessibility label only; the visible text stays "Cancel".
   */
  readonly cancelLabel?: string;
  /**
   * Like cancelLabel, it changes what is announced, not the "OK" that is shown.
   */
  readonly confirmLabel?: string;
  readonly confirmTestID?: string;
  /**
   * Blocks the press, greys the text and is announced as disabled.
   */
  readonly isConfirmDisabled?: boolean;
  /**
   * Puts a spinner in place of the OK button, so onConfirm can't be called from here while a save
   * runs; Cancel stays pressable.
   */
  readonly isSaving?: boolean;
  readonly testID?: string;
  readonly onCancel: () => void;
  readonly onConfirm: () => void;
}

/**
 * Widens the area that takes a press by 12 on each side without moving the layout; the OK button
 * uses it too.
 */
const CANCEL_HIT_SLOP = 12;

/**
 * Keeps no form state of its own: the owner decides through the props whether OK is enabled or
 * busy, and learns of presses through onCancel and onConfirm.
 */
export function FormHeader(props: FormHeaderProps) {
  const { title, isConfirmDisabled = false, isSaving = false, onCancel, onConfirm } = props;
  const palette = usePalette();
  // Pads the band rather than the row, so that the band's background also fills the inset at the
  // top.
  const paddingTop = useTopInset();
  const strong = palette.primaryTextStrong;
  return (
    <View
      testID={props.testID}
      dataSet={EDGE_TO_EDGE}
      style={[
        styles.band,
        { paddingTop, backgroundColor: palette.surface, borderBottomColor: palette.separator },
      ]}
    >
      <View style={styles.row}>
        <View style={styles.side}>
          <Touchable
            accessibilityRole="button"
            accessibilityLabel={props.cancelLabel ?? 'Cancel'}
            hitSlop={CANCEL_HIT_SLOP}
            onPress={onCancel}
          >
            <Text maxFontSizeMultiplier={HEADER_MAX_FONT_SCALE} style={[typography.body, { color: strong }]}>
              Cancel
            </Text>
          </Touchable>
        </View>
        <View style={styles.middle}>
          <Text
            {...useTitleFocus()}
            accessibilityRole="header"
            numberOfLines={1}
            maxFontSizeMultiplier={HEADER_MAX_FONT_SCALE}
            style={[typography.headline, { color: palette.text }]}
          >
            {title}
          </Text>
          {props.titleAccessory}
        </View>
        <View style={[styles.side, styles.end]}>
          {isSaving ? (
            <Spinner size="small" color={palette.primary} />
          ) : (
            <Touchable
              accessibilityRole="button"
              accessibilityLabel={props.confirmLabel ?? 'OK'}
              accessibilityState={{ disabled: isConfirmDisabled }}
              testID={props.confirmTestID}
              disabled={isConfirmDisabled}
              hitSlop={CANCEL_HIT_SLOP}
              onPress={onConfirm}
            >
              <Text
                maxFontSizeMultiplier={HEADER_MAX_FONT_SCALE}
                style={[styles.confirm, { color: isConfirmDisabled ? palette.textTertiary : strong }]}
              >
                OK
              </Text>
            </Touchable>
          )}
        </View>
      </View>
    </View>
  );
}

/**
 * Both sides are at least 60 wide, which keeps the title in place when OK gives way to the
 * spinner, as long as neither side outgrows that. The middle has minWidth 0 so that a long title
 * is cut off instead of pushing the buttons out.
 */
const styles = StyleSheet.create({
  band: { borderBottomWidth: StyleSheet.hairlineWidth },
  row: { flexDirection: 'row', alignItems: 'center', minHeight: 52, paddingHorizontal: spacing.md },
  side: { minWidth: 60, alignItems: 'flex-start' },
  end: { alignItems: 'flex-end' },
  middle: { flex: 1, minWidth: 0, flexDirection: 'row', alignItems: 'center', justifyContent: 'center' },
  confirm: { ...typography.body, fontWeight: '700' },
});
