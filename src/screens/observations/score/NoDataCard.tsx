/*
 * Draws a fixed card that reads "No data", with a crossed circle on its top edge. It takes no
 * props and checks nothing itself, so whoever renders it decides when it applies.
 */
import { StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { EdgeCircle } from './EdgeCircle';

/** Says that the session holds nothing for the target. */
export function NoDataCard() {
  const palette = usePalette();
  return (
    <View style={[styles.card, { backgroundColor: palette.background }]}>
      <EdgeCircle>
        <Icon name="close-circle-outline" size={34} color={palette.textTertiary} />
      </EdgeCircle>
      <Text style={[styles.text, { color: palette.textTertiaryStronger }]}>No data</Text>
    </View>
  );
}

/**
 * The top margin of 18 is half of the circle's 36 and must change along with EDGE_CIRCLE_SIZE.
 */
const styles = StyleSheet.create({
  card: { alignItems: 'center', marginTop: 18, padding: spacing.lg, borderRadius: 14 },
  text: { ...typography.headline, fontWeight: '700' },
});
