// The hosts under the shared hosting domain that the page may call. Anybody can hold a name there, so only
// listed hosts count: the built-in ones, and those of the environments that were issued to the user. The
// list is kept in a file, because a start needs them before the page can report them again.

import { settings } from '../../src/config/settings';
import { CALLS } from '../channels';
import type { IpcMain } from '../framework/types';

/** With its leading dot; without it, the apex of the hosting domain. */
export const GRANTABLE_SUFFIX = settings.hostingSuffix;

export interface ApiHostAllowlist {
  isAllowed(url: string): boolean;
  /** Gives the hosts that were added. */
  allow(urls: unknown): string[];
  /** In ascending order. */
  hosts(): string[];
}

/** Lower-case host, with the port when the address names one; '' for an address that doesn't parse. */
export function hostOf(url: string): string {
  return URL.canParse(url) ? new URL(url).host.toLowerCase() : '';
}

export function isNamespaceGated(host: string): boolean {
  return host === GRANTABLE_SUFFIX.slice(1) || host.endsWith(GRANTABLE_SUFFIX);
}

/** A secure address of a named host under the hosting domain, on the default port. */
export function isGrantableUrl(url: string): boolean {
  if (!URL.canParse(url)) return false;
  const { protocol, host, hostname } = new URL(url);
  const name = hostname.toLowerCase();
  return (
    protocol === 'https:' &&
    host.toLowerCase() === name &&
    name.endsWith(GRANTABLE_SUFFIX) &&
    name.length > GRANTABLE_SUFFIX.length
  );
}

export function createApiHostAllowlist({
  seedHosts = [],
  load = () => [],
  save = () => {},
}: {
  seedHosts?: string[];
  /** May throw: nothing in the stored list may keep the application from starting. */
  load?(): unknown;
  /** May throw: the list in memory is right for this run. */
  save?(hosts: string[]): void;
} = {}): ApiHostAllowlist {
  const allowed = new Set(seedHosts.map((host) => host.toLowerCase()).filter((host) => host !== ''));
  for (const host of readStored(load)) allowed.add(host);

  const hosts = () => [...allowed].sort();
  return {
    hosts,
    isAllowed(url) {
      const host = hostOf(url);
      return host !== '' && allowed.has(host);
    },
    allow(urls) {
      const added: string[] = [];
      for (const url of Array.isArray(urls) ? urls : []) {
        if (typeof url !== 'string' || !isGrantableUrl(url) || allowed.has(hostOf(url))) continue;
        allowed.add(hostOf(url));
        added.push(hostOf(url));
      }
      if (added.length > 0) {
        try {
          save(hosts());
        } catch {
          // The next addition writes again.
        }
      }
      return added;
    },
  };
}

export function installApiHostsBridge(
  ipcMain: Pick<IpcMain, 'handle'>,
  allowlist: Pick<ApiHostAllowlist, 'allow'>,
): void {
  ipcMain.handle(CALLS.apiHostsAllow, (_event, urls: unknown) => {
    const added = allowlist.allow(urls);
    // Always written: the record of what the application granted itself.
    if (added.length > 0) console.log(`[api-cors] allowlisted ${added.join(', ')}`);
    return added;
  });
}

/** Stored hosts are tested again: another program, or an earlier and looser test, may have written them. */
function readStored(load: () => unknown): string[] {
  try {
    const stored = load();
    if (!Array.isArray(stored)) return [];
    return stored
      .filter((entry): entry is string => typeof entry === 'string')
      .map((entry) => entry.toLowerCase())
      .filter((host) => isGrantableUrl(`https://${host}`))
      .map((host) => hostOf(`https://${host}`));
  } catch {
    return [];
  }
}
