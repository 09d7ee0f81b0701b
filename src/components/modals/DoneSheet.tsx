// A sheet that shows something and is put away with "Done". It takes as much height as its content needs.
import type { ReactNode } from 'react';
import { ScrollView, type ScrollViewProps, StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { borderRadius, spacing, typography } from '../../ground/theme/themeTokens';
import { Touchable } from '../buttons/Touchable';
import { usePalette } from '../hooks/usePalette';
import { useModalPanelLayout } from '../page/layoutHooks';
import { AppModal } from './AppModal';
import { SheetLayer } from './SheetLayer';

/**
 * Places a header, a scrolling body and an optional footer in a column inside SheetLayer and
 * AppModal. The "Done" control, the layer's dismissal and the platform's close request all lead to
 * the one `onClose`, and the owner hides the sheet by changing `visible`. The palette comes from a
 * hook, so callers pass no theme.
 */
export interface DoneSheetProps {
  readonly visible: boolean;
  readonly title: string;
  readonly onClose: () => void;
  readonly testID?: string;
  /** Stays below the scrolling content. */
  readonly footer?: ReactNode;
  /**
   * Spread before `bounces` and `style`, so those two cannot be changed from outside; other props,
   * such as `contentContainerStyle` or `onScroll`, get through.
   */
  readonly scrollProps?: ScrollViewProps;
  readonly children: ReactNode;
}

/**
 * At a window height of 800 the whole sheet, header and footer included, may reach 680.
 */
const MAX_HEIGHT_SHARE = 0.85;

export function DoneSheet({
  visible,
  title,
  onClose,
  testID,
  footer,
  scrollProps,
  children,
}: DoneSheetProps) {
  const palette = usePalette();
  // Applied as the last style of the sheet, so where it sets the same key it overrides the corners
  // or the height limit.
  const { panel } = useModalPanelLayout();
  const maxHeight = useWindowDimensions().height * MAX_HEIGHT_SHARE;
  return (
    <AppModal visible={visible} transparent animationType="fade" onRequestClose={onClose} aria-label={title}>
      <SheetLayer overlayColor={palette.modalOverlay} onDismiss={onClose}>
        <View testID={testID} style={[styles.sheet, { maxHeight, backgroundColor: palette.surface }, panel]}>
          <View style={[styles.header, { borderBottomColor: palette.separator }]}>
            <Text accessibilityRole="header" style={[typography.headline, { color: palette.text }]}>
              {title}
            </Text>
            <Touchable accessibilityRole="button" accessibilityLabel="Done" hitSlop={8} onPress={onClose}>
              <Text style={[typography.headline, { color: palette.primaryTextStrong }]}>Done</Text>
            </Touchable>
          </View>
          <ScrollView {...scrollProps} bounces={false} style={styles.body}>
            {children}
          </ScrollView>
          {footer}
        </View>
      </SheetLayer>
    </AppModal>
  );
}

/**
 * The body neither grows nor insists on its full height: short content leaves the sheet short, and
 * content that would exceed the limit makes the body shrink and scroll, so header and footer stay
 * visible.
 */
const styles = StyleSheet.create({
  sheet: { borderTopLeftRadius: borderRadius.lg, borderTopRightRadius: borderRadius.lg, overflow: 'hidden' },
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.smd,
    borderBottomWidth: StyleSheet.hairlineWidth,
  },
  body: { flexGrow: 0, flexShrink: 1 },
});
