// The keys that name environments and accounts on this device. Files, preferences and credentials
// are stored under them, so the same environment and e-mail must always give the same key.

/** One server environment as discovery returns it. */
export interface DiscoveredEnv {
  /** Display name; may be empty. */
  name: string;
  /** The organisation's address, which is its id too; may be empty. */
  environmentUrl: string;
  /** Base of the environment's record API. */
  ostrelUrl: string;
  initialSyncUrl: string;
}

export type BuiltInEnvironmentKey = 'development' | 'qa' | 'production' | 'ravozodezid' | 'dalvex';

/** A built-in key, or one made from a discovered environment. */
export type EnvironmentKey = string;

/** An environment key, "~" and an e-mail slug; the environment key alone when there is no identity. */
export type AccountKey = string;

/** Occurs in neither part of an account key. */
export const ACCOUNT_KEY_SEP = '~';

export function environmentKeyFor(env: DiscoveredEnv): EnvironmentKey {
  const hostSlug = slug(hostWithPort(env.environmentUrl || env.ostrelUrl || ''));
  const name = nameSlug(env);
  if (name) return hostSlug ? `${name}-${hostSlug}` : name;
  return hostSlug || env.ostrelUrl || '';
}

/** The key of earlier versions, needed only to move what is still stored under it. */
export function legacyEnvKeyFor(env: DiscoveredEnv): EnvironmentKey {
  return nameSlug(env) || hostWithPort(env.ostrelUrl || '');
}

export function emailSlug(email: string): string {
  return slug(email.trim());
}

export function accountKeyFor(env: DiscoveredEnv, email: string): AccountKey {
  const identity = emailSlug(email);
  const environmentKey = environmentKeyFor(env);
  return identity ? `${environmentKey}${ACCOUNT_KEY_SEP}${identity}` : environmentKey;
}

/** Host name of the record API in lower case, without a port; the address may lack its scheme. */
export function ostrelHostOf(env: DiscoveredEnv): string {
  const address = env.ostrelUrl?.trim();
  if (!address) return '';
  const scheme = /^[a-z][a-z0-9+.-]*:\/\//i;
  try {
    return new URL(scheme.test(address) ? address : `https://${address}`).hostname.toLowerCase();
  } catch {
    const [host = ''] = address.replace(scheme, '').split(/[/?#]/);
    return host.replace(/:\d*$/, '').toLowerCase();
  }
}

export function isUsableEnvironment(env: Partial<DiscoveredEnv>): boolean {
  return [env.ostrelUrl, env.initialSyncUrl].every((url) => typeof url === 'string' && url.trim() !== '');
}

function hostWithPort(address: string): string {
  try {
    return new URL(address).host;
  } catch {
    return address;
  }
}

function slug(text: string): string {
  return text
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '');
}

function nameSlug(env: DiscoveredEnv): string {
  return (env.name || '')
    .trim()
    .toLowerCase()
    .replace(/\s+/g, '-')
    .replace(/[^a-z0-9-]/g, '');
}
