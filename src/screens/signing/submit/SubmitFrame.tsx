// The fixed edges of the last step of a session: the way out at the top, the submit at the bottom.
import { StyleSheet, Text, View } from 'react-native';
import { PrimaryActionButton } from '../../../components/buttons/PrimaryActionButton';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { BottomSafeArea } from '../../../components/modals/BottomSafeArea';
import { accessibilityHintProps } from '../../../components/page/accessibilityHintProps';
import { useTitleFocus } from '../../../components/page/useTitleFocus';
import { useTopInset } from '../../../components/page/windowControlsInset';
import { EDGE_TO_EDGE } from '../../../ground/theme/edgeToEdge';
import { HEADER_MAX_FONT_SCALE } from '../../../ground/theme/layoutConstants';
import { spacing, typography } from '../../../ground/theme/themeTokens';

export interface SubmitHeaderProps {
  /**
   * While this is true the close button is disabled and drawn in the fainter colour, so a running
   * submit can't be left through it.
   */
  readonly isSubmitting: boolean;
  readonly onClose: () => void;
}

/**
 * Used twice: as the button's width and as the title's right margin. The two must stay equal, or
 * the title moves off centre. The button's height adds `spacing.sm` to it.
 */
const CLOSE_BUTTON_SIZE = 44;
/**
 * Ties the reason's text to the submit button: the text carries it as its `nativeID`, and
 * accessibilityHintProps gets it for the description. It is a fixed id, so two footers mustn't be
 * mounted at once.
 */
const BLOCK_REASON_ID = 'sign-and-submit-signature-required-reason';

export function SubmitHeader({ isSubmitting, onClose }: SubmitHeaderProps) {
  const { surface, separator, text, primaryTextStrong, textTertiary } = usePalette();
  // Goes on as padding rather than margin, so that the header's own background also fills the
  // strip above the title.
  const paddingTop = useTopInset();
  return (
    <View
      dataSet={EDGE_TO_EDGE}
      style={[styles.header, { paddingTop, backgroundColor: surface, borderBottomColor: separator }]}
    >
      <Touchable
        accessibilityRole="button"
        accessibilityLabel="Close Sign and Submit"
        accessibilityState={{ disabled: isSubmitting }}
        disabled={isSubmitting}
        onPress={onClose}
        style={styles.close}
      >
        <Icon name="close" size={24} color={isSubmitting ? textTertiary : primaryTextStrong} />
      </Touchable>
      <Text
        {...useTitleFocus()}
        accessibilityRole="header"
        numberOfLines={1}
        maxFontSizeMultiplier={HEADER_MAX_FONT_SCALE}
        style={[styles.title, { color: text }]}
      >
        Sign & Submit
      </Text>
    </View>
  );
}

export interface SubmitFooterProps {
  /**
   * Null means that nothing blocks the submit, and no other value enables the button. Pass null
   * rather than an empty string, which would disable the button without a line to say why.
   */
  readonly blockReason: string | null;
  /**
   * Disables the button as well as showing it as loading, so a second press can't start another
   * submit.
   */
  readonly isSubmitting: boolean;
  /**
   * True while the signature sheet stands right above: the footer then takes the sheet's colour
   * and a smaller top padding, so that both look like one surface.
   */
  readonly isUnderSheet: boolean;
  readonly onSubmit: () => void;
}

/**
 * The line under the button has three cases: the reason, a blank of the same text style under the
 * sheet, or nothing. When the last required signature clears the reason, the blank takes its place
 * and the footer keeps its height, provided the reason fitted on one line.
 */
export function SubmitFooter({ blockReason, isSubmitting, isUnderSheet, onSubmit }: SubmitFooterProps) {
  const { surface, background, textSecondary } = usePalette();
  // The default hint applies when the helper leaves `hint` undefined; a hint that it does return
  // wins.
  const { hint = 'Submits the session for review', describedBy } = accessibilityHintProps(
    blockReason,
    BLOCK_REASON_ID,
  );
  // Later entries of the style list win, so the two `isUnderSheet` ones have to follow the base
  // style and colour that they replace.
  return (
    <BottomSafeArea
      padding={spacing.md}
      style={[
        styles.footer,
        { backgroundColor: background },
        isUnderSheet && styles.underSheet,
        isUnderSheet && { backgroundColor: surface },
      ]}
    >
      <PrimaryActionButton
        label="Submit"
        onPress={onSubmit}
        disabled={isSubmitting || blockReason !== null}
        loading={isSubmitting}
        isFinal
        accessibilityHint={hint}
        aria-describedby={describedBy}
      />
      {blockReason ? (
        <Text nativeID={BLOCK_REASON_ID} style={[styles.reason, { color: textSecondary }]}>
          {blockReason}
        </Text>
      ) : isUnderSheet ? (
        // The line stays free: the pad would move away under the pen after the first stroke.
        <Text aria-hidden style={styles.reason}>
          {'\u00a0'}
        </Text>
      ) : null}
    </BottomSafeArea>
  );
}

/**
 * `reason` styles both the real text and the blank one. Giving either its own font size or line
 * height would make the footer jump when they change places.
 */
const styles = StyleSheet.create({
  header: { flexDirection: 'row', alignItems: 'center', borderBottomWidth: StyleSheet.hairlineWidth },
  close: {
    width: CLOSE_BUTTON_SIZE,
    height: CLOSE_BUTTON_SIZE + spacing.sm,
    alignItems: 'center',
    justifyContent: 'center',
  },
  // The title stays in the middle of the whole header.
  title: { ...typography.headline, flex: 1, marginRight: CLOSE_BUTTON_SIZE, textAlign: 'center' },
  footer: { gap: spacing.sm, paddingHorizontal: spacing.md, paddingTop: spacing.md },
  underSheet: { paddingTop: spacing.xs },
  reason: { ...typography.caption1, textAlign: 'center' },
});
