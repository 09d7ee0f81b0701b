import { useNavigation } from '@react-navigation/native';
import { useCallback } from 'react';
import { useIsOpen } from '../../../components/hooks/useIsOpen';

/** Whether the screen is still there and in front. Flows ask this after every wait, before they navigate or show anything. */
export function useScreenPresence(): () => boolean {
  const navigation = useNavigation();
  const isOpen = useIsOpen();
  return useCallback(() => isOpen() && navigation.isFocused(), [navigation, isOpen]);
}
