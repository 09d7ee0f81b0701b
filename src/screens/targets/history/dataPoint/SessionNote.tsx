// The comment of a data point. Its author can still change that of a session, until the session is submitted.
import { useNavigation } from '@react-navigation/native';
import { useState } from 'react';
import { Alert, StyleSheet, View } from 'react-native';
import { SelectableText } from '../../../../components/display/SelectableText';
import { useLeaveGuard } from '../../../../components/hooks/useLeaveGuard';
import { usePalette } from '../../../../components/hooks/usePalette';
import { confirmDiscardChanges } from '../../../../components/page/confirmLeavePage';
import { logger } from '../../../../ground/logger/logger';
import { spacing, typography } from '../../../../ground/theme/themeTokens';
import type { DataPoint } from '../../../../services/observations/manualEntries/loadDataPoint';
import { SubmittedMeanwhileError } from '../../../../services/observations/persistence/requireOpenRecord';
import { saveObservationNoteEdit } from '../../../../services/observations/persistence/targetNotes';
import { idsEqual } from '../../../../shared/ids/idsEqual';
import { useAuthStore } from '../../../../stores/auth/useAuthStore';
import { FormSection } from '../../../behaviors/configuration/FormSection';
import { CommentInput } from '../../../observations/comments/CommentInput';
import { DISCARD_QUESTION } from '../../config/formTexts';
import { type HistoryNavigation, markHistoryChanged } from '../dataPointRoutes';
import { useDataPointParams } from './useDataPoint';

interface SessionNoteProps {
  readonly dataPoint: DataPoint;
  readonly reload: () => Promise<void>;
}

const log = logger.child('DataPointNote');

/**
 * Three conditions must hold for the field: the data point belongs to a session, the user recorded
 * it, and the session isn't submitted. The field then appears even without a comment, so that one
 * can be added. In other cases the comment is plain text, and an empty one shows nothing.
 */
export function SessionNote(props: SessionNoteProps) {
  const { dataPoint } = props;
  const userId = useAuthStore((state) => state.userId);
  const isOwn = idsEqual(dataPoint.performerId, userId);
  if (dataPoint.sessionId && isOwn && !dataPoint.isSessionSubmitted) {
    return <EditableNote {...props} />;
  }
  if (!dataPoint.note.text) return null;
  return (
    <FormSection title="COMMENT">
      <NoteText text={dataPoint.note.text} />
    </FormSection>
  );
}

function NoteText({ text }: { readonly text: string }) {
  const palette = usePalette();
  return <SelectableText style={[styles.text, { color: palette.text }]}>{text}</SelectableText>;
}

/** An untouched field follows what is stored. */
function EditableNote({ dataPoint, reload }: SessionNoteProps) {
  const { sourceRouteKey } = useDataPointParams();
  const navigation = useNavigation<HistoryNavigation>();
  const savedText = dataPoint.note.text;
  // Null while the field is untouched. After that, text is what was typed and shown is the stored
  // comment that was displayed at the first keystroke. If 'calm' is changed to 'calm today' while
  // a reload brings 'tired', shown stays 'calm', and the save is told which comment the edit began
  // from.
  const [edit, setEdit] = useState<{ readonly text: string; readonly shown: string } | null>(null);
  const [isSaving, setIsSaving] = useState(false);
  // Outer spaces don't count as a change: 'calm' and 'calm ' are equal here, so there is nothing
  // to save and no question on leaving.
  const isUnsaved = edit !== null && edit.text.trim() !== savedText.trim();
  useLeaveGuard(isUnsaved && !isSaving, (proceed) => confirmDiscardChanges(DISCARD_QUESTION, proceed));
  const save = async () => {
    // Keeps a second call from starting another save while one is running, and skips text that
    // equals the stored comment.
    if (!edit || !isUnsaved || isSaving) return;
    setIsSaving(true);
    try {
      // A false result is thrown as an error, so that it takes the same way as a rejected save: it
      // is logged, the user is told and the typed text stays.
      if (!(await saveObservationNoteEdit(dataPoint.id, edit.text, edit.shown))) {
        throw new Error('There is no data point that could hold the comment');
      }
      markHistoryChanged(navigation, sourceRouteKey);
      await reload();
      // Must follow the reload. The field falls back on savedText as soon as edit is null, so
      // clearing it earlier would show the old comment until the new one is read.
      setEdit(null);
    } catch (error) {
      log.error('Failed to save the comment of a data point', error);
      // Only the error for a session submitted in the meantime brings its own text to the user.
      // Others go to the log and are shown as a request to try again.
      const reason = error instanceof SubmittedMeanwhileError ? error.message : 'Please try again.';
      Alert.alert('Error', `Failed to save the comment. ${reason}`);
    } finally {
      setIsSaving(false);
    }
  };
  return (
    <FormSection title="COMMENT">
      <View style={styles.input}>
        <CommentInput
          testID="data-point-note"
          value={edit?.text ?? savedText}
          onChangeText={(text) => setEdit({ text, shown: edit?.shown ?? savedText })}
          onSave={() => void save()}
          isUnsaved={isUnsaved}
          isSaving={isSaving}
        />
      </View>
    </FormSection>
  );
}

const styles = StyleSheet.create({
  text: { ...typography.body, padding: spacing.md },
  input: { padding: spacing.smd },
});
