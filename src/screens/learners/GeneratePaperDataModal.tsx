// The dialog that makes printable sheets for taking data on paper: for one session, or for all that a learner works on today.
import { StyleSheet, Text, View } from 'react-native';
import { PrimaryActionButton } from '../../components/buttons/PrimaryActionButton';
import { Touchable } from '../../components/buttons/Touchable';
import { usePalette } from '../../components/hooks/usePalette';
import { Icon } from '../../components/icons/Icon';
import { AppModal } from '../../components/modals/AppModal';
import { BottomSafeArea } from '../../components/modals/BottomSafeArea';
import { SheetLayer } from '../../components/modals/SheetLayer';
import { useModalPanelLayout } from '../../components/page/layoutHooks';
import { ToastProvider } from '../../components/toasts/ToastProvider';
import { borderRadius, spacing, typography } from '../../ground/theme/themeTokens';
import { type PaperDataRequestProps, usePaperDataRequest } from './usePaperDataRequest';

/**
 * Draws the dialog and leaves the work to usePaperDataRequest, which gets the same props and gives
 * back whether a PDF is being made, the function that starts it and a callback for when the dialog
 * has gone. Whether it is visible is up to the parent: the dialog calls onClose and stays until
 * visible changes. The same layout serves one session and a whole learner; only the explaining
 * text differs.
 */
const TITLE = 'Generate PDF for Paper Data';
const SESSION_TEXT = 'All targets and behaviors in this session will be included.';
/**
 * Shown when encounterAssignmentId is exactly null, which means that no single session was chosen.
 * Any other value shows the session text.
 */
const LEARNER_TEXT =
  'All targets and behaviors assigned to any providers and in progress as of today will be included.';

/**
 * The close button, the layer behind the sheet and the modal's own close request all call onClose,
 * so a parent has one place to handle closing.
 */
export function GeneratePaperDataModal(props: PaperDataRequestProps) {
  const { visible, onClose, encounterAssignmentId } = props;
  const palette = usePalette();
  const { panel } = useModalPanelLayout();
  // Called above the ToastProvider that is drawn below, so toast context read in this hook comes
  // from outside the dialog. Content inside the sheet gets the inner provider. onDismissed goes to
  // the modal's onDismiss and is separate from onClose, which only asks for closing.
  const { isGenerating, generate, onDismissed } = usePaperDataRequest(props);
  // In the sheet's styles panel comes last, so its values win over the fixed ones.
  return (
    <AppModal
      visible={visible}
      transparent
      animationType="slide"
      aria-label={TITLE}
      onDismiss={onDismissed}
      onRequestClose={onClose}
    >
      <ToastProvider>
        <SheetLayer dismissLabel="Close modal" overlayColor={palette.modalOverlay} onDismiss={onClose}>
          <BottomSafeArea style={[styles.sheet, { backgroundColor: palette.surface }, panel]}>
            <View style={styles.header}>
              <Touchable
                accessibilityRole="button"
                accessibilityLabel="Close"
                accessibilityHint="Dismisses the paper data dialog"
                onPress={onClose}
                style={styles.close}
              >
                <Icon name="close" size={24} color={palette.textSecondary} />
              </Touchable>
              <Text accessibilityRole="header" style={[styles.title, { color: palette.text }]}>
                {TITLE}
              </Text>
              <View style={styles.close} />
            </View>
            <View style={styles.body}>
              <Text style={[typography.headline, { color: palette.text }]}>Paper Data Collection</Text>
              <Text style={[typography.body, { color: palette.textSecondary }]}>
                {encounterAssignmentId === null ? LEARNER_TEXT : SESSION_TEXT}
              </Text>
              <PrimaryActionButton
                label="Generate PDF"
                accessibilityLabel="Generate PDF"
                loading={isGenerating}
                onPress={() => void generate()}
                style={styles.action}
              />
            </View>
          </BottomSafeArea>
        </SheetLayer>
      </ToastProvider>
    </AppModal>
  );
}

/**
 * The close style is used twice, for the button and for an empty view on the other side of the
 * title. Equal widths keep the title in the middle, so the two have to change together. On the
 * sheet, overflow hidden cuts the content off at the rounded corners.
 */
const styles = StyleSheet.create({
  sheet: { borderTopLeftRadius: borderRadius.lg, borderTopRightRadius: borderRadius.lg, overflow: 'hidden' },
  header: { flexDirection: 'row', alignItems: 'center', padding: spacing.sm },
  close: { width: 44, height: 44, alignItems: 'center', justifyContent: 'center' },
  title: { ...typography.headline, flex: 1, textAlign: 'center' },
  body: { gap: spacing.sm, paddingHorizontal: spacing.lg, paddingBottom: spacing.lg },
  action: { marginTop: spacing.md },
});
