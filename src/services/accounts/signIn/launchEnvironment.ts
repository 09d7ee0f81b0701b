// Whether an environment was active when the app started. Unlocking after a start without one leads to the account list.

/** Null: none was chosen. Undefined: the launch has not told yet. */
let launchEnvironment: string | null | undefined;

export function recordLaunchActiveEnv(name?: string | null): void {
  launchEnvironment = name?.trim() || null;
}

export const launchHadNoEnvironmentChosen = (): boolean => launchEnvironment === null;
