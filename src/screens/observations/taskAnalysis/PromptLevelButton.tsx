/*
 * Draws a prompt level as a button with its name and, where there is one, its description below.
 * Colours come from the level and not from the palette, so they don't follow the theme. What a
 * press records is left to the caller's onPress.
 */
import { StyleSheet, Text } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import type { CollectionPromptLevel } from '../../../services/observations/TargetListItem';

export interface PromptLevelButtonProps {
  /**
   * Only the fields that are drawn are asked for; the id stays with the caller, who needs it to
   * record the answer.
   */
  readonly level: Pick<CollectionPromptLevel, 'name' | 'description' | 'backgroundColor' | 'foregroundColor'>;
  readonly onPress: () => void;
  readonly accessibilityLabel: string;
  /**
   * Left out, neither the disabled prop nor an accessibility state is passed on. An explicit false
   * passes both.
   */
  readonly disabled?: boolean;
}

/** Records an answer at a prompt level, in the level's own colours. */
export function PromptLevelButton({ level, onPress, accessibilityLabel, disabled }: PromptLevelButtonProps) {
  const color = level.foregroundColor;
  return (
    <Touchable
      accessibilityRole="button"
      accessibilityLabel={accessibilityLabel}
      {...(disabled !== undefined && { disabled, accessibilityState: { disabled } })}
      onPress={onPress}
      style={[styles.button, { backgroundColor: level.backgroundColor }, disabled && styles.disabled]}
    >
      <Text style={[styles.name, { color }]}>{level.name}</Text>
      {level.description ? <Text style={[styles.description, { color }]}>{level.description}</Text> : null}
    </Touchable>
  );
}

const styles = StyleSheet.create({
  button: {
    minHeight: 52,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.sm,
    borderRadius: 12,
  },
  disabled: { opacity: 0.45 },
  name: { ...typography.title3, fontSize: 19, fontWeight: '700', textAlign: 'center' },
  description: { ...typography.caption1, textAlign: 'center' },
});
