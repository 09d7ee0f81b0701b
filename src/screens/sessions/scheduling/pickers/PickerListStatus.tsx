// What a picker shows while it has no items: that they are loading, that the load failed, or that there are none.
import { StyleSheet, View } from 'react-native';
import { SmallButton } from '../../../../components/buttons/SmallButton';
import { Spinner } from '../../../../components/display/Spinner';
import { usePalette } from '../../../../components/hooks/usePalette';
import { PickerMessage } from './PickerMessage';

export interface PickerListStatusProps {
  readonly isLoading: boolean;
  readonly loadFailed: boolean;
  readonly emptyTitle: string;
  readonly emptyBody?: string;
  /**
   * Without it the failure message has no button, because there would be nothing for a press to
   * call.
   */
  readonly onRetry?: () => void;
}

/**
 * The order of the checks decides what shows: loading comes before failure, so a retry under way
 * shows the spinner even while loadFailed is still true. The empty texts appear only when neither
 * flag is set.
 */
export function PickerListStatus(props: PickerListStatusProps) {
  const { isLoading, loadFailed, emptyTitle, emptyBody, onRetry } = props;
  const palette = usePalette();
  if (isLoading) {
    return (
      <View style={styles.loading}>
        <Spinner testID="picker-loading-indicator" size="large" color={palette.primary} />
      </View>
    );
  }
  if (!loadFailed) {
    return <PickerMessage icon="alert-circle-outline" title={emptyTitle} body={emptyBody} />;
  }
  // The texts are fixed here and the caller's emptyTitle is left out, so a failed load can't read
  // as a list that has nothing in it.
  return (
    <PickerMessage
      icon="cloud-offline-outline"
      title="Couldn't load this list"
      body="Something went wrong while loading. Please try again."
    >
      {onRetry ? <SmallButton label="Try Again" accessibilityLabel="Try again" onPress={onRetry} /> : null}
    </PickerMessage>
  );
}

const styles = StyleSheet.create({
  loading: { flex: 1, alignItems: 'center', justifyContent: 'center' },
});
