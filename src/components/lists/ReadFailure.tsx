import { useEffect, useRef } from 'react';
import { StyleSheet, View } from 'react-native';
import { SmallButton } from '../buttons/SmallButton';
import { useDatabaseReady } from '../hooks/useDatabaseReady';
import { useEventCallback } from '../hooks/useEventCallback';
import { ListNotice } from './ListNotice';

interface ReadFailureProps {
  readonly text?: string;
  readonly onRetry: () => unknown;
}

const COULD_NOT_LOAD = 'This could not be loaded. What is stored has not changed.';
const RETRY_AFTER_MS = 5_000;

/**
 * Stands where something could not be read: nobody may take a failure for "there is nothing". Reads again by itself, at
 * the latest when the database is open again.
 */
export function ReadFailure({ text = COULD_NOT_LOAD, onRetry }: ReadFailureProps) {
  const isDatabaseReady = useDatabaseReady();
  const wasClosed = useRef(false);
  const readAgain = useEventCallback(onRetry);
  useEffect(() => {
    if (!isDatabaseReady) {
      wasClosed.current = true;
      return undefined;
    }
    // It may have opened again before the failure was shown.
    const timer = setTimeout(() => void readAgain(), wasClosed.current ? 0 : RETRY_AFTER_MS);
    return () => clearTimeout(timer);
  }, [isDatabaseReady, readAgain]);
  return (
    <View style={styles.failure}>
      <ListNotice isError icon="alert-circle-outline" text={text} />
      <SmallButton label="Try again" onPress={() => void onRetry()} />
    </View>
  );
}

const styles = StyleSheet.create({ failure: { alignItems: 'center' } });
