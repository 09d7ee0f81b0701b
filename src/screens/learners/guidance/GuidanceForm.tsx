/*
 * Renders the form for one guidance draft, new or existing, without keeping any of the text
 * itself. Each change produces a new draft that goes up through `onChange` and comes back as a
 * prop. The rules in `guidanceDraft` decide what problem is shown and whether Save can be pressed.
 * While a save runs, the fields and both buttons are locked, so the draft being written stays as
 * it was sent.
 */
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { CaretTrackedTextInput } from '../../../components/fields/CaretTrackedTextInput';
import { useAutoGrowTextArea } from '../../../components/hooks/useAutoGrowTextArea';
import { usePalette } from '../../../components/hooks/usePalette';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { canSaveGuidanceDraft, type GuidanceDraft, guidanceDraftProblem } from './guidanceDraft';

/**
 * `draft` and `onChange` belong together: an owner that doesn't store the new draft would leave
 * the fields at their old text.
 */
export interface GuidanceFormProps {
  readonly draft: GuidanceDraft;
  readonly isSaving: boolean;
  readonly onChange: (draft: GuidanceDraft) => void;
  readonly onCancel: () => void;
  readonly onSave: () => void;
}

/**
 * Changes copy the draft and replace one field, so `noteId` and `requestId` survive typing. The
 * copy also matters to `useGuidance`, which recognizes typed text by the draft being another
 * object than the one it opened.
 */
export function GuidanceForm({ draft, isSaving, onChange, onCancel, onSave }: GuidanceFormProps) {
  const palette = usePalette();
  // Speaks up only about text that is too long: a title of 201 characters after trimming gives a
  // message, an empty one doesn't. The live region around it stays mounted even when empty, so
  // that screen readers can announce a message that appears later.
  const problem = guidanceDraftProblem(draft);
  // Stricter than `problem`: with the title 'Calm' and a body of spaces, Save is blocked though no
  // message shows.
  const isBlocked = isSaving || !canSaveGuidanceDraft(draft);
  // Colors follow the palette, so they are made on each render and not in the style sheet.
  const field = {
    backgroundColor: palette.surfaceSecondary,
    borderColor: palette.border,
    color: palette.text,
  };
  // The body's styles are handed to the hook and not to the input, which takes what the hook
  // returns. Styles for the body belong here.
  const growing = useAutoGrowTextArea({ value: draft.body, style: [styles.input, styles.text, field] });
  // Read-only and not hidden while saving, so the text stays visible and is still there if the
  // save fails.
  const shared = { readOnly: isSaving, placeholderTextColor: palette.textTertiaryStronger };
  return (
    <View
      testID={`guidance-form-${draft.noteId ?? 'new'}`}
      style={[styles.form, { borderColor: palette.primary }]}
    >
      <Text accessibilityRole="header" aria-level={3} style={[typography.headline, { color: palette.text }]}>
        {draft.noteId === null ? 'Add guidance' : 'Edit guidance'}
      </Text>
      <CaretTrackedTextInput
        {...shared}
        value={draft.title}
        onChangeText={(title) => onChange({ ...draft, title })}
        placeholder="Title"
        accessibilityLabel="Guidance title"
        style={[styles.input, field]}
      />
      <CaretTrackedTextInput
        {...shared}
        {...growing}
        multiline
        value={draft.body}
        onChangeText={(body) => onChange({ ...draft, body })}
        placeholder="What should the care team know before a session?"
        accessibilityLabel="Guidance text"
      />
      <View aria-live="polite">
        {problem ? (
          <Text style={[typography.subhead, { color: palette.errorTextStrong }]}>{problem}</Text>
        ) : null}
      </View>
      <View style={styles.buttons}>
        <Touchable
          accessibilityRole="button"
          accessibilityState={{ disabled: isSaving }}
          disabled={isSaving}
          onPress={onCancel}
          style={[styles.button, isSaving && styles.disabled]}
        >
          <Text style={[typography.callout, { color: palette.primaryTextStrong }]}>Cancel</Text>
        </Touchable>
        <Touchable
          accessibilityRole="button"
          accessibilityState={{ disabled: isBlocked, busy: isSaving }}
          disabled={isBlocked}
          onPress={onSave}
          style={[
            styles.button,
            { backgroundColor: palette.primaryFillStrong },
            isBlocked && styles.disabled,
          ]}
        >
          <Text style={[typography.callout, styles.saveLabel]}>{isSaving ? 'Saving…' : 'Save'}</Text>
        </Touchable>
      </View>
    </View>
  );
}

/**
 * `text` is added to `input` for the body alone: it starts at 120 high with the text at the top.
 */
const styles = StyleSheet.create({
  form: { gap: spacing.smd, padding: spacing.smd, borderWidth: 1, borderRadius: 12 },
  input: {
    ...typography.body,
    paddingHorizontal: spacing.smd,
    paddingVertical: 10,
    borderWidth: 1,
    borderRadius: 10,
  },
  text: { minHeight: 120, textAlignVertical: 'top' },
  buttons: { flexDirection: 'row', justifyContent: 'flex-end', gap: spacing.sm },
  button: { minHeight: 36, justifyContent: 'center', paddingHorizontal: spacing.md, borderRadius: 18 },
  disabled: { opacity: 0.4 },
  saveLabel: { color: '#FFFFFF' },
});
