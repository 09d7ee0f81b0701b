// "Session Narrative": the sheet in which the narrative of a session is read, edited and saved.
import { StyleSheet, Text, View } from 'react-native';
import { PrimaryActionButton } from '../../../components/buttons/PrimaryActionButton';
import { SavingOverlay } from '../../../components/display/SavingOverlay';
import { CaretFollowingScrollView } from '../../../components/fields/CaretFollowingScrollView';
import { usePalette } from '../../../components/hooks/usePalette';
import { AppModal } from '../../../components/modals/AppModal';
import { ModalHeader } from '../../../components/modals/ModalHeader';
import { accessibilityHintProps } from '../../../components/page/accessibilityHintProps';
import { useIsDesktop, useModalPanelLayout } from '../../../components/page/layoutHooks';
import { ModalToastHost } from '../../../components/toasts/ModalToastHost';
import { SHEET_AREA_STYLE } from '../../../ground/theme/layoutConstants';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { TextCounts } from '../controls/TextCounts';
import { useShownNote } from '../model/NoteContext';
import { NarrativeBoxes } from './NarrativeBoxes';
import type { OpenSheet } from './NarrativeSheet';
import { useNarrativeEditor } from './useNarrativeEditor';

const PANEL_WIDTH = 720;
const EMPTY_HINT = 'Please enter a narrative before saving.';
/**
 * The hint's text element takes this as its id and the button refers to it through describedBy, so
 * both must use the same value.
 */
const EMPTY_HINT_ID = 'narrative-save-disabled-reason';

/**
 * A note has one sheet in its store, though several tabs may show the note. Only the tab whose id
 * the sheet carries draws it; with no sheet open the comparison fails as well, and nothing is
 * drawn.
 */
export function NarrativeModal({ onSaved }: { readonly onSaved: () => void }) {
  const { tabId, state } = useShownNote();
  const { sheet } = state;
  return sheet?.tabId === tabId ? <OpenNarrative sheet={sheet} onSaved={onSaved} /> : null;
}

interface OpenNarrativeProps {
  readonly sheet: OpenSheet;
  readonly onSaved: () => void;
}

/**
 * Mounted only while the sheet is open in this tab, so its hooks start anew with each opening and
 * end when the sheet closes.
 */
function OpenNarrative({ sheet, onSaved }: OpenNarrativeProps) {
  const palette = usePalette();
  const isDesktop = useIsDesktop();
  const layout = useModalPanelLayout(PANEL_WIDTH);
  // One editor serves the whole sheet: the boxes type into it, the counts read its narrative, and
  // both closing and saving go through it.
  const editor = useNarrativeEditor(sheet, onSaved);
  const { narrative, isSaving } = editor;
  // Whitespace counts as empty: a narrative of two spaces and a line break trims to '' and keeps
  // the save button disabled.
  const isEmpty = !narrative.trim();
  // The reason is given for an empty text only. A running save disables the button too, but then
  // null is passed, as asking for text would mislead.
  const { hint, describedBy } = accessibilityHintProps(
    isEmpty && !isSaving ? EMPTY_HINT : null,
    EMPTY_HINT_ID,
  );
  // On desktop the sheet is a panel above a tinted backdrop, so the modal must be transparent
  // there and takes no presentationStyle; elsewhere it is an opaque page sheet. The system's own
  // request to close, such as the Android back button, takes the same path as the header's button.
  // The toast host sits inside because a native modal lies above the rest of the app and would
  // cover toasts drawn outside it. The saving overlay comes last in the panel so that it lies over
  // the header, body and footer.
  return (
    <AppModal
      visible
      animationType="slide"
      transparent={isDesktop}
      presentationStyle={isDesktop ? undefined : 'pageSheet'}
      onRequestClose={editor.requestClose}
    >
      <ModalToastHost isModal>
        <View style={[styles.fill, isDesktop && { backgroundColor: palette.modalOverlay }, layout.backdrop]}>
          <View
            testID="narrative-modal-sheet"
            style={[styles.fill, { backgroundColor: palette.surface }, layout.panel]}
          >
            <View testID="narrative-modal-top-bar">
              <ModalHeader
                title="Session Narrative"
                onClose={editor.requestClose}
                feedbackTestID="narrative-modal-bug-button"
              />
            </View>
            <CaretFollowingScrollView
              testID="narrative-modal-body"
              style={SHEET_AREA_STYLE}
              contentContainerStyle={[styles.body, isDesktop && styles.desktopBody]}
            >
              <Text style={[typography.subhead, { color: palette.textSecondary }]}>
                Please review, edit, and add relevant detail so that this accurately summarizes your session.
              </Text>
              <NarrativeBoxes sheet={sheet} editor={editor} />
              <TextCounts text={narrative} />
            </CaretFollowingScrollView>
            <View
              testID="narrative-modal-footer"
              style={[styles.footer, { borderTopColor: palette.separator }]}
            >
              {hint ? (
                <Text
                  id={EMPTY_HINT_ID}
                  aria-live="polite"
                  style={[styles.hint, { color: palette.textSecondary }]}
                >
                  {hint}
                </Text>
              ) : null}
              <PrimaryActionButton
                label="Save Session Note"
                onPress={editor.save}
                disabled={isEmpty || isSaving}
                accessibilityHint={hint}
                aria-describedby={describedBy}
              />
            </View>
            <SavingOverlay visible={isSaving} theme={palette} label="Saving" />
          </View>
        </View>
      </ModalToastHost>
    </AppModal>
  );
}

/**
 * The fill style stands first in the style lists above, so what the panel layout returns for the
 * backdrop and the panel can override its flex.
 */
const styles = StyleSheet.create({
  fill: { flex: 1 },
  body: { gap: spacing.md, padding: spacing.md },
  desktopBody: { paddingHorizontal: spacing.lg },
  footer: { padding: spacing.md, borderTopWidth: StyleSheet.hairlineWidth },
  hint: { ...typography.caption1, textAlign: 'center', marginBottom: spacing.sm },
});
