// How controls follow the downloaded update. Every "Restart to update" takes its label, busy state and action from here.
import { useSyncExternalStore } from 'react';
import { mayLoseForms } from '../../ground/platform/mayLoseForms';
import {
  getDownloadedVersion,
  isBannerDue,
  isUpdateRestarting,
  restartToUpdate,
  subscribeDesktopUpdate,
} from './DesktopUpdateStore';

export function useDownloadedUpdateVersion(): string | null {
  // Subscribing also connects the store to the host. A notification reaches every subscriber, but
  // the snapshot is a plain value, so a component renders again only when its own value changed.
  return useSyncExternalStore(subscribeDesktopUpdate, getDownloadedVersion, () => null);
}

export function useUpdateRestarting(): boolean {
  return useSyncExternalStore(subscribeDesktopUpdate, isUpdateRestarting, () => false);
}

export function useUpdateBannerDue(): boolean {
  return useSyncExternalStore(subscribeDesktopUpdate, isBannerDue, () => false);
}

export interface RestartToUpdate {
  readonly restarting: boolean;
  readonly label: string;
  readonly restart: () => void;
}

/**
 * Defined outside the hook, so its identity is the same on every render.
 */
const restart = async () => {
  if (await mayLoseForms('Restart')) await restartToUpdate();
};

export function useRestartToUpdate(): RestartToUpdate {
  // Also true during an unattended install, which marks the restart in the same store.
  const restarting = useUpdateRestarting();
  return { restarting, restart, label: restarting ? 'Restarting…' : 'Restart to update' };
}
