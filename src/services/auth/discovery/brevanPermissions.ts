// What the platform lets the signed-in person do. There is one state per window; a value that was loaded once survives
// later failures, and only the newest load may change anything.
import axios from 'axios';
import { AUTH_PERMISSIONS_PATH, getBrevanApiBaseUrl } from '../../../ground/environment/brevanApi';
import { logger } from '../../../ground/logger/logger';
import { registerStoreReset } from '../../../ground/platform/StoreResetRegistry';
import { auth0Service } from '../provider/auth0Service';

const REQUEST_TIMEOUT_MS = 15_000;

export interface BrevanPermissions {
  organizationId: string | null;
  accessibleOrganizationIds: string[];
  personas: string[];
  /** Null means that the personas decide. */
  permissions: string[] | null;
  sessionSeries: { schedule: boolean; read: boolean } | null;
  timezoneId: string | null;
}

export type PermissionsState =
  { status: 'idle' | 'loading' | 'failed' } | { status: 'loaded'; value: BrevanPermissions };

const log = logger.child('brevanPermissionsService');

/**
 * Replaced as a whole and never altered in place, so a reader can compare references to notice a
 * change.
 */
let state: PermissionsState = { status: 'idle' };
/**
 * Counts loads and resets. A load remembers its own number and may touch the state only while that
 * is still the current one.
 */
let generation = 0;
const listeners = new Set<() => void>();

export function getPermissionsState(): PermissionsState {
  return state;
}

/** Calls the listener after every change; the result ends that. */
export function subscribePermissions(listener: () => void): () => void {
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
  };
}

/**
 * Starts nothing while a load is running or once a value is there. To refresh a loaded value, call
 * `loadPermissions` directly.
 */
export function ensurePermissionsLoaded(): void {
  if (state.status === 'idle' || state.status === 'failed') void loadPermissions();
}

/** Null when the load failed, or was overtaken by another one or a reset. Never rejects. */
export async function loadPermissions(): Promise<BrevanPermissions | null> {
  generation += 1;
  const own = generation;
  // A known value stays visible during a refresh; only a state without one shows the loading.
  if (state.status !== 'loaded') changeState({ status: 'loading' });
  let value: BrevanPermissions | null = null;
  try {
    value = await fetchPermissions();
  } catch (error) {
    log.note('refreshBrevanPermissions failed', error);
  }
  // If load 1 is still waiting when load 2 starts, the counter stands at 2, and load 1 ends here
  // whether it succeeded or not.
  if (own !== generation) return null;
  // A failed refresh of a loaded state matches neither branch: the caller gets null, while the
  // state keeps the earlier value.
  if (value) changeState({ status: 'loaded', value });
  else if (state.status !== 'loaded') changeState({ status: 'failed' });
  return value;
}

/**
 * Raising the counter also disowns a load in progress, which would otherwise fill the state again
 * after the reset.
 */
export function resetPermissions(): void {
  generation += 1;
  changeState({ status: 'idle' });
}

async function fetchPermissions(): Promise<BrevanPermissions | null> {
  const base = getBrevanApiBaseUrl();
  // Without a base address no token is asked for. Either one missing gives null, which
  // `loadPermissions` treats like a failure.
  const token = base ? await auth0Service.getAccessToken() : null;
  if (!token) return null;
  const { data } = await axios.get<unknown>(base + AUTH_PERMISSIONS_PATH, {
    headers: { Authorization: `Bearer ${token}` },
    timeout: REQUEST_TIMEOUT_MS,
  });
  // An empty answer takes nobody's rights away.
  return asRecord(data) && parsePermissions(data);
}

/**
 * Accepts any body and doesn't throw on wrong types: a bad field becomes null or an empty list,
 * and the rest is still used.
 */
export function parsePermissions(body: unknown): BrevanPermissions {
  const fields = asRecord(body) ?? {};
  const series = asRecord(fields.sessionSeries);
  // Both flags must be booleans. `{ schedule: true }` alone gives null, not a half-filled pair.
  const { schedule, read } = series ?? {};
  return {
    organizationId: textOrNull(fields.organizationId),
    accessibleOrganizationIds: textsOf(fields.accessibleOrganizationIds) ?? [],
    personas: textsOf(fields.personas) ?? [],
    permissions: textsOf(fields.permissions),
    sessionSeries: typeof schedule === 'boolean' && typeof read === 'boolean' ? { schedule, read } : null,
    timezoneId: textOrNull(fields.timezoneId),
  };
}

function changeState(next: PermissionsState): void {
  state = next;
  // Goes over a copy, so listeners may subscribe or unsubscribe while being called without
  // disturbing this round.
  for (const listener of [...listeners]) listener();
}

function asRecord(value: unknown): Record<string, unknown> | null {
  return typeof value === 'object' && value !== null ? (value as Record<string, unknown>) : null;
}

const textOrNull = (value: unknown) => (typeof value === 'string' ? value : null);

/**
 * Not a list gives null, while a list loses its non-text items: `['a', 1]` becomes `['a']`.
 * `permissions` needs the difference, since an empty list doesn't hand the decision to the
 * personas as null does.
 */
const textsOf = (value: unknown) =>
  Array.isArray(value) ? value.filter((item): item is string => typeof item === 'string') : null;

registerStoreReset('brevanPermissions', resetPermissions);
