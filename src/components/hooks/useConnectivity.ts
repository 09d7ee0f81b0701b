/*
 * Joins the sync service's online and reachability states into one boolean that redraws a
 * component when it flips.
 */
import { useSyncExternalStore } from 'react';
import { syncService } from '../../services/sync/syncService';

/** True while the device is online and the server answers. */
export function useConnectivity(): boolean {
  return useSyncExternalStore(subscribe, isConnected, isConnected);
}

const isConnected = () => syncService.getIsOnline() && syncService.getIsReachable();

/**
 * Either state can change the result, so both are listened to and both are released together.
 */
function subscribe(listener: () => void): () => void {
  const unsubscribes = [
    syncService.onConnectivityChange(listener),
    syncService.onReachabilityChange(listener),
  ];
  return () => {
    for (const unsubscribe of unsubscribes) unsubscribe();
  };
}
