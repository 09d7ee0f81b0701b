// The sheet under the page that holds the signature pads, so that the note can be read while they stay in place.
import type { ReactNode, Ref } from 'react';
import { Animated, ScrollView, StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { useReadableColumnStyle } from '../../../components/page/layoutHooks';
import { CARD_AREA_STYLE } from '../../../ground/theme/layoutConstants';
import { borderRadius, spacing, typography } from '../../../ground/theme/themeTokens';
import { type SignaturePads, signedSummary } from './signatureRules';
import { COMPACT_ROW_HEIGHT, GRABBER_ROW_HEIGHT } from './usePadLayout';
import type { SignatureSheetControls } from './useSignatureSheet';

/**
 * `sheet` has to be the controls object that usePadLayout returns: its panel height and its
 * compact flag are worked out from the same row heights as the styles below.
 */
export interface SignaturesSheetProps {
  readonly sheet: SignatureSheetControls;
  /**
   * Disables the grabber button. The drag handlers stay on the row around it, so a drag is held
   * back by the controls in `sheet`, which usePadLayout tells of the lock on its own.
   */
  readonly held: boolean;
  /** A stroke is being drawn: the pads stay where they are. */
  readonly isDrawing: boolean;
  /**
   * Read for the compact row's summary; the pads themselves come in as `children`.
   */
  readonly pads: SignaturePads;
  /**
   * Goes to the inner ScrollView, which stays mounted when its content switches between the
   * compact row and the pads, so the ref outlives that switch.
   */
  readonly scrollRef: Ref<ScrollView>;
  /**
   * Rendered while the sheet isn't compact. Going compact unmounts them, so whatever must survive
   * that, such as a finished signature, has to be kept above this component.
   */
  readonly children: ReactNode;
}

export function SignaturesSheet({ sheet, held, isDrawing, pads, scrollRef, children }: SignaturesSheetProps) {
  const { surface, separator, textTertiary } = usePalette();
  const column = useReadableColumnStyle();
  // `isExpanded` is asked first in the grabber's label, then `isLowered`; with neither set the
  // label offers to expand. `toggle` serves both the grabber and the compact row.
  const { isExpanded, isLowered } = sheet;
  return (
    <View
      onLayout={sheet.onSheetLayout}
      style={[styles.sheet, { backgroundColor: surface, borderTopColor: separator }]}
    >
      <View {...sheet.dragHandlers} style={styles.grabberRow}>
        <Touchable
          testID="sign-and-submit-signatures-grabber"
          accessibilityRole="button"
          accessibilityLabel={
            isExpanded ? 'Collapse signatures' : isLowered ? 'Show signatures' : 'Expand signatures'
          }
          accessibilityState={{ expanded: isExpanded }}
          disabled={held}
          onPress={sheet.toggle}
          style={styles.grabberButton}
        >
          <View style={[styles.grabber, { backgroundColor: textTertiary }]} />
        </Touchable>
      </View>
      <Animated.View style={{ height: sheet.panelHeight }}>
        <ScrollView
          ref={scrollRef}
          testID="sign-and-submit-signatures"
          accessibilityLabel="Signatures"
          scrollEnabled={!isDrawing}
          style={CARD_AREA_STYLE}
          contentContainerStyle={[styles.content, column]}
        >
          {sheet.isCompact ? <CompactRow pads={pads} onPress={sheet.toggle} /> : children}
        </ScrollView>
      </Animated.View>
    </View>
  );
}

/**
 * Stands in for the pads when the panel is too low to show one whole. A press runs the same toggle
 * as the grabber.
 */
function CompactRow({ pads, onPress }: { readonly pads: SignaturePads; readonly onPress: () => void }) {
  const { text, primaryTextStrong, textSecondary } = usePalette();
  // One text for the eye and for screen readers, so the two can't differ. With one of two pads
  // signed it reads "1 of 2 signed", and "Tap to sign" stays beside it until the counts are equal.
  const summary = signedSummary(pads);
  return (
    <Touchable
      testID="sign-and-submit-signatures-compact"
      accessibilityRole="button"
      accessibilityLabel={`Signatures, ${summary}`}
      accessibilityHint="Shows the signature pads"
      onPress={onPress}
      style={styles.compact}
    >
      <Text style={[typography.headline, styles.summary, { color: text }]}>{`Signatures · ${summary}`}</Text>
      {pads.signedCount < pads.padCount ? (
        <Text style={[typography.callout, { color: primaryTextStrong }]}>Tap to sign</Text>
      ) : null}
      <Icon name="chevron-up" size={20} color={textSecondary} />
    </Touchable>
  );
}

/**
 * The grabber row, the compact row and the vertical padding of `content` are counted again in
 * usePadLayout, so a change here without one there makes the panel too high or too low.
 * `touchAction: 'none'` keeps a browser from taking a drag on the grabber for a scroll.
 */
const styles = StyleSheet.create({
  sheet: {
    borderTopWidth: StyleSheet.hairlineWidth,
    borderTopLeftRadius: borderRadius.md,
    borderTopRightRadius: borderRadius.md,
    boxShadow: '0px -2px 10px rgba(0, 0, 0, 0.08)',
  },
  grabberRow: { height: GRABBER_ROW_HEIGHT, touchAction: 'none', userSelect: 'none' } as object,
  grabberButton: { flex: 1, alignItems: 'center', justifyContent: 'center' },
  grabber: { width: 36, height: 5, borderRadius: 3 },
  content: { paddingHorizontal: spacing.md, paddingVertical: spacing.sm },
  compact: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm, height: COMPACT_ROW_HEIGHT },
  summary: { flex: 1 },
});
