// Which way local changes take to the server: through the platform's push endpoint or the record API.

import { getBrevanApiBaseUrl, getBrevanPullOrgId } from '../../../../ground/environment/brevanApi';
import { featureFlagService } from '../../../../ground/flags/featureFlagService';
import { logger } from '../../../../ground/logger/logger';
import { isUsableEtag } from '../../../../shared/ids/entityTags';
import { owedRepulls } from '../../pull/owed/owedRepulls';

const DIGITS = /^\d+$/;

const log = logger.child('BrevanPush');

/** The organisation in whose name the platform takes changes; null when they go to the record API. */
export function brevanPushOrgIdIfEnabled(): string | null {
  if (!featureFlagService.isEnabled('enableBrevanPush') || !getBrevanApiBaseUrl()) return null;
  return getBrevanPullOrgId() || null;
}

/** For a request about to be sent. */
export function brevanPushOrgId(): string | null {
  const orgId = brevanPushOrgIdIfEnabled();
  if (orgId === null && featureFlagService.isEnabled('enableBrevanPush')) {
    log.note(
      'brevan push is on but the selected environment has no Brevan org id — sending this request to Ostrel',
    );
  }
  return orgId;
}

/** Whether a session's travel columns go out: only once the device holds what the server has in them. */
export function assignmentsUseBrevanPush(): boolean {
  return (
    brevanPushOrgIdIfEnabled() !== null &&
    !owedRepulls().some(({ table }) => table === 'kvt_encounterassignment')
  );
}

/** The number inside a version that the server issued; null for any other version. */
export function rowVersionFromEtag(value: unknown): string | null {
  if (typeof value !== 'string') return null;
  if (DIGITS.test(value)) return value;
  if (!isUsableEtag(value)) return null;
  const quoted = /"([^"]*)"$/.exec(value)?.[1] ?? '';
  try {
    return /^'(\d+)'$/.exec(atob(quoted))?.[1] ?? null;
  } catch {
    return null;
  }
}
