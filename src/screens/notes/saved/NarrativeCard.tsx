// The saved narrative: sections of a configured note as their answered fields, all else as text.
import { useMemo } from 'react';
import { Text, View } from 'react-native';
import { usePalette } from '../../../components/hooks/usePalette';
import type { ClassifiedNoteLine } from '../../../services/notes/outline/classifyNoteLines';
import { ConfiguredFieldList } from '../fields/ConfiguredFieldList';
import { useShownNote } from '../model/NoteContext';
import { BoxHeading } from '../review/BoxHeading';
import { DrawnNoteLine } from './DrawnNoteLine';
import { NoteCard } from './NoteCard';
import { NOTE_TEXT_STYLES } from './PrintedNoteLines';
import { readSavedParts } from './readSavedParts';

/**
 * The text is split into parts by readSavedParts, with the stored outline and the template's
 * sections as help. A part with answered is drawn as fields, any other line by line.
 */
export function NarrativeCard({ title, text }: { readonly title: string; readonly text: string }) {
  const { note, state, sections } = useShownNote();
  const { narrativeJson } = note.session;
  const templateId = state.template?.templateId;
  // The split is repeated only when one of these four inputs changes, not when the card renders
  // for another reason.
  const parts = useMemo(
    () => readSavedParts({ text, narrativeJson, templateId, sections }),
    [text, narrativeJson, templateId, sections],
  );
  // A null title means no heading at all. The field list gets no handler for changes, as the
  // answers are only shown here.
  return (
    <NoteCard title={title}>
      {parts.map(({ title: heading, lines, answered }, index) => (
        <View key={index}>
          {heading === null ? null : <BoxHeading title={heading} />}
          {answered ? (
            <ConfiguredFieldList
              fields={answered.entry.fields}
              responses={answered.responses}
              singleField={answered.entry.singleField}
              sectionTitle={answered.entry.section.title}
            />
          ) : (
            lines.map((line, at) => <SavedLine key={at} line={line} />)
          )}
        </View>
      ))}
    </NoteCard>
  );
}

/**
 * Formatting wins over kind: a line with drawn skips the heading, label and body styles.
 */
function SavedLine({ line: { text, kind, drawn } }: { readonly line: ClassifiedNoteLine }) {
  const { text: color } = usePalette();
  if (drawn) return <DrawnNoteLine line={drawn} />;
  // A blank line prints a space, so it keeps its height as a gap between paragraphs.
  return <Text style={[NOTE_TEXT_STYLES[kind], { color }]}>{text || ' '}</Text>;
}
