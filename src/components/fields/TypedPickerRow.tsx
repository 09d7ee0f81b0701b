// The desktop form of a picker row: the value is an input, with its range beside it while typing and a note when another
// number was taken than the typed one.
import { type ReactNode, useState } from 'react';
import { StyleSheet, Text, TextInput, View } from 'react-native';
import { borderRadius, spacing, type ThemePalette, typography } from '../../ground/theme/themeTokens';
import { roundTypedNumber } from '../../shared/text/typedText';
import { Touchable } from '../buttons/Touchable';
import { useEventCallback } from '../hooks/useEventCallback';
import { useTypedDraft } from '../hooks/useTypedDraft';
import { Icon } from '../icons/Icon';
import { claimFocusHandoff, type FieldFocusEvent, isPendingHandoffField } from '../page/focusHandoff';
import { fieldRowStyles } from './fieldRowStyles';
import { FRAMES_FIELD } from './SearchField';
import { selectTextOnFocus } from './selectTextOnFocus';

/**
 * What the row gets from its owner. It keeps neither the value nor the expansion itself: a typed
 * text goes out through onTypedValue, a press on the chevron through onToggle, and the row changes
 * when new props come back.
 */
export interface TypedPickerRowProps {
  readonly label: string;
  readonly displayValue: string;
  readonly isExpanded: boolean;
  readonly onToggle: () => void;
  readonly theme: ThemePalette;
  readonly labelColor?: string;
  readonly onTypedValue: (text: string) => void;
  /**
   * Takes the place of displayValue in the input, and is then also what a draft is compared with
   * on commit.
   */
  readonly typedValue?: string;
  /**
   * Shown only when typedValue is given too. Without it the suffix merely aligns the input's text
   * to the right.
   */
  readonly typedSuffix?: string;
  /**
   * Serves the hint and the note only. The draft goes to onTypedValue as it was typed, so its
   * receiver has to apply the range itself.
   */
  readonly typedRange?: { readonly min: number; readonly max: number };
  /** The picker shown while expanded. */
  readonly children?: ReactNode;
}

export function TypedPickerRow(props: TypedPickerRowProps) {
  const { label, theme, isExpanded, typedRange, children } = props;
  const entry = useTypedEntry(props);
  // A note outlives the focus: the commit on blur sets it, and it stays until the next ordinary
  // focus. Without a note the hint goes away with the focus.
  const showsHint = typedRange !== undefined && (entry.focused || entry.clampNote !== null);
  return (
    <View>
      <View style={fieldRowStyles.row}>
        <Text style={[fieldRowStyles.label, { color: props.labelColor ?? theme.textSecondary }]}>
          {label}
        </Text>
        <View style={styles.entry}>
          {showsHint ? <RangeHint note={entry.clampNote} range={typedRange} theme={theme} /> : null}
          <ValueBox {...props} entry={entry} />
        </View>
      </View>
      {isExpanded ? (
        <View testID={`${label}-expanded-picker`} style={fieldRowStyles.picker}>
          {children}
        </View>
      ) : null}
    </View>
  );
}

/**
 * Holds the text being typed apart from the committed value. While there is a draft the input
 * shows it, otherwise the value from the props; commit hands the draft over and clears it.
 */
function useTypedEntry({ displayValue, typedValue, typedRange, onTypedValue }: TypedPickerRowProps) {
  const shownValue = typedValue ?? displayValue;
  const { draft, type, clear } = useTypedDraft({
    over: shownValue,
    committedText: shownValue,
    isWide: true,
    enabled: true,
  });
  const [focused, setFocused] = useState(false);
  const [clampNote, setClampNote] = useState<string | null>(null);
  // Set while the focus is only lent to a sheet: coming back, it must not select the text or drop the note.
  const [handedOff, setHandedOff] = useState(false);

  // Runs on submit, on an ordinary blur and at the end of a handoff. No draft, or one equal to the
  // shown value, reports nothing, so passing through the field leaves the value alone.
  const commit = useEventCallback(() => {
    if (draft !== null && draft !== shownValue) {
      onTypedValue(draft);
      // Also takes an older note away: a number that is kept as typed gives null here.
      if (typedRange) setClampNote(clampNoteFor(draft, typedRange));
    }
    clear();
  });
  // Given to claimFocusHandoff for later: it makes up for the commit that the blur held back, and
  // ends the lending so that the next focus is an ordinary one.
  const finishHandoff = useEventCallback(() => {
    setHandedOff(false);
    commit();
  });

  return {
    text: draft ?? shownValue,
    type,
    commit,
    focused,
    clampNote,
    onFocus: (event: FieldFocusEvent) => {
      setFocused(true);
      // An ordinary focus starts afresh, without the note and with the text selected. One that
      // returns from a sheet keeps both the note and the caret.
      if (!handedOff) {
        setClampNote(null);
        selectTextOnFocus(event);
      }
      // The flag counts for one return only; left set, it would keep later focuses from selecting
      // the text.
      setHandedOff(false);
    },
    onBlur: (event: FieldFocusEvent) => {
      setFocused(false);
      // When the handoff is claimed, the draft stays open and finishHandoff commits it. Otherwise
      // leaving the field commits at once.
      if (claimFocusHandoff(event, finishHandoff)) setHandedOff(isPendingHandoffField(event.target));
      else commit();
    },
  };
}

