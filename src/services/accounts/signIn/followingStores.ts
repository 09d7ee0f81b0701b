// Stores that are read again when another person, or another account, is signed in. They come with the screens that show
// them, and register here as they load.
import { logger } from '../../../ground/logger/logger';

interface ReloadOptions {
  force?: boolean;
}

export interface FollowingStores {
  sessions: {
    inProgressSession: unknown;
    loadSessions(options?: ReloadOptions): Promise<unknown>;
    loadInProgressSession(options?: ReloadOptions): Promise<unknown>;
    /** Shows none until the sessions of the account that is being opened are read. */
    awaitOtherAccount(): void;
  };
  students: { refreshShownList(): Promise<unknown> };
  homeDashboard: { load(): Promise<unknown> };
}

interface Store<State> {
  getState(): State;
}

const log = logger.child('AuthStore');
const registered: { [Name in keyof FollowingStores]?: Store<FollowingStores[Name]> } = {};

export function registerFollowingStore<Name extends keyof FollowingStores>(
  name: Name,
  store: Store<FollowingStores[Name]>,
): void {
  Object.assign(registered, { [name]: store });
}

/** Undefined until a screen has loaded it: before that nothing shows its data. */
export function followingStore<Name extends keyof FollowingStores>(
  name: Name,
): Store<FollowingStores[Name]> | undefined {
  return registered[name];
}

/** Never rejects. */
export async function reloadSessions(site: string, options?: ReloadOptions): Promise<void> {
  try {
    const sessions = followingStore('sessions');
    await sessions?.getState().loadSessions(options);
    await sessions?.getState().loadInProgressSession(options);
  } catch (error) {
    log.warn(`${site}: loadSessions failed`, error);
  }
}
