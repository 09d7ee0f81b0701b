// Refreshing a list by pulling it down, which a mouse can't do: the header gets a button for the same.
import { type ReactElement, useState } from 'react';
import { RefreshControl, type RefreshControlProps } from 'react-native';
import type { HeaderAction } from '../headers/HeaderActionButton';
import { useEventCallback } from '../hooks/useEventCallback';

export interface PullToRefresh {
  /** For the scroll view. */
  readonly refreshControl: ReactElement<RefreshControlProps>;
  /** For the screen's header. */
  readonly refreshAction: HeaderAction;
}

/** `refresh` deals with its own failures. */
export function usePullToRefresh(refresh: () => Promise<void>, testID?: string): PullToRefresh {
  const [isRefreshing, setIsRefreshing] = useState(false);
  const run = useEventCallback(async () => {
    setIsRefreshing(true);
    try {
      await refresh();
    } finally {
      setIsRefreshing(false);
    }
  });
  const onRefresh = () => void run();
  return {
    refreshControl: <RefreshControl testID={testID} refreshing={isRefreshing} onRefresh={onRefresh} />,
    refreshAction: {
      icon: 'refresh',
      label: isRefreshing ? 'Refreshing' : 'Refresh',
      disabled: isRefreshing,
      onPress: onRefresh,
    },
  };
}
