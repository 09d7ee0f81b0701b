/*
 * Shows a header with a way back and, below it, a spinner, a failure with a retry, or a notice
 * that nothing was found. Screens render it in place of their form for as long as they have no
 * value.
 */
import { useNavigation } from '@react-navigation/native';
import { StyleSheet, View } from 'react-native';
import { Spinner } from '../../../components/display/Spinner';
import { ScreenHeader } from '../../../components/headers/ScreenHeader';
import type { Loaded } from '../../../components/hooks/useLoaded';
import { usePalette } from '../../../components/hooks/usePalette';
import { ListNotice } from '../../../components/lists/ListNotice';
import { ReadFailure } from '../../../components/lists/ReadFailure';

interface LoadingScreenProps {
  readonly title: string;
  /**
   * Only the state of the loading is needed. The value is left out, so a loader of any type fits.
   */
  readonly loaded: Pick<Loaded<unknown>, 'isLoading' | 'hasFailed' | 'reload'>;
  readonly notFound: string;
}

/** Stands in for a form that is being read, that can't be read, or that there is nothing to fill with. */
export function LoadingScreen({ title, loaded, notFound }: LoadingScreenProps) {
  // Loading is tested first, so a retry shows the spinner even if the earlier failure is still
  // set. The not-found text is what remains when reading has ended without failing.
  const { isLoading, hasFailed, reload } = loaded;
  const { goBack } = useNavigation();
  const palette = usePalette();
  return (
    <View style={[styles.fill, { backgroundColor: palette.background }]}>
      <ScreenHeader flat title={title} onBack={goBack} />
      {isLoading ? (
        <Spinner size="large" color={palette.primary} style={styles.fill} />
      ) : hasFailed ? (
        <ReadFailure onRetry={reload} />
      ) : (
        <ListNotice isError icon="alert-circle-outline" text={notFound} />
      )}
    </View>
  );
}

const styles = StyleSheet.create({ fill: { flex: 1 } });
