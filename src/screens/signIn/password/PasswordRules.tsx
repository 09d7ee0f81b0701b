/*
 * Lists the shared password rules and marks those that the typed text meets, recomputing them on
 * each render. The same rules decide elsewhere whether the form can be sent, so the list and the
 * submit button agree. A row about the repetition is added below when needed.
 */
import { StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { PASSWORD_RULES } from '../../../shared/text/passwordRules';

export interface PasswordRulesProps {
  readonly password: string;
  readonly confirmation: string;
}

/** What a new password needs, ticked off as it is typed. */
export function PasswordRules({ password, confirmation }: PasswordRulesProps) {
  const palette = usePalette();
  // The mismatch row waits until the repetition has some text. 'abc' with '' shows nothing, 'abc'
  // with 'ab' shows the row, and 'abc' with 'abc' removes it. Rule labels double as React keys and
  // so must differ.
  return (
    <View style={styles.list}>
      {PASSWORD_RULES.map(({ label, test }) =>
        test(password) ? (
          <RuleRow
            key={label}
            label={label}
            icon="checkmark-circle"
            iconColor={palette.success}
            color={palette.successTextOnTint}
          />
        ) : (
          <RuleRow key={label} label={label} icon="ellipse-outline" color={palette.textSecondary} />
        ),
      )}
      {confirmation !== '' && confirmation !== password ? (
        <RuleRow label="Passwords do not match" icon="close-circle" color={palette.errorTextStrong} />
      ) : null}
    </View>
  );
}

interface RuleRowProps {
  readonly label: string;
  readonly icon: string;
  readonly color: string;
  /**
   * Needed where icon and text differ in colour, as in a fulfilled rule.
   */
  readonly iconColor?: string;
}

/**
 * The default reads `color`, which works because `color` stands before it in the pattern.
 */
function RuleRow({ label, icon, color, iconColor = color }: RuleRowProps) {
  return (
    <View style={styles.rule}>
      <Icon name={icon} size={16} color={iconColor} />
      <Text style={[typography.subhead, { color }]}>{label}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  list: { gap: spacing.xs },
  rule: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
});
