// The behaviour of an observation while it isn't on the care plan: during a session, its name can be mended and what it
// looked like can be described, so that the analyst can place it.
import { useState } from 'react';
import { StyleSheet, Text, TextInput, View } from 'react-native';
import { Touchable } from '../../../../components/buttons/Touchable';
import { LetterBadge } from '../../../../components/display/LetterBadge';
import { maxLengthFor, useCharacterLimit } from '../../../../components/hooks/useCharacterLimit';
import { usePalette } from '../../../../components/hooks/usePalette';
import { borderRadius, spacing, typography } from '../../../../ground/theme/themeTokens';
import {
  BEHAVIOR_TOPOGRAPHY_LABEL,
  NOT_ON_CARE_PLAN_LABEL,
} from '../../../../shared/observations/abcObservationEntry';
import { AbcSectionHeader } from '../../inputs/AbcSectionHeader';
import { EntryCard } from './EntryCard';
import { EntryTextField } from './EntryTextField';
import type { ObservedBehavior } from './useObservedBehavior';

/**
 * The card keeps no copy of the behaviour: name and description are read from it, and changes go
 * back through its edit function.
 */
export interface CapturedBehaviorCardProps {
  readonly behavior: ObservedBehavior;
  /**
   * When false, the name can't be changed and the description card is left out, so only the name
   * and its label remain. The form passes false for a manual entry.
   */
  readonly isEditable: boolean;
}

const BADGE_SIZE = 36;
/**
 * Counted in characters, and handed to the text field as its limit.
 */
const DESCRIPTION_MAX_LENGTH = 256;

/**
 * Every keystroke in the name or the description goes to the behaviour at once. Ending the
 * renaming therefore saves nothing more; it only swaps the input for the text, and there is no way
 * here to cancel back to the earlier name, except by emptying the field.
 */
export function CapturedBehaviorCard({ behavior, isEditable }: CapturedBehaviorCardProps) {
  // The name is the raw text being typed and may be empty for a while, which is why the resting
  // view shows shownName instead.
  const { name, saved, description, edit } = behavior;
  const [isRenaming, setIsRenaming] = useState(false);
  const palette = usePalette();
  // Shared by the Done button and the keyboard's submit key, so both ways out treat an empty name
  // alike.
  const finishRenaming = () => {
    // A name of nothing but spaces counts as empty and gives way to the saved one: with "Hitting"
    // saved, typing "  " and then Done brings "Hitting" back. Trimming serves the test only, so "
    // Hitting " is kept here with its spaces.
    if (name.trim() === '') edit({ name: saved.name });
    setIsRenaming(false);
  };
  return (
    <>
      <EntryCard testID="abc-captured-behavior">
        <View style={styles.row}>
          {isRenaming ? (
            <>
              <Badge />
              <NameInput behavior={behavior} onSubmit={finishRenaming} />
            </>
          ) : (
            <NameText name={behavior.shownName} />
          )}
          {isEditable ? (
            <Touchable
              accessibilityRole="button"
              accessibilityLabel={isRenaming ? 'Done renaming' : 'Change behavior name'}
              testID="abc-change-behavior"
              hitSlop={spacing.sm}
              onPress={isRenaming ? finishRenaming : () => setIsRenaming(true)}
            >
              <Text style={[typography.callout, { color: palette.primaryTextStrong }]}>
                {isRenaming ? 'Done' : 'Change'}
              </Text>
            </Touchable>
          ) : null}
        </View>
      </EntryCard>
      {isEditable ? (
        <EntryCard>
          <AbcSectionHeader
            badge="B"
            badgeColor={palette.warning}
            title={BEHAVIOR_TOPOGRAPHY_LABEL}
            tag="Optional"
            theme={palette}
            testID="abc-section-description"
          />
          <EntryTextField
            label={BEHAVIOR_TOPOGRAPHY_LABEL}
            value={description}
            onChangeText={(text) => edit({ description: text })}
            placeholder="One or two lines, observable only — e.g. “Pushed materials off the table with both hands.”"
            maxLength={DESCRIPTION_MAX_LENGTH}
            isTall
            caption="Optional. Describe what the behavior looked like so your BCBA can review it."
            testID="abc-behavior-description"
          />
        </EntryCard>
      ) : null}
    </>
  );
}

/**
 * Used beside the input as well as in the resting name, so the badge keeps its size and place when
 * renaming starts.
 */
function Badge() {
  const palette = usePalette();
  return <LetterBadge letter="B" size={BADGE_SIZE} theme={palette} color={palette.primaryFillStrong} />;
}

/**
 * Grouped into one accessible element, so a screen reader speaks the name and its label together,
 * without the badge's letter. The Change button stays outside the group, as it could not be
 * reached on its own within it.
 */
function NameText({ name }: { readonly name: string }) {
  const palette = usePalette();
  return (
    <View
      accessible
      role="img"
      accessibilityLabel={`${name}, ${NOT_ON_CARE_PLAN_LABEL}`}
      style={[styles.row, styles.name]}
    >
      <Badge />
      <View style={styles.name}>
        <Text numberOfLines={2} style={[typography.headline, { color: palette.text }]}>
          {name}
        </Text>
        <Text style={[typography.caption1, { color: palette.textTertiaryStronger }]}>
          {NOT_ON_CARE_PLAN_LABEL}
        </Text>
      </View>
    </View>
  );
}

interface NameInputProps {
  readonly behavior: ObservedBehavior;
  readonly onSubmit: () => void;
}

/**
 * Mounted only while renaming, so autoFocus puts the caret in the field as soon as Change is
 * pressed.
 */
function NameInput({ behavior: { name, saved, edit }, onSubmit }: NameInputProps) {
  const palette = usePalette();
  // Worked out from the saved name and not from the text being typed, so the limit doesn't depend
  // on what is typed.
  const maxLength = maxLengthFor(useCharacterLimit('behavior'), saved.name);
  return (
    <TextInput
      autoFocus
      value={name}
      onChangeText={(text) => edit({ name: text })}
      onSubmitEditing={onSubmit}
      maxLength={maxLength}
      autoCapitalize="sentences"
      returnKeyType="done"
      placeholder="Enter name"
      placeholderTextColor={palette.textTertiaryStronger}
      accessibilityLabel="Behavior name"
      testID="abc-behavior-name-input"
      style={[styles.input, { color: palette.text, borderColor: palette.border }]}
    />
  );
}

/**
 * The zero minimum width lets a long name shrink and wrap within the row; without it, on the web,
 * the text could push the button beside it out of the card.
 */
const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: spacing.smd },
  name: { flex: 1, minWidth: 0 },
  input: {
    ...typography.headline,
    flex: 1,
    minWidth: 0,
    minHeight: 44,
    paddingHorizontal: spacing.smd,
    borderWidth: 1,
    borderRadius: borderRadius.sm,
  },
});
