// Title bar of side panels and picker sheets.
import { StyleSheet, Text, View } from 'react-native';
import { spacing, tapTarget, typography } from '../../ground/theme/themeTokens';
import { Touchable } from '../buttons/Touchable';
import { usePalette } from '../hooks/usePalette';
import { Icon } from '../icons/Icon';
import { useIsDesktop } from '../page/layoutHooks';
import { SheetFeedbackButton } from './SheetFeedbackButton';

/**
 * Lays out one row whose ends depend on the window. On a narrow window Cancel stands on the left
 * and the feedback button on the right. On the desktop there is no left part, and a close icon
 * stands on the right. Both ways out call the same `onClose`, and nothing here hides the sheet, so
 * the caller has to do that in its handler.
 */
export interface ModalHeaderProps {
  readonly title: string;
  readonly onClose: () => void;
  readonly backgroundColor?: string;
  readonly maxFontSizeMultiplier?: number;
  readonly leadingTestID?: string;
  readonly feedbackTestID?: string;
}

export function ModalHeader(props: ModalHeaderProps) {
  const { title, onClose, maxFontSizeMultiplier } = props;
  const isDesktop = useIsDesktop();
  const palette = usePalette();
  // Only a missing colour falls back to the palette's surface, so the bar matches the theme unless
  // the caller paints its sheet differently.
  const backgroundColor = props.backgroundColor ?? palette.surface;
  return (
    <View style={[styles.bar, { backgroundColor, borderBottomColor: palette.separator }]}>
      {isDesktop ? null : (
        <View testID={props.leadingTestID} style={styles.leading}>
          <Touchable accessibilityRole="button" accessibilityLabel="Cancel" onPress={onClose}>
            <Text
              maxFontSizeMultiplier={maxFontSizeMultiplier}
              style={[typography.callout, { color: palette.primaryTextStrong }]}
            >
              Cancel
            </Text>
          </Touchable>
        </View>
      )}
      <Text
        accessibilityRole="header"
        numberOfLines={1}
        maxFontSizeMultiplier={maxFontSizeMultiplier}
        style={[styles.title, { color: palette.text }]}
      >
        {title}
      </Text>
      <View style={styles.trailing}>
        {isDesktop ? (
          <Touchable
            accessibilityRole="button"
            accessibilityLabel="Close"
            onPress={onClose}
            style={tapTarget}
          >
            <Icon name="close" size={22} color={palette.textSecondary} />
          </Touchable>
        ) : (
          <SheetFeedbackButton placement="inSlot" testID={props.feedbackTestID} />
        )}
      </View>
    </View>
  );
}

/**
 * The title may shrink and is held to one line, so a long one is cut short instead of pushing the
 * ends out. The equal minimum width of 60 at both ends keeps a short title near the middle on
 * narrow windows, even when the feedback button renders nothing.
 */
const styles = StyleSheet.create({
  bar: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    paddingHorizontal: spacing.lg,
    paddingVertical: spacing.smd,
    borderBottomWidth: StyleSheet.hairlineWidth,
  },
  title: { ...typography.headline, flexShrink: 1 },
  leading: { minWidth: 60 },
  trailing: { minWidth: 60, alignItems: 'flex-end' },
});
