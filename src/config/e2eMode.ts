// Switches of the end-to-end test mode. Only a harness that mounts the interface with launch
// properties sets them; the desktop window never does.

let isSyncDisabled = false;
let seedScenario: string | null = null;
let dashboardUrl: string | null = null;

export function setE2eDisableSync(value: unknown): void {
  isSyncDisabled = value === true || value === 'true';
}

/** Nothing is exchanged with any server. */
export const isE2eSyncDisabled = (): boolean => isSyncDisabled;

/** Signing in asks no identity provider. */
export const isE2eOfflineAuth = (): boolean => isSyncDisabled;

/** Screens change without a transition. */
export const isE2eAnimationDisabled = (): boolean => isSyncDisabled;

export function setE2eSeedScenario(value: unknown): void {
  seedScenario = nonEmptyText(value);
}

export const getE2eSeedScenario = (): string | null => seedScenario;

export function setE2eDashboardUrl(value: unknown): void {
  dashboardUrl = nonEmptyText(value);
}

export const getE2eDashboardUrl = (): string | null => dashboardUrl;

const nonEmptyText = (value: unknown): string | null =>
  typeof value === 'string' && value !== '' ? value : null;
