// The pads on which a session is signed before its submit; one line in their place while nothing can be signed.
import { useRef } from 'react';
import { type LayoutChangeEvent, StyleSheet, Text, View } from 'react-native';
import { SmallButton } from '../../../components/buttons/SmallButton';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { animateNextLayout } from '../../../components/page/animateNextLayout';
import { borderRadius, spacing, typography } from '../../../ground/theme/themeTokens';
import { SignaturePad } from '../capture/SignaturePad';
import { CaregiverSection } from './CaregiverSection';
import { countText } from './signatureRules';
import type { PadSection } from './usePadLayout';
import type { SubmitSignatures } from './useSubmitSignatures';

/**
 * The block draws what it is given and reports back through callbacks. Strokes, signers and the
 * open state of the caregiver's section belong to the caller, so they outlast an unmount of the
 * block.
 */
export interface SignaturesBlockProps {
  readonly signatures: SubmitSignatures;
  /** Why nothing can be signed now. */
  readonly lockHint: string | null;
  /** What is submitted stays on the pads as it is. */
  readonly isSubmitting: boolean;
  /**
   * Set by the caller in answer to onCaregiverOpen; the block doesn't open the section by itself.
   */
  readonly isCaregiverOpen: boolean;
  readonly onCaregiverOpen: (isOpen: boolean) => void;
  /** How high the provider's and the caregiver's headings are. */
  readonly onHeaderHeight: (section: PadSection, height: number) => void;
  /** Given where the pads stand in a sheet. */
  readonly sheet?: {
    /**
     * Called when the caregiver's section opens, before the scroll that follows its layout.
     */
    readonly raise: () => void;
    /**
     * Takes an offset as onLayout reports it, measured from the top of the container around the
     * sections.
     */
    readonly scrollTo: (y: number) => void;
    readonly scrollToEnd: () => void;
  };
}

/**
 * Shows the lock line, or else the pads that the session asks for. Opening the caregiver's section
 * takes two steps: toggleCaregiver notes that a scroll is due and asks the caller to open it, and
 * scrollWhenOpen scrolls once the new layout has been measured. Without a sheet, the same steps
 * run but nothing is raised or scrolled.
 */
export function SignaturesBlock(props: SignaturesBlockProps) {
  const { signatures, lockHint, isCaregiverOpen, onCaregiverOpen, onHeaderHeight, sheet } = props;
  const { textSecondary } = usePalette();
  // A ref, because setting it must not cause a render and the layout callback has to read the
  // latest value.
  const isScrollDue = useRef(false);
  const { pads, isProviderSigned, isCaregiverSigned, signers } = signatures;
  // This return has to stay below the hooks, which must run in the same order on every render.
  // While locked, both sections are unmounted.
  if (lockHint !== null) {
    return (
      <View testID="sign-and-submit-signatures-locked" style={styles.locked}>
        <Icon name="lock-closed-outline" size={18} color={textSecondary} />
        <Text style={[typography.subhead, styles.flexible, { color: textSecondary }]}>{lockHint}</Text>
      </View>
    );
  }
  // The shortcut is offered only in a sheet that has both pads, once the provider has signed and
  // while the caregiver's section is still closed and unsigned. It goes away as soon as it is
  // pressed and the section opens.
  const isCaregiverNext =
    sheet && pads.provider && pads.caregiver && isProviderSigned && !isCaregiverSigned && !isCaregiverOpen;
  // The scroll is marked as due before the caller is told, since the layout that uses the mark
  // comes from that update. The animation is also requested before the update that it is meant
  // for. Closing clears the mark, so a scroll that is still due is dropped.
  const toggleCaregiver = (isOpen: boolean) => {
    // The pad opens below what the sheet shows.
    isScrollDue.current = isOpen;
    if (isOpen) sheet?.raise();
    animateNextLayout();
    onCaregiverOpen(isOpen);
  };
  // Layout events also come for reasons other than opening, such as a section that grows later.
  // The mark lets one scroll through per opening, and it is kept if the event arrives before the
  // section is open. With two caregivers listed and none selected, a section at y 240 is scrolled
  // to 240, so the names show first; with one selected or none listed, the sheet goes to its end,
  // where the pad is.
  const scrollWhenOpen = ({ nativeEvent: { layout } }: LayoutChangeEvent) => {
    if (!isScrollDue.current || !isCaregiverOpen) return;
    isScrollDue.current = false;
    // A low window has no room for the caregivers' names and the pad under them.
    if (signers.caregivers.length > 0 && !signers.selected) sheet?.scrollTo(layout.y);
    else sheet?.scrollToEnd();
  };
  // While submitting, inert blocks input to everything inside, so the strokes can't change on
  // their way out. Picking a signer scrolls to the end, which completes the opening that stopped
  // at the names. The counter needs a sheet and more than one pad.
  return (
    <View inert={props.isSubmitting} style={styles.sections}>
      {pads.provider ? (
        <ProviderSection
          signatures={signatures}
          hasCounter={sheet !== undefined && pads.padCount > 1}
          onHeaderHeight={(height) => onHeaderHeight('provider', height)}
        />
      ) : null}
      {isCaregiverNext ? (
        <SmallButton
          label="Next: caregiver signature"
          accessibilityHint="Scrolls to the caregiver's signature pad"
          onPress={() => toggleCaregiver(true)}
        />
      ) : null}
      {pads.caregiver ? (
        <View onLayout={scrollWhenOpen}>
          <CaregiverSection
            signatures={signatures}
            isRequired={pads.caregiver.blocksSubmit}
            isOpen={isCaregiverOpen}
            onToggle={toggleCaregiver}
            onSignerPick={sheet?.scrollToEnd}
            onHeaderHeight={(height) => onHeaderHeight('caregiver', height)}
          />
        </View>
      ) : null}
    </View>
  );
}

