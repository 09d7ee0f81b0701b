// Marks that the app talks to the staging servers, whose data is for tests.
import { StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { useBrevanApiEnvironment } from './useBrevanApiEnvironment';

export interface StagingBannerProps {
  /** Opens the choice of the environment. */
  readonly onChange?: () => void;
  /**
   * True when this is the topmost strip, which then has to pad itself past the system's area.
   * Otherwise the padding is 0, not the inset, or there would be a gap.
   */
  readonly ownsTopInset: boolean;
}

/**
 * The spoken text for both forms of the banner. The visible words are split over two texts, so the
 * wrapper carries the whole phrase as one label.
 */
const LABEL = 'Staging, test data only';

export function StagingBanner({ onChange, ownsTopInset }: StagingBannerProps) {
  const environment = useBrevanApiEnvironment();
  const { top } = useSafeAreaInsets();
  const palette = usePalette();
  // Any other environment draws nothing, including a value that isn't known yet.
  if (environment !== 'staging') return null;
  const color = palette.onStagingBanner;
  // Shared by the pressable and the plain form, so the two can't drift apart in wording or colour.
  const content = (
    <>
      <Text style={[styles.name, { color }]}>STAGING</Text>
      <Text numberOfLines={1} style={[typography.caption1, { color }]}>
        test data only
      </Text>
    </>
  );
  // The outer view carries the background and the inset, so the colour reaches the top edge while
  // the pressable row stays below it. Without `onChange` there is no chevron and the row is
  // announced as a note, not as a button.
  return (
    <View
      testID="brevan-staging-banner"
      style={{ backgroundColor: palette.stagingBanner, paddingTop: ownsTopInset ? top : 0 }}
    >
      {onChange ? (
        <Touchable
          testID="brevan-staging-banner-change"
          activeOpacity={0.8}
          accessibilityRole="button"
          accessibilityLabel={`${LABEL}. Change Brevan environment`}
          onPress={onChange}
          style={styles.row}
        >
          {content}
          <Icon name="chevron-forward" size={12} color={color} />
        </Touchable>
      ) : (
        <View accessible role="note" accessibilityLabel={LABEL} style={styles.row}>
          {content}
        </View>
      )}
    </View>
  );
}

/**
 * `minHeight` and not a fixed height, so the row can grow with larger system text.
 */
const styles = StyleSheet.create({
  row: {
    minHeight: 28,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: spacing.sm,
  },
  name: { ...typography.caption1, fontWeight: '700', letterSpacing: 0.8 },
});
