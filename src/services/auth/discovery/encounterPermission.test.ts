/*
 * Runs encounterPermissionFor on answers that went through parsePermissions, with the scheduling
 * permissions as the requirement. Each row overrides a base answer whose organisation id differs
 * from the accessible one only in letter case.
 */
import '../../../../tests/support/installedBrowserGlobals';
import { expect, it } from 'vitest';
import { parsePermissions } from './brevanPermissions';
import { encounterPermissionFor, SCHEDULE_ENCOUNTER_PERMISSIONS } from './encounterPermission';

const answerFor = (body: object) =>
  encounterPermissionFor(
    {
      status: 'loaded',
      value: parsePermissions({ organizationId: 'Org-1', accessibleOrganizationIds: ['org-1'], ...body }),
    },
    SCHEDULE_ENCOUNTER_PERMISSIONS,
  );

it('asks the series answer first, then the named permissions, then the personas', () => {
  expect(encounterPermissionFor({ status: 'failed' }, SCHEDULE_ENCOUNTER_PERMISSIONS)).toBe('unconfirmed');
  const answers = [
    { personas: ['Practitioner'] },
    { personas: ['BillingManager'] },
    { personas: ['Practitioner'], permissions: ['CanReadEncounters'] },
    { permissions: ['CanReadEncounters', 'CanCreateEncounters'] },
    { personas: ['Practitioner'], sessionSeries: { schedule: false, read: true } },
    { personas: ['Practitioner'], accessibleOrganizationIds: ['org-2'] },
    { personas: ['Practitioner'], organizationId: null },
  ].map(answerFor);
  // The second row is denied because BillingManager may read but not create. The third is denied
  // although a Practitioner may do both, because a named list, once present, shuts the personas
  // out.
  expect(answers).toEqual(['granted', 'denied', 'denied', 'granted', 'denied', 'denied', 'denied']);
});
