// The edit mode of a goal: where it stands can't be changed, its name can.
import { type RouteProp, useRoute } from '@react-navigation/native';
import { StyleSheet, Text, TextInput, View } from 'react-native';
import { maxLengthFor, useCharacterLimit } from '../../../components/hooks/useCharacterLimit';
import { usePalette } from '../../../components/hooks/usePalette';
import { LockIcon } from '../../../components/icons/LockIcon';
import { GroupedList, ThemedListRow } from '../../../components/lists/GroupedList';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import type { StudentsParams } from '../../../routes/routes';
import type { GoalEditing } from './useGoalEditing';

interface GoalEditFormProps {
  /**
   * The draft and its actions live in the hook of the screen, so this form keeps no state of its
   * own.
   */
  readonly editing: GoalEditing;
  /**
   * The name the goal has now, not the draft, which is `editing.name`.
   */
  readonly savedName: string;
}

/**
 * The domain and subdomain come from the route and appear as locked rows, each left out when its
 * name is missing or empty. The name field is controlled: each keystroke goes through
 * `editing.setName` and comes back as `editing.name`. It is locked while saving, so the text can't
 * drift from the name being stored.
 */
export function GoalEditForm({ editing, savedName }: GoalEditFormProps) {
  const { domainName, subDomainName } = useRoute<RouteProp<StudentsParams, 'GoalDetails'>>().params;
  const palette = usePalette();
  // The field's maximum is worked out from this limit and the saved name, so it doesn't move with
  // each keystroke.
  const limit = useCharacterLimit('goal');
  return (
    <GroupedList separatorInset={spacing.md}>
      {domainName ? <ThemedListRow label={domainName} trailing={<LockIcon size={16} />} /> : null}
      {subDomainName ? <ThemedListRow label={subDomainName} trailing={<LockIcon size={16} />} /> : null}
      <View style={styles.nameRow}>
        <Text style={[typography.body, { color: palette.textSecondary }]}>Goal</Text>
        <TextInput
          autoFocus
          editable={!editing.isSaving}
          value={editing.name}
          onChangeText={editing.setName}
          onSubmitEditing={() => {
            // The done key does nothing for an unchanged name: with 'Talks' shown, a draft of
            // 'Talks ' trims to the same text. A blank draft passes this test but is stopped in
            // `save`.
            if (editing.hasChanged) editing.save();
          }}
          placeholder="---"
          placeholderTextColor={palette.textTertiaryStronger}
          returnKeyType="done"
          maxLength={maxLengthFor(limit, savedName)}
          accessibilityLabel="Goal name"
          style={[styles.name, { color: palette.text }]}
        />
      </View>
      <ThemedListRow
        destructive
        hideChevron
        label="Remove goal"
        disabled={!editing.canRemove}
        onPress={editing.remove}
      />
    </GroupedList>
  );
}

/**
 * `minWidth: 0` lets the field shrink beside its label instead of pushing the row wider than the
 * card.
 */
const styles = StyleSheet.create({
  nameRow: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    minHeight: 50,
    paddingHorizontal: spacing.md,
  },
  name: {
    ...typography.body,
    flex: 1,
    minWidth: 0,
    minHeight: 44,
    paddingHorizontal: spacing.sm,
    textAlign: 'right',
    borderRadius: 4,
  },
});
