// The people or techniques of a note, each to be ticked off, with a row for adding others by name.
import { Fragment } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { AddActionIcon, EditIcon } from '../../../components/icons/statusIcons';
import { type FieldFocusEvent, useFocusHandoffCommit } from '../../../components/page/focusHandoff';
import { useFocusAfterwards } from '../../../components/page/useFocusAfterwards';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import type { ParticipantEntry } from '../../../services/notes/narrative/noteFormTypes';
import { isTypedParticipantId } from '../../../services/notes/narrative/participantIds';
import { NoteTextLine } from '../controls/NoteTextBox';
import { CheckMark } from '../fields/OptionRow';
import { CheckboxRow } from './CheckboxRow';
import { RowIconButton } from './RowIconButton';
import { type EntryChanges, useEditableEntries } from './useEditableEntries';

export interface EntryListCopy {
  readonly addLabel: string;
  readonly inputLabel: string;
  /**
   * Put on the row of the editor, which exists only while an entry is being named.
   */
  readonly editorTestID: string;
  readonly placeholder: string;
}

export interface EntryListProps extends EntryChanges {
  readonly entries: readonly ParticipantEntry[];
  /**
   * Gets the id and not the new state, so the owner of the entries works out whether it is now
   * ticked.
   */
  readonly onToggle: (id: string) => void;
  readonly copy: EntryListCopy;
}

/**
 * The entry being named is drawn as an editor in the place of its checkbox row, under the same
 * key, so the list keeps its order. Only entries with a typed id get an edit button; the others
 * can be ticked but not renamed.
 */
export function EntryList({ entries, onToggle, copy, change }: EntryListProps) {
  const palette = usePalette();
  // naming is null while no editor is open, otherwise it holds the id and the current text of one
  // entry, so one editor at most belongs to it.
  const { naming, add, rename, type, finish } = useEditableEntries({ change });
  // The ref sits on the add button, which stays mounted when the editor goes away.
  const addButton = useFocusAfterwards(naming !== null);
  // Blank names are hidden, except for the entry being named, whose row would otherwise vanish as
  // soon as its text was cleared. Of "Ann", a blank entry and a blank one being named, the first
  // and the last are shown.
  const shown = entries.filter(({ id, name }) => name.trim() || id === naming?.id);
  return (
    <View>
      {shown.map((entry) => (
        <Fragment key={entry.id}>
          {entry.id === naming?.id ? (
            <EntryEditor copy={copy} text={naming.text} onType={type} onFinish={finish} />
          ) : (
            <CheckboxRow label={entry.name} checked={entry.checked} onToggle={() => onToggle(entry.id)}>
              {isTypedParticipantId(entry.id) ? (
                <RowIconButton icon={EditIcon} label={`Edit ${entry.name}`} onPress={() => rename(entry)} />
              ) : null}
            </CheckboxRow>
          )}
          <View style={[styles.divider, { backgroundColor: palette.separator }]} />
        </Fragment>
      ))}
      <Touchable
        ref={addButton}
        accessibilityRole="button"
        accessibilityLabel={copy.addLabel}
        onPress={add}
        style={styles.add}
      >
        <View
          dataSet={{ rowMark: 'true' }}
          style={[styles.plus, { backgroundColor: palette.statusInProgress }]}
        >
          <AddActionIcon size={14} color={palette.surface} />
        </View>
        <Text style={[typography.body, { color: palette.primaryTextStrong }]}>{copy.addLabel}</Text>
      </Touchable>
    </View>
  );
}

interface EntryEditorProps {
  readonly copy: EntryListCopy;
  /**
   * Comes from naming and not from the entry, so the box shows what is being typed.
   */
  readonly text: string;
  readonly onType: (text: string) => void;
  /**
   * Reached by the return key, by Save and by leaving the box, so one edit may call it more than
   * once.
   */
  readonly onFinish: () => void;
}

function EntryEditor({ copy, text, onType, onFinish }: EntryEditorProps) {
  const palette = usePalette();
  // Leaving the box goes through the focus handoff instead of calling onFinish directly, as the
  // focus may be moving to Save or another control.
  const onBlur = useFocusHandoffCommit(onFinish);
  return (
    <View testID={copy.editorTestID} style={styles.editor}>
      <CheckMark checked />
      <NoteTextLine
        autoFocus
        value={text}
        onChangeText={onType}
        onSubmitEditing={onFinish}
        onBlur={(event) => onBlur(event as FieldFocusEvent)}
        placeholder={copy.placeholder}
        accessibilityLabel={copy.inputLabel}
        returnKeyType="done"
        style={styles.input}
      />
      {text.trim() ? (
        <Touchable
          accessibilityRole="button"
          accessibilityLabel="Save"
          onPress={onFinish}
          style={styles.save}
        >
          <Text style={[typography.callout, { color: palette.primaryTextStrong }]}>Save</Text>
        </Touchable>
      ) : null}
    </View>
  );
}

/**
 * The input gives up width, so that Save fits beside it once there is text.
 */
const styles = StyleSheet.create({
  divider: { height: StyleSheet.hairlineWidth },
  add: { flexDirection: 'row', alignItems: 'center', gap: spacing.smd, minHeight: 48 },
  plus: { width: 20, height: 20, borderRadius: 10, alignItems: 'center', justifyContent: 'center' },
  editor: { flexDirection: 'row', alignItems: 'center', gap: spacing.smd, minHeight: 52 },
  input: { flex: 1, width: 'auto', minWidth: 0 },
  save: { minHeight: 44, justifyContent: 'center', paddingHorizontal: spacing.xs },
});
