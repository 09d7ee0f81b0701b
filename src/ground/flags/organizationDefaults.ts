// Features that an organisation has on from the start, chosen by the host name of the open environment.

import { settings } from '../../config/settings';
import { getBrevanPullOrgId } from '../environment/brevanApi';
import type { FlagValues } from './serverFlagValues';

interface OrganizationDefault {
  /** A part of the organisation's host name. */
  hostIncludes: string;
  flags: FlagValues;
}

export const ORG_DEFAULT_FLAGS: readonly OrganizationDefault[] = [
  {
    hostIncludes: settings.orgDefaultFlagsHostFragment,
    flags: { enableAbcObservation: true, enableHomeDashboard: true },
  },
];

/** Empty for a built-in environment, which has no organisation id, and when the id can't be read. */
export function organizationDefaults(): FlagValues {
  const host = openOrganizationHost();
  const matching = ORG_DEFAULT_FLAGS.filter(
    ({ hostIncludes }) => hostIncludes !== '' && host.includes(hostIncludes),
  );
  return Object.assign({}, ...matching.map(({ flags }) => flags));
}

function openOrganizationHost(): string {
  try {
    return (getBrevanPullOrgId() ?? '')
      .trim()
      .toLowerCase()
      .replace(/^[a-z]+:\/\//, '')
      .replace(/[/?#].*$/s, '');
  } catch {
    return '';
  }
}
