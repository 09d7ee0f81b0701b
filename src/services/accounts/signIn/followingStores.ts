// Stores that are read again when another person, or another account, is signed in. They are built on top of the
// account operations, so they register here how to load them; they are loaded on first use.
import { logger } from '../../../ground/logger/logger';

interface ReloadOptions {
  force?: boolean;
}

export interface FollowingStores {
  sessions: {
    inProgressSession: unknown;
    loadSessions(options?: ReloadOptions): Promise<unknown>;
    loadInProgressSession(options?: ReloadOptions): Promise<unknown>;
  };
  students: { refreshShownList(): Promise<unknown> };
  homeDashboard: { load(): Promise<unknown> };
}

type Loader<State> = () => Promise<{ getState(): State }>;

const log = logger.child('AuthStore');
const loaders: { [Name in keyof FollowingStores]?: Loader<FollowingStores[Name]> } = {};

export function registerFollowingStore<Name extends keyof FollowingStores>(
  name: Name,
  load: Loader<FollowingStores[Name]>,
): void {
  Object.assign(loaders, { [name]: load });
}

/** Undefined while nothing registered it: then nothing can show its data either. */
export async function loadFollowingStore<Name extends keyof FollowingStores>(
  name: Name,
): Promise<{ getState(): FollowingStores[Name] } | undefined> {
  return loaders[name]?.();
}

/** Never rejects. */
export async function reloadSessions(site: string, options?: ReloadOptions): Promise<void> {
  try {
    const sessions = await loadFollowingStore('sessions');
    await sessions?.getState().loadSessions(options);
    await sessions?.getState().loadInProgressSession(options);
  } catch (error) {
    log.warn(`${site}: loadSessions failed`, error);
  }
}
