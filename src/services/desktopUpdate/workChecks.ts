// Where stores and screens say that they hold work which a restart would interrupt. Imports nothing.

export type WorkCheck = () => boolean;

const checks = new Map<string, WorkCheck>();

/** A session in progress, an edit of recorded data, an unsent draft. */
export function registerWorkCheck(name: string, hasWork: WorkCheck): void {
  checks.set(name, hasWork);
}

export function hasRegisteredWork(): boolean {
  return [...checks.values()].some((hasWork) => hasWork());
}
