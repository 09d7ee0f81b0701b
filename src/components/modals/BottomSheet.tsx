// A titled sheet that rises from the bottom of a phone and stands centred on the desktop. Its close control, a press
// beside it and the platform's close request all call `onClose`.
import type { ReactNode } from 'react';
import { ScrollView, StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { borderRadius, spacing, type ThemePalette, typography } from '../../ground/theme/themeTokens';
import { Touchable } from '../buttons/Touchable';
import { useModalPanelLayout } from '../page/layoutHooks';
import { AppModal } from './AppModal';
import { SheetLayer } from './SheetLayer';

/**
 * Stays controlled by its parent: visibility comes in as a prop and this code holds no state, so
 * the sheet goes away when the owner answers `onClose` by setting `visible` to false. The content
 * passes through AppModal, then SheetLayer, into a column made of a fixed header and a scrolling
 * body. Height follows the content up to a share of the window, after which the body scrolls and
 * the header stays in place.
 */
export interface BottomSheetProps {
  readonly visible: boolean;
  readonly title: string;
  readonly onClose: () => void;
  readonly closeLabel?: string;
  readonly closeTestID?: string;
  readonly theme: ThemePalette;
  /**
   * Colours the area below the header, which keeps `theme.surface` whatever is given here.
   */
  readonly bodyBackgroundColor?: string;
  readonly children?: ReactNode;
}

/**
 * Taken from the current window height, so a rotation or resize recomputes it: a window 800 high
 * allows a sheet of at most 560.
 */
const MAX_HEIGHT_SHARE = 0.7;

export function BottomSheet(props: BottomSheetProps) {
  const { visible, title, onClose, theme, bodyBackgroundColor, children } = props;
  // `panel` comes last in the sheet's style array, so a key it sets wins over the corners, height
  // limit and background set before it.
  const { panel } = useModalPanelLayout();
  const maxHeight = useWindowDimensions().height * MAX_HEIGHT_SHARE;
  const backgroundColor = bodyBackgroundColor ?? theme.surface;
  return (
    <AppModal visible={visible} transparent animationType="slide" onRequestClose={onClose} aria-label={title}>
      <SheetLayer overlayColor={theme.modalOverlay} onDismiss={onClose}>
        <View style={[styles.sheet, { maxHeight, backgroundColor }, panel]}>
          <SheetHeader {...props} />
          <ScrollView contentContainerStyle={styles.body}>{children}</ScrollView>
        </View>
      </SheetLayer>
    </AppModal>
  );
}

/**
 * Gets all the sheet's props spread into it. The default for `closeLabel` lives here, and it
 * serves as both the visible text and the accessible name.
 */
function SheetHeader({ title, onClose, closeLabel = 'Close', closeTestID, theme }: BottomSheetProps) {
  return (
    <View style={[styles.header, { backgroundColor: theme.surface, borderBottomColor: theme.separator }]}>
      <Text accessibilityRole="header" numberOfLines={2} style={[styles.title, { color: theme.text }]}>
        {title}
      </Text>
      <Touchable
        accessibilityRole="button"
        accessibilityLabel={closeLabel}
        testID={closeTestID}
        onPress={onClose}
      >
        <Text style={[typography.body, { color: theme.primaryTextStrong }]}>{closeLabel}</Text>
      </Touchable>
    </View>
  );
}

/**
 * `overflow: 'hidden'` clips the header's own background to the rounded top corners. The title's
 * `flex: 1` makes a long title wrap and truncate instead of pushing the close control out.
 */
const styles = StyleSheet.create({
  sheet: {
    borderTopLeftRadius: borderRadius.lg,
    borderTopRightRadius: borderRadius.lg,
    paddingBottom: 32,
    overflow: 'hidden',
  },
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: spacing.md,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.sm,
    borderBottomWidth: StyleSheet.hairlineWidth,
  },
  title: { ...typography.headline, flex: 1 },
  body: { padding: spacing.md, gap: spacing.sm },
});
