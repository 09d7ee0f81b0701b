/*
 * Shows a button that asks before it removes something. The removal itself is the caller's: this
 * component only words the question and passes on the consent.
 */
import { Alert, StyleSheet, Text } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { GroupedList } from '../../../components/lists/GroupedList';
import { typography } from '../../../ground/theme/themeTokens';

interface RemoveButtonProps {
  /** What is removed, in lower case. */
  readonly noun: string;
  /** They are removed with it. */
  readonly hasData?: boolean;
  /**
   * Called on "Remove" only; "Cancel" has no handler and changes nothing.
   */
  readonly onConfirmed: () => void;
}

/** Removes what the screen shows, after a question. */
export function RemoveButton({ noun, hasData = false, onConfirmed }: RemoveButtonProps) {
  const palette = usePalette();
  const label = `Remove ${noun}`;
  // With data, the noun "target" gives "Are you sure you want to remove this target and all data
  // collected for it?"; without, the question ends after "target".
  const removed = hasData ? `${noun} and all data collected for it` : noun;
  const ask = () =>
    Alert.alert(label, `Are you sure you want to remove this ${removed}?`, [
      { text: 'Cancel', style: 'cancel' },
      { text: 'Remove', style: 'destructive', onPress: onConfirmed },
    ]);
  return (
    <GroupedList>
      <Touchable accessibilityRole="button" accessibilityLabel={label} onPress={ask} style={styles.button}>
        <Text style={[typography.body, { color: palette.errorTextStrong }]}>{inTitleCase(label)}</Text>
      </Touchable>
    </GroupedList>
  );
}

/**
 * Raises each letter from a to z that starts a word: "Remove target" is shown as "Remove Target".
 * The question and the accessibility label keep the plain form.
 */
const inTitleCase = (text: string): string => text.replace(/\b[a-z]/g, (letter) => letter.toUpperCase());

const styles = StyleSheet.create({
  button: { minHeight: 50, alignItems: 'center', justifyContent: 'center' },
});
