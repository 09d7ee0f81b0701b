// Where the platform API is reached: its paths, the choice between its production and staging
// deployments, and the organisation that a request speaks for. Only staff reach staging.

import { settings } from '../../config/settings';
import { errorReporter } from '../reporting/errorReporter';
import { getConfig } from './environments';

export type BrevanApiEnvironment = 'production' | 'staging';

export const PRODUCTION_API_BASE_URL = settings.apiRoutes['/brevan-api'];
export const STAGING_API_BASE_URL = settings.apiRoutes['/brevan-api-staging'];

/** The build fixed the platform API's origin, so that no choice is left to make. */
export const IS_BREVAN_API_BASE_URL_FROM_ENV = settings.brevanApiBaseUrl !== '';

export const DISCOVER_ENVS_PATH = '/api/v1/auth/discoverable-envs';
export const DELETE_ACCOUNT_PATH = '/api/v1/auth/account';
export const AUTH_PERMISSIONS_PATH = '/api/v1/auth/permissions';
export const AUTH_VERIFICATION_EMAIL_PATH = '/api/v1/auth/verification-email';
export const UPDATE_TIMEZONE_PATH = '/api/v1/auth/timezone';
export const PULL_FEATURE_FLAGS_PATH = '/api/v1/pull/feature-flags';
export const PULL_SESSION_NOTE_EXPORT_PATH = '/api/v1/pull/session-note-export';
export const PULL_SUPERVISOR_SIGNATURES_PATH = '/api/v1/pull/supervisor-signatures';
export const PULL_EXPECTED_SUPERVISOR_SIGNERS_PATH = '/api/v1/pull/supervisor-signatures/expected';
export const PULL_CAREGIVER_SIGNATURES_PATH = '/api/v1/pull/caregiver-signatures';

/** Client settings at the identity provider. */
export const AUTH0_CONFIG: Readonly<{
  domain: string;
  clientId: string;
  audience: string;
}> = settings.auth0;

let requestedEnvironment: BrevanApiEnvironment = 'production';
let identityEmail: string | null = null;
let effectiveEnvironment: BrevanApiEnvironment = 'production';
const listeners = new Set<() => void>();

/** Whether the address belongs to the maker's own staff. */
export function isStaffEmail(email: string | null | undefined): boolean {
  const address = (email ?? '').trim().toLowerCase();
  const suffix = `@${settings.staffEmailDomain.toLowerCase()}`;
  return address.endsWith(suffix) && address.length > suffix.length;
}

export function resolveBrevanApiEnvironment(
  requested: BrevanApiEnvironment,
  email: string | null | undefined,
): BrevanApiEnvironment {
  return requested === 'staging' && isStaffEmail(email) ? 'staging' : 'production';
}

export function getBrevanApiEnvironment(): BrevanApiEnvironment {
  return resolveBrevanApiEnvironment(requestedEnvironment, identityEmail);
}

export function resolveApiBaseUrl(
  explicitUrl?: string | null,
  environment: BrevanApiEnvironment = 'production',
): string {
  const origin = environment === 'staging' ? STAGING_API_BASE_URL : PRODUCTION_API_BASE_URL;
  return (explicitUrl || origin).replace(/\/+$/, '');
}

export function getBrevanApiOrigin(): string {
  return resolveApiBaseUrl(settings.brevanApiBaseUrl, getBrevanApiEnvironment());
}

/** The base of every platform API request; empty when none is configured. */
export function getBrevanApiBaseUrl(): string {
  return getBrevanApiOrigin();
}

export function setBrevanApiEnvironment(requested: BrevanApiEnvironment): void {
  requestedEnvironment = requested;
  announceChange();
}

export function setBrevanApiIdentity(email: string | null | undefined): void {
  identityEmail = email ?? null;
  announceChange();
}

/** Calls the listener whenever the effective environment changes; the result ends that. */
export function subscribeBrevanApiEnvironment(listener: () => void): () => void {
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
  };
}

export function getBrevanOrgIdFor(url: string | null | undefined): string | undefined {
  return url?.trim() || undefined;
}

/** The organisation of the active environment, sent as `X-Brevan-Org-Id`; built-in ones have none. */
export function getBrevanPullOrgId(): string | undefined {
  return getBrevanOrgIdFor(getConfig().dataverseEnvUrl);
}

function announceChange(): void {
  const environment = getBrevanApiEnvironment();
  if (environment === effectiveEnvironment) return;
  effectiveEnvironment = environment;
  errorReporter.setBrevanApiEnvironment(environment);
  for (const listener of listeners) listener();
}
