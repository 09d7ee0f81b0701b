// Streams log lines to the dashboard of a test harness on the same machine. A post that fails is dropped.
import type { LogRecord, LogSink } from '../ground/logger/logRecord';

/**
 * After the host only a port, a path or the end may follow, so a longer host name that merely
 * begins with localhost does not match.
 */
const LOOPBACK_PATTERN = /^https?:\/\/(?:localhost|127\.0\.0\.1|\[::1\])(?::\d+)?(?:\/.*)?$/;
const LOG_PATH = '/api/app-log';
const MAX_BATCH = 100;
const BATCH_DELAY_MS = 400;

interface Entry {
  readonly ts: number;
  readonly level: string;
  readonly tag: string;
  readonly message: string;
}

/** Null for any address that isn't this machine's own. */
export function createDashboardLogSink(dashboardUrl: string | null | undefined): LogSink | null {
  const address = dashboardUrl?.trim() ?? '';
  if (!LOOPBACK_PATTERN.test(address)) return null;
  const endpoint = address.replace(/\/$/, '') + LOG_PATH;
  let entries: Entry[] = [];
  let timer: ReturnType<typeof setTimeout> | undefined;

  // The lines are taken out before the post, so those written later start a batch of their own.
  // The timer is cleared because a full batch gets here before it fires.
  const send = () => {
    clearTimeout(timer);
    timer = undefined;
    const logs = entries;
    entries = [];
    if (logs.length === 0) return;
    const headers = { 'content-type': 'application/json' };
    fetch(endpoint, { method: 'POST', headers, body: JSON.stringify({ logs }) }).catch(() => {});
  };
  return {
    write(record) {
      entries.push(entryOf(record));
      // The first line of a batch starts the timer and later ones leave it alone, so a steady
      // stream cannot put off the post.
      if (entries.length >= MAX_BATCH) send();
      else timer ??= setTimeout(send, BATCH_DELAY_MS);
    },
  };
}

function entryOf({ timestamp, level, category, message, context, error }: LogRecord): Entry {
  const contextText = context ? jsonOrNothing(context) : '';
  const errorText = error ? ` | error: ${error.stack || error.message || String(error)}` : '';
  return { ts: timestamp, level, tag: category, message: message + contextText + errorText };
}

function jsonOrNothing(context: object): string {
  try {
    // Stringify throws for a cycle or a BigInt; such a line goes out without its context.
    return ` ${JSON.stringify(context)}`;
  } catch {
    return '';
  }
}
