// The editor of a sentence that the template composes from session data. A clinician may retype and format it; typed back
// to what is generated, it follows the session data again.
import { useRef, useState } from 'react';
import { StyleSheet, type TextInput, View } from 'react-native';
import { CaretTrackedTextInput } from '../../../components/fields/CaretTrackedTextInput';
import { usePalette } from '../../../components/hooks/usePalette';
import { borderRadius, spacing } from '../../../ground/theme/themeTokens';
import { composedOverride, composeFieldSentence } from '../../../services/notes/fields/composedSentence';
import { fmtKey, type NoteResponse } from '../../../services/notes/fields/noteResponses';
import type { NoteMark, PrintedNote } from '../../../services/notes/markup/noteBlocks';
import type { SessionDataSentences } from '../../../services/notes/narrative/sessionDataSentences';
import type { ConfiguredField } from '../../../services/notes/template/configuredNoteTemplate';
import { TEXT_AREA_MIN_HEIGHT } from '../controls/NoteTextBox';
import { DraftMirror } from './DraftMirror';
import { FormatToolbar } from './FormatToolbar';
import { applyLineKind, isMarkOn, selectedLineKind, toggleMark } from './formatDraft';
import type { EditedDraft, NoteDraft, TextSelection } from './NoteDraft';
import { draftFromPrinted, printedFromDraft } from './printedDraft';
import { LINE_STYLES } from './sentenceStyles';
import { applyTypedChange } from './typedChange';

export interface ComposedSentenceBoxProps {
  readonly field: Pick<ConfiguredField, 'id' | 'sentence'>;
  /** Under which the field is shown. */
  readonly name: string;
  readonly value?: NoteResponse;
  readonly fmt?: NoteResponse;
  /** Both get nothing when the sentence is the generated one again. */
  readonly onChange: (text: string | undefined) => void;
  /**
   * Called together with `onChange`, so that text and formatting change as a pair.
   */
  readonly onFmtChange?: (fmt: string | undefined) => void;
  readonly items?: SessionDataSentences;
}

/**
 * Stands for a sentence that can't be composed. A draft that prints as nothing has the same key,
 * so emptying the box then counts as generated and stores no override.
 */
const NOTHING_PRINTED: PrintedNote = { printed: '', fmt: null };
const MARKS: readonly NoteMark[] = ['bold', 'italic'];

/**
 * Typing and the toolbar both make a new draft from the current one and hand it to `commit`. The
 * input shows only the draft's plain text; its formatting is seen in the toolbar's buttons and in
 * the height that the mirror measures.
 */
export function ComposedSentenceBox(props: ComposedSentenceBoxProps) {
  const { field, name } = props;
  const palette = usePalette();
  const input = useRef<TextInput>(null);
  const [isFocused, setIsFocused] = useState(false);
  // The minimum holds until the mirror has been laid out and reports its first height.
  const [height, setHeight] = useState(TEXT_AREA_MIN_HEIGHT);
  const { draft, selection, pushed, isOverridden, commit, select, reset } = useSentenceDraft(props);
  // A press by keyboard or touch can take the focus out of the box. It is given back after the
  // change, as without it the toolbar shows no kind and no marks.
  const act = (change: () => void) => {
    change();
    input.current?.focus();
  };
  return (
    <View
      testID={`composed-box-${field.id}`}
      style={[styles.frame, { borderColor: palette.border, backgroundColor: palette.surface }]}
    >
      <FormatToolbar
        lineKind={isFocused ? selectedLineKind(draft, selection) : null}
        marks={isFocused ? MARKS.filter((mark) => isMarkOn(draft, selection, mark)) : []}
        onLineKind={(kind) => act(() => commit(applyLineKind(draft, selection, kind), true))}
        onMark={(mark) => act(() => commit({ draft: toggleMark(draft, selection, mark), selection }))}
        onReset={isOverridden ? () => act(reset) : undefined}
      />
      <View style={{ borderTopWidth: 1, borderTopColor: palette.separator }}>
        <DraftMirror draft={draft} boxStyle={styles.text} onHeight={setHeight} />
        <CaretTrackedTextInput
          ref={input}
          multiline
          value={draft.text}
          selection={pushed}
          onChangeText={(text) => {
            // On the web the ref is the textarea itself. `selection` still tells where the caret
            // was before the change, so where it is now has to be read from the element; the two
            // together show what was replaced.
            const { selectionEnd } = input.current as unknown as HTMLTextAreaElement;
            const edited = applyTypedChange(draft, text, selection, selectionEnd);
            // If the draft's text isn't what was typed, the box gets a text it doesn't know, and
            // its caret must be set as well.
            commit(edited, edited.draft.text !== text);
          }}
          onSelectionChange={({ nativeEvent }) => select(nativeEvent.selection)}
          onFocus={() => setIsFocused(true)}
          onBlur={() => setIsFocused(false)}
          placeholder={name}
          placeholderTextColor={palette.textTertiaryStrong}
          accessibilityLabel={name}
          textAlignVertical="top"
          style={[styles.text, { color: palette.text, height: Math.max(height, TEXT_AREA_MIN_HEIGHT) }]}
        />
      </View>
    </View>
  );
}