/**
 * The section decides for itself about the badge and the "Optional" line, from the pads; the
 * counter depends on where the block stands, so it is passed in.
 */
interface ProviderSectionProps {
  readonly signatures: SubmitSignatures;
  readonly hasCounter: boolean;
  readonly onHeaderHeight: (height: number) => void;
}

/**
 * Used for both the visible heading and the label of the pad, so the two stay the same.
 */
const PROVIDER_LABEL = 'Service provider live signature';

/**
 * The measured view holds the heading and the "Optional" line but not the pad, so the reported
 * height is that of the header alone. The badge shows while the provider's signature is the
 * missing one; "Optional" shows when the pad doesn't block the submit.
 */
function ProviderSection({ signatures, hasCounter, onHeaderHeight }: ProviderSectionProps) {
  const palette = usePalette();
  const { provider, pads } = signatures;
  return (
    <View style={styles.section}>
      <View onLayout={({ nativeEvent }) => onHeaderHeight(nativeEvent.layout.height)}>
        <View style={styles.heading}>
          <Text accessibilityRole="header" style={[typography.headline, { color: palette.text }]}>
            {PROVIDER_LABEL}
          </Text>
          {pads.missing === 'provider' ? (
            <Text
              testID="sign-and-submit-signature-badge"
              style={[
                styles.badge,
                { color: palette.warningTextOnTint, backgroundColor: palette.warningBackgroundSoft },
              ]}
            >
              Signature required
            </Text>
          ) : null}
          {hasCounter ? (
            <Text
              testID="sign-and-submit-signatures-counter"
              style={[typography.caption1, { color: palette.textSecondary }]}
            >
              {countText(pads)}
            </Text>
          ) : null}
        </View>
        {pads.provider?.blocksSubmit ? null : (
          <Text style={[typography.caption1, { color: palette.textSecondary }]}>Optional</Text>
        )}
      </View>
      <SignaturePad
        padLabel={PROVIDER_LABEL}
        paths={provider.paths}
        currentPath={provider.currentPath}
        touchHandlers={provider.touchHandlers}
        onCanvasLayout={provider.setCanvasWidth}
        onClear={provider.onClear}
      />
    </View>
  );
}

/**
 * The heading wraps on narrow screens, which makes it higher; its onLayout then reports the new
 * height. In the badge, the weight has to follow the spread typography, or the spread could
 * override it.
 */
const styles = StyleSheet.create({
  flexible: { flex: 1 },
  locked: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm, minHeight: 44 },
  sections: { gap: spacing.smd },
  section: { gap: spacing.xs },
  heading: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: spacing.sm },
  badge: {
    ...typography.caption1,
    fontWeight: '600',
    paddingHorizontal: spacing.sm,
    paddingVertical: 2,
    borderRadius: borderRadius.round,
  },
});
