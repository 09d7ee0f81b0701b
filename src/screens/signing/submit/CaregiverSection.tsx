// The caregiver's signature before a submit: folded away until it is wanted.
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { SignaturePad } from '../capture/SignaturePad';
import { CaregiverSignerPicker } from '../review/CaregiverSignerPicker';
import { CAREGIVER_PAD_LABEL, LOCATION_RECORDED_TEXT } from '../review/caregiverTexts';
import type { SubmitSignatures } from './useSubmitSignatures';

/**
 * Draws a row that folds the section open and shut and, while it is open, the choice of the signer
 * and the pad. It keeps no state of its own: the parent holds isOpen, and the pick and the strokes
 * come from and go back to signatures. The height reported to the parent covers the row and the
 * choice of signer but not the pad, and is reported again when opening or closing changes it.
 */
export interface CaregiverSectionProps {
  readonly signatures: SubmitSignatures;
  readonly isRequired: boolean;
  readonly isOpen: boolean;
  /**
   * Gets the state that is wanted, not the present one: a tap on the closed row passes true.
   * Nothing opens until the parent hands it back as isOpen.
   */
  readonly onToggle: (isOpen: boolean) => void;
  /** The pad is next. */
  readonly onSignerPick?: () => void;
  readonly onHeaderHeight: (height: number) => void;
}

export function CaregiverSection(props: CaregiverSectionProps) {
  const { signatures, isRequired, isOpen, onSignerPick, onHeaderHeight } = props;
  const { textSecondary } = usePalette();
  const { caregiver, isCaregiverSigned, signers, audit } = signatures;
  // Takes the place of signers.select in the picker, so that the pick is stored before the parent
  // hears of it and can move on to the pad.
  const select = (id: string) => {
    signers.select(id);
    onSignerPick?.();
  };
  return (
    <View style={styles.section}>
      <View onLayout={({ nativeEvent }) => onHeaderHeight(nativeEvent.layout.height)}>
        <ToggleRow {...props} />
        {isOpen ? (
          <View style={styles.header}>
            <Text style={[typography.subhead, { color: textSecondary }]}>
              {`${isRequired ? 'Required' : 'Optional'} — hand the device to the caregiver to sign`}
            </Text>
            <CaregiverSignerPicker signers={{ ...signers, select }} locked={isCaregiverSigned} />
          </View>
        ) : null}
      </View>
      {isOpen ? (
        <>
          <SignaturePad
            padLabel={CAREGIVER_PAD_LABEL}
            paths={caregiver.paths}
            currentPath={caregiver.currentPath}
            touchHandlers={caregiver.touchHandlers}
            onCanvasLayout={caregiver.setCanvasWidth}
            onClear={signatures.clearCaregiver}
          />
          {audit.enabled ? (
            <Text style={[typography.caption1, { color: textSecondary }]}>{LOCATION_RECORDED_TEXT}</Text>
          ) : null}
        </>
      ) : null}
    </View>
  );
}

function ToggleRow({ signatures, isRequired, isOpen, onToggle }: CaregiverSectionProps) {
  const { text, textSecondary } = usePalette();
  const { isCaregiverSigned, signers } = signatures;
  // A signature outranks the requirement: once signed, the row no longer says whether it was
  // required.
  const status = isCaregiverSigned ? 'Signed' : isRequired ? 'required' : 'optional';
  // Nobody is named before the signature is drawn, even if somebody is picked. An empty name
  // counts as missing, so a signed row then reads "Signed by Unknown".
  const signer = isCaregiverSigned && signers.selected ? signers.selected.name || 'Unknown' : null;
  return (
    <Touchable
      accessibilityRole="button"
      accessibilityLabel={`Caregiver signature, ${status}${signer ? `, signed by ${signer}` : ''}`}
      accessibilityHint={`Tap to ${isOpen ? 'close' : 'open'} the caregiver signature`}
      accessibilityState={{ expanded: isOpen }}
      onPress={() => onToggle(!isOpen)}
      style={styles.toggle}
    >
      <View style={styles.toggleTexts}>
        <Text style={[typography.headline, { color: text }]}>{`Caregiver signature · ${status}`}</Text>
        {signer ? (
          <Text style={[typography.caption1, { color: textSecondary }]}>{`Signed by ${signer}`}</Text>
        ) : null}
      </View>
      <Icon name={isOpen ? 'chevron-up' : 'chevron-down'} size={20} color={textSecondary} />
    </Touchable>
  );
}

/**
 * The row has a least height instead of a fixed one, so it can grow when the signer's name adds a
 * second line. With minWidth 0 the texts shrink and wrap instead of pushing the icon out.
 */
const styles = StyleSheet.create({
  section: { gap: spacing.xs },
  header: { gap: spacing.sm },
  toggle: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm, minHeight: 44 },
  toggleTexts: { flex: 1, minWidth: 0 },
});
