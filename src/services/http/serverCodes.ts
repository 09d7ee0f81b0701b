// The reasons that a server gives for refusing a pull.

export type ServerCode = 'no_verified_email' | 'vima_access_revoked' | 'unknown_pull_entities';

/**
 * The third code is absent because it belongs to a 404; a 403 that names it gives undefined.
 */
const FORBIDDEN_CODES: readonly ServerCode[] = ['no_verified_email', 'vima_access_revoked'];

export function classifyServerCode(status: number, bodyText: string): ServerCode | undefined {
  if (status === 404) {
    return bodyText.includes('Unknown pull entities') ? 'unknown_pull_entities' : undefined;
  }
  if (status !== 403) return undefined;
  try {
    // Valid JSON may still be null, hence the optional access; text that isn't JSON ends in the
    // catch.
    const body: { code?: unknown } | null = JSON.parse(bodyText);
    return FORBIDDEN_CODES.find((code) => code === body?.code);
  } catch {
    return undefined;
  }
}
