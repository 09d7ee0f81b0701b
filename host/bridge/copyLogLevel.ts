// Hands the host's log level to the page's logger, which reads it once, before any other script runs.
// Without a level nothing is written, and the level of an earlier launch stays in force.

export const LOG_LEVEL_ARGUMENT = '--brevan-log-level=';
/** The environment variable that the host takes the level from. */
export const LOG_LEVEL_VARIABLE = 'VIMA_LOG_LEVEL';
const LOG_LEVEL_STORAGE_KEY = 'brevan.logLevel';

export function copyLogLevel(
  { argv, env }: { argv: string[]; env: Record<string, string | undefined> },
  storage: Pick<Storage, 'setItem'>,
): void {
  const argument = argv.find((text) => typeof text === 'string' && text.startsWith(LOG_LEVEL_ARGUMENT));
  const level = argument?.split('=')[1] || env[LOG_LEVEL_VARIABLE];
  if (level) storage.setItem(LOG_LEVEL_STORAGE_KEY, level);
}
