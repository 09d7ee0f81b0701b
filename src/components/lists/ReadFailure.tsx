import { StyleSheet, View } from 'react-native';
import { SmallButton } from '../buttons/SmallButton';
import { useReadAgain } from '../hooks/useReadAgain';
import { ListNotice } from './ListNotice';

interface ReadFailureProps {
  readonly text?: string;
  readonly onRetry: () => unknown;
}

const COULD_NOT_LOAD = 'This could not be loaded. What is stored has not changed.';

/** Stands where something could not be read: nobody may take a failure for "there is nothing". Reads again by itself. */
export function ReadFailure({ text = COULD_NOT_LOAD, onRetry }: ReadFailureProps) {
  useReadAgain(true, onRetry);
  return (
    <View style={styles.failure}>
      <ListNotice isError icon="alert-circle-outline" text={text} />
      <SmallButton label="Try again" onPress={() => void onRetry()} />
    </View>
  );
}

const styles = StyleSheet.create({ failure: { alignItems: 'center' } });