function clampNoteFor(
  draft: string,
  { min, max }: { readonly min: number; readonly max: number },
): string | null {
  // The comparison is by number, not by text: "07" kept as 7 gives no note, while "75" kept as 60
  // gives "75 → 60". A null result gives no note either.
  const kept = roundTypedNumber(draft, min, max);
  return kept === null || kept === Number(draft) ? null : `${draft.trim()} → ${kept}`;
}

interface RangeHintProps {
  readonly note: string | null;
  readonly range: { readonly min: number; readonly max: number };
  readonly theme: ThemePalette;
}

/**
 * Shows one thing at a time: the note, bolder and in the text colour, or else the range, such as
 * "1–60". The polite live region lets a screen reader announce the change without interrupting.
 */
function RangeHint({ note, range, theme }: RangeHintProps) {
  return (
    <Text
      numberOfLines={1}
      aria-live="polite"
      style={[
        typography.caption1,
        note ? [styles.note, { color: theme.text }] : { color: theme.textSecondary },
      ]}
    >
      {note ?? `${range.min}–${range.max}`}
    </Text>
  );
}

/**
 * Taken from the hook's return value, so that ValueBox follows it when a member is added or
 * changed.
 */
type TypedEntry = ReturnType<typeof useTypedEntry>;

function ValueBox(props: TypedPickerRowProps & { readonly entry: TypedEntry }) {
  const { label, theme, isExpanded, onToggle, typedValue, typedSuffix = '', entry } = props;
  // The border is transparent rather than absent without focus, so its width stays and the content
  // does not shift when the focus comes.
  const boxColors = entry.focused
    ? { backgroundColor: theme.surface, borderColor: theme.listChevron }
    : { backgroundColor: theme.controlFill, borderColor: 'transparent' };
  const showsSuffix = typedSuffix !== '' && typedValue !== undefined;
  return (
    <View dataSet={FRAMES_FIELD} testID={`${label}-typed-field`} style={[styles.box, boxColors]}>
      <TextInput
        value={entry.text}
        onChangeText={entry.type}
        onSubmitEditing={entry.commit}
        onFocus={entry.onFocus}
        onBlur={entry.onBlur}
        keyboardType="number-pad"
        returnKeyType="done"
        accessibilityLabel={`${label}, editable value`}
        style={[
          styles.input,
          { color: theme.primaryTextStrong, textAlign: typedSuffix ? 'right' : 'center' },
          showsSuffix && styles.inputBeforeSuffix,
        ]}
      />
      {showsSuffix ? (
        <Text style={[styles.suffix, { color: theme.primaryTextStrong }]}>{typedSuffix}</Text>
      ) : null}
      <View style={[styles.divider, { backgroundColor: theme.separator }]} />
      <Touchable
        accessibilityRole="button"
        accessibilityLabel={`${label}, ${isExpanded ? 'close' : 'open'} picker`}
        accessibilityState={{ expanded: isExpanded }}
        onPress={onToggle}
        style={styles.toggle}
      >
        <Icon name="chevron-down" size={16} color={theme.listChevron} />
      </Touchable>
    </View>
  );
}

/**
 * In inputBeforeSuffix, paddingRight overrules the input's paddingHorizontal, so the suffix stands
 * right after the digits; its own 8 at the right keeps the distance to the divider.
 */
const styles = StyleSheet.create({
  entry: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  note: { fontWeight: '600' },
  box: {
    flexDirection: 'row',
    alignItems: 'center',
    height: 32,
    borderWidth: 1,
    borderRadius: borderRadius.sm,
  },
  input: {
    ...typography.body,
    width: 76,
    minWidth: 52,
    height: '100%',
    paddingHorizontal: 8,
    borderRadius: borderRadius.sm,
    fontVariant: ['tabular-nums'],
  },
  inputBeforeSuffix: { paddingRight: 0 },
  suffix: { ...typography.body, paddingRight: 8 },
  divider: { width: 1, height: '100%' },
  toggle: { width: 32, height: '100%', alignItems: 'center', justifyContent: 'center' },
});