/**
 * Tells whether two printed notes are the same. A null `fmt` and an empty one are equal here: both
 * give '\nCalm' for the text 'Calm'.
 */
const printedKey = ({ printed, fmt }: PrintedNote): string => `${fmt ?? ''}\n${printed}`;

/** The draft stays as typed, also where the stored text drops blanks; it is made anew when the sentence changes elsewhere. */
function useSentenceDraft({ field, value, fmt, items, onChange, onFmtChange }: ComposedSentenceBoxProps) {
  const generated = composeFieldSentence(field, items) ?? NOTHING_PRINTED;
  // An undefined value leaves its key out, while an empty string is kept as an answer of its own.
  const responses = {
    ...(value !== undefined && { [field.id]: value }),
    ...(fmt !== undefined && { [fmtKey(field.id)]: fmt }),
  };
  const override = composedOverride(field, responses, items);
  const shown = override ?? generated;

  const draftOfShown = () => ({ key: printedKey(shown), draft: draftFromPrinted(shown.printed, shown.fmt) });
  // Set during render and not in an effect, so that the old sentence is never painted. It can't
  // loop: the new draft carries the key of `shown` and matches on the next pass. A parent must
  // pass on what `onChange` gave it in the same update, or the keys differ and the old sentence
  // comes back.
  const [stored, setStored] = useState(draftOfShown);
  const current = stored.key === printedKey(shown) ? stored : draftOfShown();
  if (current !== stored) setStored(current);
  const { draft } = current;

  const [selection, setSelection] = useState({ start: draft.text.length, end: draft.text.length });
  // Undefined leaves the selection to the box. It is set only for a change that the box didn't
  // make itself.
  const [pushed, setPushed] = useState<TextSelection>();

  const store = (next: NoteDraft) => {
    const printed = printedFromDraft(next);
    // The key is that of the printed form and the draft is the typed one. When the stored value
    // comes back as a prop the keys agree, and blanks that printing drops stay in the box.
    setStored({ draft: next, key: printedKey(printed) });
    const isGenerated = printedKey(printed) === printedKey(generated);
    onChange(isGenerated ? undefined : printed.printed);
    // An empty string says that the sentence was retyped without formatting; undefined says that
    // there is nothing of its own to store.
    onFmtChange?.(isGenerated ? undefined : (printed.fmt ?? ''));
  };
  return {
    draft,
    selection,
    pushed,
    isOverridden: override !== null,
    /** `isPushed`: the change was more than what was typed, so the box must be told. */
    commit(edited: EditedDraft, isPushed = false) {
      store(edited.draft);
      setSelection(edited.selection);
      setPushed(isPushed ? edited.selection : undefined);
    },
    select(next: TextSelection) {
      setSelection(next);
      // Once the box reports a selection the pushed one is outdated; keeping it would hold the
      // caret there.
      setPushed(undefined);
    },
    // The draft isn't touched here. When the props come back without an override, `shown` is the
    // generated sentence, and the changed key makes a new draft.
    reset() {
      onChange(undefined);
      onFmtChange?.(undefined);
    },
  };
}

/**
 * `text` styles both the input and the mirror. Other padding or lettering in one of them would
 * make the measured height wrong.
 */
const styles = StyleSheet.create({
  frame: { borderWidth: 1, borderRadius: borderRadius.sm },
  text: { ...LINE_STYLES.p, width: '100%', paddingHorizontal: spacing.smd, paddingVertical: 10 },
});
