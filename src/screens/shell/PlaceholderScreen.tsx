// Stands where a route has no screen yet, and says what will be there.
import { StyleSheet, Text, View } from 'react-native';
import { ScreenHeader } from '../../components/headers/ScreenHeader';
import { usePalette } from '../../components/hooks/usePalette';
import { Icon } from '../../components/icons/Icon';
import { spacing, typography } from '../../components/theme/themeTokens';

export interface PlaceholderScreenProps {
  readonly title: string;
  /**
   * Left out where there is nothing to go back to. It is passed to the header as it is, undefined
   * included.
   */
  readonly onBack?: () => void;
}

/**
 * Needs no data beyond the title, which it uses twice: in the header and in the sentence. The
 * title 'Reports' gives "Reports will be here.", so it has to read well at the start of a
 * sentence.
 */
export function PlaceholderScreen({ title, onBack }: PlaceholderScreenProps) {
  const palette = usePalette();
  return (
    <View testID="placeholder-screen" style={[styles.screen, { backgroundColor: palette.background }]}>
      <ScreenHeader title={title} onBack={onBack} />
      <View style={styles.body}>
        <Icon name="construct-outline" size={32} color={palette.textTertiaryStrong} />
        <Text style={[styles.text, { color: palette.textSecondary }]}>{`${title} will be here.`}</Text>
      </View>
    </View>
  );
}

/**
 * Both the screen and the body take `flex: 1`, so the icon and text are centred in the space that
 * the header leaves.
 */
const styles = StyleSheet.create({
  screen: { flex: 1 },
  body: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: spacing.smd, padding: spacing.lg },
  text: { ...typography.body, textAlign: 'center' },
});
