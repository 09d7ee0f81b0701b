// Tells in the header of a verified visit whether the place of its start is known, and offers to look at it or to capture it.
import { StyleSheet, View } from 'react-native';
import { Touchable } from '../../../../components/buttons/Touchable';
import { Spinner } from '../../../../components/display/Spinner';
import { usePalette } from '../../../../components/hooks/usePalette';
import { Icon } from '../../../../components/icons/Icon';

export interface EvvLocationIndicatorProps {
  /** Of the start; null when none was recorded. */
  readonly gpsLatitude: number | null;
  readonly isRetrying: boolean;
  readonly isInProgress: boolean;
  readonly onRetry: () => void;
  readonly onView: () => void;
}

const ICON_SIZE = 22;

export function EvvLocationIndicator(props: EvvLocationIndicatorProps) {
  const { gpsLatitude, isRetrying, isInProgress, onRetry, onView } = props;
  const palette = usePalette();
  // Checked before the latitude, so while a retry runs there is nothing to press. The box is the
  // same 44 by 44 as in the other states, so the header doesn't shift.
  if (isRetrying) {
    return (
      <View style={styles.target}>
        <Spinner size="small" color={palette.warning} />
      </View>
    );
  }
  const missing = <Icon name="location-outline" size={ICON_SIZE} color={palette.warning} />;
  // Strictly null counts as missing; a latitude of 0 would pass as captured. When the session
  // isn't in progress either, there is nothing to press, hence an image with a label and no
  // button.
  if (gpsLatitude === null && !isInProgress) {
    return (
      <View
        role="img"
        accessibilityLabel="EVV location was not recorded for this session"
        testID="evv-location-missing-indicator"
        style={styles.target}
      >
        {missing}
      </View>
    );
  }
  // Past this point there is a latitude or the session is in progress. With 40 a press calls
  // onView; with null it calls onRetry, and the outlined icon is shown.
  const isCaptured = gpsLatitude !== null;
  return (
    <Touchable
      accessibilityRole="button"
      accessibilityLabel={
        isCaptured ? 'EVV location captured — tap to view' : 'EVV location not captured — tap to retry'
      }
      onPress={isCaptured ? onView : onRetry}
      style={styles.target}
    >
      {isCaptured ? <Icon name="location" size={ICON_SIZE} color={palette.success} /> : missing}
    </Touchable>
  );
}

const styles = StyleSheet.create({
  target: { width: 44, height: 44, alignItems: 'center', justifyContent: 'center' },
});
