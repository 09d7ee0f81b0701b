export const BROWSER_MISSING: string;
/** Path of the program; null when the machine has none. */
export function findBrowser(env?: NodeJS.ProcessEnv): string | null;
