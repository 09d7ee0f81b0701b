/*
 * Fills the screen while there is no target to show, with a loading text that turns into a failure
 * text and a way back. The store says which of the two applies; leaving is up to the caller.
 */
import { StyleSheet, Text, View } from 'react-native';
import { SmallButton } from '../../../components/buttons/SmallButton';
import { usePalette } from '../../../components/hooks/usePalette';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { useDataCollectionStore } from '../../../stores/observations/useDataCollectionStore';

/** Stands in place of a target that is being loaded, or that could not be. */
export function NoTarget({ onLeave }: { readonly onLeave: () => void }) {
  // Subscribed, so the text changes by itself when loading fails. Until then no button is shown.
  const hasFailed = useDataCollectionStore((state) => state.targetLoadFailed);
  const palette = usePalette();
  return (
    <View role="status" style={[styles.centre, { backgroundColor: palette.background }]}>
      <Text style={[typography.body, { color: palette.textSecondary }]}>
        {hasFailed ? 'Failed to load target.' : 'Loading...'}
      </Text>
      {hasFailed ? <SmallButton label="Go Back" accessibilityLabel="Go back" onPress={onLeave} /> : null}
    </View>
  );
}

const styles = StyleSheet.create({
  centre: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: spacing.md },
});
