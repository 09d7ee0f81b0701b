import { useEffect, useSyncExternalStore } from 'react';
import {
  ensurePermissionsLoaded,
  getPermissionsState,
  loadPermissions,
  subscribePermissions,
} from '../../services/auth/discovery/brevanPermissions';
import {
  type EncounterPermission,
  type EncounterPermissionName,
  encounterPermissionFor,
} from '../../services/auth/discovery/encounterPermission';

/** While `check` is true the permissions are loaded when they are missing; a denial is checked anew once. */
export function useEncounterPermission(
  required: readonly EncounterPermissionName[],
  check: boolean,
): EncounterPermission {
  const state = useSyncExternalStore(subscribePermissions, getPermissionsState, getPermissionsState);
  useEffect(() => {
    if (!check) return;
    if (encounterPermissionFor(getPermissionsState(), required) === 'denied') void loadPermissions();
    else ensurePermissionsLoaded();
  }, [check, required]);
  return encounterPermissionFor(state, required);
}
