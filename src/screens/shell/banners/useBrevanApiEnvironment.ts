/*
 * Gives components the current API environment and re-renders them when it changes, by handing a
 * subscribe function and a getter to React's external store hook.
 */
import { useSyncExternalStore } from 'react';
import {
  type BrevanApiEnvironment,
  getBrevanApiEnvironment,
  subscribeBrevanApiEnvironment,
} from '../../../ground/environment/brevanApi';

export const BREVAN_API_ENVIRONMENT_LABELS: Readonly<Record<BrevanApiEnvironment, string>> = {
  production: 'Production',
  staging: 'Staging',
};

/** Which platform servers the app talks to. */
export function useBrevanApiEnvironment(): BrevanApiEnvironment {
  // The third argument is the snapshot for server rendering; here it is the same getter.
  return useSyncExternalStore(
    subscribeBrevanApiEnvironment,
    getBrevanApiEnvironment,
    getBrevanApiEnvironment,
  );
}
