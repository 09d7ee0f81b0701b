// Opens and closes the account manager.
import { accountParts } from '../accountParts';
import type { EnvManagerMode } from '../accountStores';

const DEFAULT_TAB = 'SettingsTab';

export function setEnvManagerMode(mode: EnvManagerMode | null, openedFrom: string = DEFAULT_TAB): void {
  accountParts.auth.setState({
    envManagerMode: mode,
    error: null,
    ...(mode && { envManagerOpenedFrom: openedFrom }),
  });
}

/** The navigator then opens the tab that the manager was opened from. */
export function closeEnvManager(): void {
  const auth = accountParts.auth;
  const { isAuthenticated, envManagerOpenedFrom } = auth.getState();
  auth.setState({
    envManagerMode: null,
    envManagerReturnTab: isAuthenticated ? envManagerOpenedFrom : null,
    error: null,
  });
}

export function clearEnvManagerReturn(): void {
  accountParts.auth.setState({ envManagerReturnTab: null });
}
