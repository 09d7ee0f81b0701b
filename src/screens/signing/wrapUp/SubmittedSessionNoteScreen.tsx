// The note of a submitted session, for reading.
import { type RouteProp, useNavigation, useRoute } from '@react-navigation/native';
import { ScrollView, StyleSheet, View } from 'react-native';
import { DesktopPageToolbar } from '../../../components/headers/DesktopPageToolbar';
import { ScreenHeader } from '../../../components/headers/ScreenHeader';
import { usePalette } from '../../../components/hooks/usePalette';
import { useIsDesktop } from '../../../components/page/layoutHooks';
import { DESKTOP_CONTENT_MAX_WIDTH } from '../../../ground/theme/layoutConstants';
import { spacing } from '../../../ground/theme/themeTokens';
import type { SessionsParams } from '../../../routes/routes';
import { useSessionsStore } from '../../../stores/sessions/useSessionsStore';
import { useServerNoteDocument } from '../../sessions/details/noteUpload/useServerNoteDocument';
import { DOCUMENT_LOADING_TITLE } from '../documentMessages';
import { SessionNoteDocumentView } from '../SessionNoteDocumentView';

/**
 * Shared by the desktop toolbar and the mobile header, so both layouts show the same title.
 */
const TITLE = 'Session note';

/**
 * Hands the session id and the note text from the store to useServerNoteDocument and shows its
 * html or message, with its retry. Only the header and the column width depend on the layout. The
 * tabIndex makes the scroll area focusable, so a long note can be scrolled with the keyboard.
 */
export function SubmittedSessionNoteScreen() {
  const navigation = useNavigation();
  const { params } = useRoute<RouteProp<SessionsParams, 'SubmittedSessionNote'>>();
  const { background } = usePalette();
  const isDesktop = useIsDesktop();
  const { encounterAssignmentId } = params;
  // Selects just the text, so other changes to the session do not render this screen again. It is
  // undefined when the store doesn't hold the session, and the hook has to cope with that.
  const noteText = useSessionsStore((state) => state.getSessionById(encounterAssignmentId)?.narrativeText);
  const { html, message, onRetry } = useServerNoteDocument(encounterAssignmentId, noteText);
  return (
    <View testID="submitted-session-note" style={[styles.screen, { backgroundColor: background }]}>
      {isDesktop ? (
        <DesktopPageToolbar title={TITLE} onBack={navigation.goBack} />
      ) : (
        <ScreenHeader title={TITLE} onBack={navigation.goBack} backLabel="Session" />
      )}
      <ScrollView
        tabIndex={0}
        testID="submitted-session-note-body"
        contentContainerStyle={[styles.body, isDesktop && styles.column]}
      >
        <SessionNoteDocumentView
          html={html}
          message={message}
          loadingTitle={DOCUMENT_LOADING_TITLE}
          onRetry={onRetry}
          documentTestID="submitted-session-note-document"
        />
      </ScrollView>
    </View>
  );
}

/**
 * The column style is applied on desktop only: the note fills the width up to the maximum and is
 * centered beyond it.
 */
const styles = StyleSheet.create({
  screen: { flex: 1 },
  body: { paddingVertical: spacing.sm },
  column: { width: '100%', maxWidth: DESKTOP_CONTENT_MAX_WIDTH, alignSelf: 'center' },
});
