// The sheet of the form's lists: a title between "Cancel" and an optional action, over rows that scroll.
import type { ReactNode } from 'react';
import { StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { Touchable } from '../../../../components/buttons/Touchable';
import { usePalette } from '../../../../components/hooks/usePalette';
import { AppModal } from '../../../../components/modals/AppModal';
import { SheetLayer } from '../../../../components/modals/SheetLayer';
import { useModalPanelLayout } from '../../../../components/page/layoutHooks';
import { SEEN_FIRST } from '../../../../components/page/restingHand';
import { borderRadius, spacing, typography } from '../../../../ground/theme/themeTokens';

/**
 * The sheet is controlled: it never hides itself, and each way out ends in a callback to the
 * caller.
 */
export interface ChoiceSheetProps {
  readonly visible: boolean;
  readonly title: string;
  /**
   * Runs for the close button, for a dismissal through the overlay and for the modal's own close
   * request, such as the Android back button. Work that belongs only to "Cancel" can't be told
   * apart here.
   */
  readonly onClose: () => void;
  /** Null for a list that keeps every choice at once. */
  readonly closeLabel?: string | null;
  /**
   * Pressing it doesn't call onClose, so its handler has to see to closing too. Without an action,
   * an empty block takes its place in the header.
   */
  readonly action?: { readonly label: string; readonly onPress: () => void };
  /**
   * Content that can grow past the height limit has to scroll by itself, as the sheet clips what
   * overflows.
   */
  readonly children: ReactNode;
}

/**
 * Share of the window height: a window 800 high allows a sheet of at most 560.
 */
const MAX_HEIGHT_SHARE = 0.7;

export function ChoiceSheet(props: ChoiceSheetProps) {
  // The default replaces undefined only. Null passes through and puts a spacer where the button
  // would be.
  const { visible, title, onClose, closeLabel = 'Cancel', action, children } = props;
  const palette = usePalette();
  const { panel } = useModalPanelLayout();
  // The hook renders again when the window changes size, so the limit follows a rotation.
  const maxHeight = useWindowDimensions().height * MAX_HEIGHT_SHARE;
  // The panel style comes last in the array, so whatever it sets wins over the height limit and
  // the background given here.
  return (
    <AppModal visible={visible} transparent animationType="fade" onRequestClose={onClose} aria-label={title}>
      <SheetLayer overlayColor={palette.modalOverlay} dismissLabel="Close picker" onDismiss={onClose}>
        <View
          dataSet={SEEN_FIRST}
          style={[styles.sheet, { maxHeight, backgroundColor: palette.surface }, panel]}
        >
          <View style={[styles.header, { borderBottomColor: palette.separator }]}>
            {closeLabel ? (
              <HeaderButton label={closeLabel} onPress={onClose} />
            ) : (
              <View style={styles.side} />
            )}
            <Text
              accessibilityRole="header"
              numberOfLines={1}
              style={[styles.title, { color: palette.text }]}
            >
              {title}
            </Text>
            {action ? <HeaderButton {...action} isStrong /> : <View style={styles.side} />}
          </View>
          {children}
        </View>
      </SheetLayer>
    </AppModal>
  );
}

/**
 * The header's two buttons share this shape, and an action can be spread straight into it.
 */
interface HeaderButtonProps {
  readonly label: string;
  readonly onPress: () => void;
  readonly isStrong?: boolean;
}

/**
 * The strong variant serves the action: headline type, and text aligned to the outer edge so that
 * it mirrors the close button.
 */
function HeaderButton({ label, onPress, isStrong = false }: HeaderButtonProps) {
  const color = usePalette().primaryTextStrong;
  return (
    <Touchable
      accessibilityRole="button"
      accessibilityLabel={label}
      hitSlop={8}
      onPress={onPress}
      style={[styles.side, isStrong && styles.trailing]}
    >
      <Text style={[isStrong ? typography.headline : typography.body, { color }]}>{label}</Text>
    </Touchable>
  );
}

/**
 * Buttons and spacers share a minimum width of 60, which keeps the title centred when one side is
 * empty. A label wider than that pushes the title off centre, and a long title is cut to one line.
 */
const styles = StyleSheet.create({
  sheet: { borderTopLeftRadius: borderRadius.lg, borderTopRightRadius: borderRadius.lg, overflow: 'hidden' },
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.smd,
    borderBottomWidth: StyleSheet.hairlineWidth,
  },
  side: { minWidth: 60 },
  trailing: { alignItems: 'flex-end' },
  title: { ...typography.headline, flex: 1, textAlign: 'center' },
});
