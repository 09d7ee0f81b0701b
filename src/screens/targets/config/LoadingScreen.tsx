import { useNavigation } from '@react-navigation/native';
import { StyleSheet, View } from 'react-native';
import { Spinner } from '../../../components/display/Spinner';
import { ScreenHeader } from '../../../components/headers/ScreenHeader';
import { usePalette } from '../../../components/hooks/usePalette';
import { ListNotice } from '../../carePlan/ListNotice';

interface LoadingScreenProps {
  readonly title: string;
  readonly isLoading: boolean;
  readonly notFound: string;
}

/** Stands in for a form that is being read, or that there is nothing to fill with. */
export function LoadingScreen({ title, isLoading, notFound }: LoadingScreenProps) {
  const { goBack } = useNavigation();
  const palette = usePalette();
  return (
    <View style={[styles.fill, { backgroundColor: palette.background }]}>
      <ScreenHeader flat title={title} onBack={goBack} />
      {isLoading ? (
        <Spinner size="large" color={palette.primary} style={styles.fill} />
      ) : (
        <ListNotice isError icon="alert-circle-outline" text={notFound} />
      )}
    </View>
  );
}

const styles = StyleSheet.create({ fill: { flex: 1 } });
