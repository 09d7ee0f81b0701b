// Warnings that would repeat with every push are given once per account in a run of the application.

import { getAccountKey } from '../../../../ground/environment/environments';
import type { Logger } from '../../../../ground/logger/logger';
import type { LogContext } from '../../../../ground/logger/logRecord';

const given = new Set<string>();

export function warnOnce(log: Logger, key: string, message: string, context: LogContext): void {
  const accountKey = `${getAccountKey()} ${key}`;
  if (given.has(accountKey)) return;
  given.add(accountKey);
  log.warn(message, context);
}
