import { useNavigation, useRoute } from '@react-navigation/native';
import { useEventCallback } from '../../components/hooks/useEventCallback';

/** Whether the screen still is the last of its stack. A save asks before it leaves: the user may have gone meanwhile. */
export function useIsLastScreen(): () => boolean {
  const navigation = useNavigation();
  const { key } = useRoute();
  return useEventCallback(() => navigation.getState()?.routes.at(-1)?.key === key);
}
