// The server environment and the account in use, and the endpoints of every known environment.
// Account start-up registers discovered environments here and chooses the active one.

import {
  type AccountKey,
  type BuiltInEnvironmentKey,
  type DiscoveredEnv,
  type EnvironmentKey,
  environmentKeyFor,
} from '../../config/environmentKeys';
import { settings } from '../../config/settings';
import { errorReporter } from '../reporting/errorReporter';

export interface EnvironmentConfig {
  apiBaseUrl: string;
  /** The organisation's address; only discovered environments have one. */
  dataverseEnvUrl?: string;
  initialSyncEndpoint: string;
  pinEndpoint: string;
  databaseKeyEndpoint: string;
  resetPasswordEndpoint: string;
  healthEndpoint: string;
  aiNarrativeEndpoint: string;
  aiSessionIdeasEndpoint: string;
}

/** Route prefixes of the built-in environments with their servers; the first match counts. */
export const PROXY_ORIGINS: Readonly<Record<string, string>> = settings.apiRoutes;

/** Development only: the one environment that discovery returns without asking the server. */
export const DEV_STATIC_ENV: DiscoveredEnv | null = null;

/** Development only: the servers to which discovery redirects every environment. */
export const DEV_LOCAL_OSTREL_OVERRIDE: {
  ostrelUrl: string;
  initialSyncUrl?: string;
} | null = null;

const USER_ENDPOINTS = {
  pinEndpoint: '/api/user/pin',
  databaseKeyEndpoint: '/api/user/databaseKey',
  resetPasswordEndpoint: '/api/account/resetPassword',
  healthEndpoint: '/api/version/blacklist',
} as const;

const BUILT_IN_ENVIRONMENTS: Record<BuiltInEnvironmentKey, EnvironmentConfig> = {
  development: builtInConfig('/api-dev', '/api-functions-dev'),
  qa: builtInConfig('/api-qa', '/api-functions-qa'),
  production: builtInConfig('/api-prod', '/api-functions-prod'),
  ravozodezid: builtInConfig('/api-brevansales', '/api-functions-brevansales'),
  dalvex: builtInConfig('/api-dalvex', '/api-functions-dalvex'),
};

const environments = new Map<EnvironmentKey, EnvironmentConfig>(Object.entries(BUILT_IN_ENVIRONMENTS));
/** By the configuration as registered; asked for with every row that is pushed. */
const resolvedConfigs = new WeakMap<EnvironmentConfig, EnvironmentConfig>();
const displayNames = new Map<EnvironmentKey, string>();
let activeEnvironment: EnvironmentKey = 'production';
let activeAccount: AccountKey | null = null;

// --- Environments -----------------------------------------------------------------------------

/** The active environment's endpoints, with full addresses in place of route prefixes. */
export function getConfig(): Readonly<EnvironmentConfig> {
  const config = environments.get(activeEnvironment) ?? BUILT_IN_ENVIRONMENTS.production;
  const known = resolvedConfigs.get(config);
  if (known) return known;
  const resolved = Object.fromEntries(
    Object.entries(config).map(([field, value]) => [
      field,
      typeof value === 'string' ? resolveRoute(value) : value,
    ]),
  ) as unknown as EnvironmentConfig;
  resolvedConfigs.set(config, resolved);
  return resolved;
}

/** Any environment's endpoints as registered, route prefixes included. For callers outside this program. */
export function configForEnvironment(key: EnvironmentKey): EnvironmentConfig | undefined {
  return environments.get(key);
}

export function getEnvironmentName(): EnvironmentKey {
  return activeEnvironment;
}

/** For callers outside this program. */
export function getAvailableEnvironments(): EnvironmentKey[] {
  return [...environments.keys()];
}

/** An unknown key changes nothing. */
export function setEnvironment(key: EnvironmentKey): void {
  if (!environments.has(key)) return;
  activeEnvironment = key;
  errorReporter.setOstrelEnvironment(environmentDisplayNameFor(key));
}

export function environmentDisplayNameFor(key: EnvironmentKey): string {
  return displayNames.get(key) ?? key;
}

/** Fails when the initial-sync address is not absolute. */
export function buildConfigFromDiscovered(env: DiscoveredEnv): EnvironmentConfig {
  const functionOrigin = new URL(env.initialSyncUrl).origin;
  return {
    apiBaseUrl: env.ostrelUrl.replace(/\/+$/, ''),
    dataverseEnvUrl: env.environmentUrl,
    initialSyncEndpoint: env.initialSyncUrl,
    ...USER_ENDPOINTS,
    ...narrativeEndpoints(functionOrigin),
  };
}

/** Makes the environment known without making it active, and gives its key. */
export function registerDiscoveredEnvironment(env: DiscoveredEnv): EnvironmentKey {
  const key = environmentKeyFor(env);
  environments.set(key, buildConfigFromDiscovered(env));
  if (env.name) displayNames.set(key, env.name);
  return key;
}

// --- Account ----------------------------------------------------------------------------------

export function setActiveAccount(environmentKey: EnvironmentKey, accountKey: AccountKey): void {
  setEnvironment(environmentKey);
  activeAccount = accountKey;
}

export function clearActiveAccount(): void {
  activeAccount = null;
}

/** The active account, or the active environment while no account is known. */
export function getAccountKey(): AccountKey {
  return activeAccount ?? activeEnvironment;
}

export function isAccountKeyResolved(): boolean {
  return activeAccount !== null;
}

// --- Inner ------------------------------------------------------------------------------------

function builtInConfig(recordRoute: string, functionRoute: string): EnvironmentConfig {
  return {
    apiBaseUrl: recordRoute,
    initialSyncEndpoint: `${functionRoute}/api/InitialSync_HttpStart`,
    ...USER_ENDPOINTS,
    ...narrativeEndpoints(functionRoute),
  };
}

function narrativeEndpoints(
  functionBase: string,
): Pick<EnvironmentConfig, 'aiNarrativeEndpoint' | 'aiSessionIdeasEndpoint'> {
  return {
    aiNarrativeEndpoint: `${functionBase}/api/SessionNarrativeAI`,
    aiSessionIdeasEndpoint: `${functionBase}/api/SessionIdeasGeneration`,
  };
}

function resolveRoute(value: string): string {
  for (const [prefix, origin] of Object.entries(PROXY_ORIGINS)) {
    if (value === prefix || value.startsWith(`${prefix}/`)) return origin + value.slice(prefix.length);
  }
  return value;
}
