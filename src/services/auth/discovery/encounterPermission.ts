// What the organisation lets the signed-in person do with sessions on the platform, read off the loaded permissions.
import type { PermissionsState } from './brevanPermissions';

/** "unconfirmed" while the permissions aren't loaded. */
export type EncounterPermission = 'granted' | 'denied' | 'unconfirmed';

export type EncounterPermissionName = 'CanReadEncounters' | 'CanCreateEncounters';

export const READ_ENCOUNTER_PERMISSIONS: readonly EncounterPermissionName[] = ['CanReadEncounters'];
export const SCHEDULE_ENCOUNTER_PERMISSIONS: readonly EncounterPermissionName[] = [
  'CanReadEncounters',
  'CanCreateEncounters',
];

/** Who holds a permission where the server names none. */
const ENCOUNTER_PERMISSION_PERSONAS: Readonly<Record<EncounterPermissionName, readonly string[]>> = {
  CanReadEncounters: ['SystemAdmin', 'ClinicalAdmin', 'BillingManager', 'Scheduler', 'Practitioner'],
  CanCreateEncounters: ['SystemAdmin', 'ClinicalAdmin', 'Scheduler', 'Practitioner'],
};

export function encounterPermissionFor(
  state: PermissionsState,
  required: readonly EncounterPermissionName[],
): EncounterPermission {
  if (state.status !== 'loaded') return 'unconfirmed';
  const { organizationId, accessibleOrganizationIds, sessionSeries, permissions, personas } = state.value;
  // Ids are compared without regard to case, so "Org-1" is found in a list that holds "org-1".
  const organization = organizationId?.toLowerCase();
  const isAccessible = accessibleOrganizationIds.some((id) => id.toLowerCase() === organization);
  if (!organization || !isAccessible) return 'denied';
  // An empty list of named permissions is still an answer: [] is truthy, so the personas aren't
  // asked and nothing is held.
  const isHeld = (name: EncounterPermissionName) =>
    permissions
      ? permissions.includes(name)
      : personas.some((persona) => ENCOUNTER_PERMISSION_PERSONAS[name].includes(persona));
  // The series answer, when there is one, decides alone: a requirement that includes
  // CanCreateEncounters takes its schedule flag, another one its read flag. Without it each
  // required name has to be held, so permissions of just CanReadEncounters don't satisfy the
  // scheduling list.
  const isGranted = sessionSeries
    ? sessionSeries[required.includes('CanCreateEncounters') ? 'schedule' : 'read']
    : required.every(isHeld);
  return isGranted ? 'granted' : 'denied';
}
