// Keeps the appearance store in step with the user's stored choice and the dark-mode flag. A choice made in this run
// wins over a stored one that is read late.
import { AppState } from 'react-native';
import { STORAGE_KEYS } from '../config/storageKeys';
import { isDarkModeEnabled } from '../ground/flags/combinedFlags';
import { onFeatureFlagsChanged } from '../ground/flags/featureFlagChanges';
import { logger } from '../ground/logger/logger';
import { preferencesStorage } from '../ground/storage/preferencesStorage';
import { type AppearanceOption, isAppearanceOption, useAppearanceStore } from './useAppearanceStore';

const log = logger.child('AppearanceSync');

let hasStarted = false;
let hasChosenInThisRun = false;

/** Runs once for the page. */
export function startAppearanceSync(): void {
  if (hasStarted) return;
  hasStarted = true;
  refreshAppearance();
  void loadStoredAppearance();
  onFeatureFlagsChanged(refreshAppearance);
  AppState.addEventListener('change', (state) => {
    if (state === 'active') refreshAppearance();
  });
}

function refreshAppearance(): void {
  const darkModeEnabled = isDarkModeEnabled();
  if (useAppearanceStore.getState().darkModeEnabled !== darkModeEnabled) {
    useAppearanceStore.setState({ darkModeEnabled });
  }
}

export function setAppearance(option: AppearanceOption): void {
  hasChosenInThisRun = true;
  useAppearanceStore.setState({ chosen: option });
  preferencesStorage.setString(STORAGE_KEYS.APPEARANCE, option);
}

/** Forgets the choice, for a sign-out. */
export function followSystemAppearance(): void {
  hasChosenInThisRun = true;
  useAppearanceStore.setState({ chosen: null });
  preferencesStorage.remove(STORAGE_KEYS.APPEARANCE);
}

async function loadStoredAppearance(): Promise<void> {
  try {
    const stored = await preferencesStorage.earlyGetString(STORAGE_KEYS.APPEARANCE);
    if (!hasChosenInThisRun && isAppearanceOption(stored)) useAppearanceStore.setState({ chosen: stored });
  } catch (error) {
    log.warn('could not read the stored appearance', error);
  }
}
