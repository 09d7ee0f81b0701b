// Cancel and confirm buttons at the foot of a panel.
import { type StyleProp, StyleSheet, Text, View, type ViewStyle } from 'react-native';
import { lightTheme, spacing } from '../../ground/theme/themeTokens';
import { Touchable } from '../buttons/Touchable';
import { Spinner } from '../display/Spinner';
import { usePalette } from '../hooks/usePalette';

/**
 * Renders a bar with a cancel button and, if a confirm handler is given, a confirm button after
 * it. It keeps no state: the caller says when confirming is impossible or under way, and these
 * flags drive the press handling, the look and the accessibility state. Colours come from the
 * app's palette or, on request, from the light theme.
 */
export interface ModalFooterProps {
  readonly onCancel: () => void;
  readonly cancelLabel?: string;
  /**
   * Leaving it out removes the confirm button altogether, and the other confirm props then have no
   * effect.
   */
  readonly onConfirm?: () => void;
  readonly confirmLabel?: string;
  readonly confirmDisabled?: boolean;
  readonly confirmLoading?: boolean;
  readonly confirmTestID?: string;
  /** Styles the row that holds the buttons, to align them with a column of content. */
  readonly contentStyle?: StyleProp<ViewStyle>;
  /**
   * For a panel that stays light whatever the app's theme: bar, borders and labels then use the
   * light theme's colours.
   */
  readonly onLightSurface?: boolean;
}

export function ModalFooter(props: ModalFooterProps) {
  const { onCancel, cancelLabel = 'Cancel', onConfirm, confirmLabel = 'OK', onLightSurface = false } = props;
  const { confirmDisabled = false, confirmLoading = false } = props;
  const appPalette = usePalette();
  const palette = onLightSurface ? lightTheme : appPalette;
  // Either flag stops presses, which keeps a second press from starting the same work again while
  // it is loading. They look different, though: `confirmDisabled` fades the button to 0.4, while
  // loading alone keeps it at full strength, swaps the label for a spinner and reports it as busy.
  // Cancel is not affected by either, so the user can still leave.
  const blocked = confirmDisabled || confirmLoading;
  return (
    <View style={[styles.bar, { backgroundColor: palette.surface, borderTopColor: palette.separator }]}>
      <View style={[styles.content, props.contentStyle]}>
        <Touchable
          activeOpacity={0.7}
          accessibilityRole="button"
          accessibilityLabel={cancelLabel}
          onPress={onCancel}
          style={[styles.button, { backgroundColor: palette.surface, borderColor: palette.border }]}
        >
          <Text style={[styles.label, { color: palette.text }]}>{cancelLabel}</Text>
        </Touchable>
        {onConfirm ? (
          <Touchable
            activeOpacity={0.7}
            accessibilityRole="button"
            accessibilityLabel={confirmLabel}
            accessibilityState={{ disabled: blocked, busy: confirmLoading }}
            testID={props.confirmTestID}
            disabled={blocked}
            onPress={onConfirm}
            style={[
              styles.button,
              { backgroundColor: palette.primaryFillStrong, borderColor: palette.primaryFillStrong },
              confirmDisabled && styles.disabled,
            ]}
          >
            {confirmLoading ? (
              <Spinner size="small" color="#FFFFFF" />
            ) : (
              <Text style={[styles.label, styles.confirmLabel]}>{confirmLabel}</Text>
            )}
          </Touchable>
        ) : null}
      </View>
    </View>
  );
}

/**
 * The full width gives `flex-end` room to push the buttons to the right. `minWidth` keeps short
 * labels such as "OK" at 84, and longer ones widen their button. The confirm label is white in
 * both themes, as is the spinner that replaces it.
 */
const styles = StyleSheet.create({
  bar: {
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.smd,
    borderTopWidth: StyleSheet.hairlineWidth,
  },
  content: { flexDirection: 'row', justifyContent: 'flex-end', gap: spacing.sm, width: '100%' },
  button: {
    minWidth: 84,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.sm,
    borderWidth: 1,
    borderRadius: 8,
  },
  disabled: { opacity: 0.4 },
  label: { fontSize: 13.5, lineHeight: 20, fontWeight: '600' },
  confirmLabel: { color: '#FFFFFF' },
});
