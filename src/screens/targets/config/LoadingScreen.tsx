import { useNavigation } from '@react-navigation/native';
import { useEffect } from 'react';
import { StyleSheet, View } from 'react-native';
import { SmallButton } from '../../../components/buttons/SmallButton';
import { Spinner } from '../../../components/display/Spinner';
import { ScreenHeader } from '../../../components/headers/ScreenHeader';
import { useDatabaseReady } from '../../../components/hooks/useDatabaseReady';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { usePalette } from '../../../components/hooks/usePalette';
import { ListNotice } from '../../carePlan/ListNotice';
import type { Loaded } from './useLoaded';

const COULD_NOT_LOAD = 'This could not be loaded. What is stored has not changed.';

interface LoadingScreenProps {
  readonly title: string;
  readonly loaded: Pick<Loaded<unknown>, 'isLoading' | 'hasFailed' | 'reload'>;
  readonly notFound: string;
}

/** Stands in for a form that is being read, that can't be read, or that there is nothing to fill with. */
export function LoadingScreen({ title, loaded, notFound }: LoadingScreenProps) {
  const { isLoading, hasFailed, reload } = loaded;
  const { goBack } = useNavigation();
  const palette = usePalette();
  const isDatabaseReady = useDatabaseReady();
  const readAgain = useEventCallback(() => {
    if (hasFailed) void reload();
  });
  useEffect(() => {
    if (isDatabaseReady) readAgain();
  }, [isDatabaseReady, readAgain]);
  return (
    <View style={[styles.fill, { backgroundColor: palette.background }]}>
      <ScreenHeader flat title={title} onBack={goBack} />
      {isLoading ? (
        <Spinner size="large" color={palette.primary} style={styles.fill} />
      ) : hasFailed ? (
        <View style={styles.failure}>
          <ListNotice isError icon="alert-circle-outline" text={COULD_NOT_LOAD} />
          <SmallButton label="Try again" onPress={() => void reload()} />
        </View>
      ) : (
        <ListNotice isError icon="alert-circle-outline" text={notFound} />
      )}
    </View>
  );
}

const styles = StyleSheet.create({ fill: { flex: 1 }, failure: { alignItems: 'center' } });
