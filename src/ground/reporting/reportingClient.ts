// The error-reporting client loads once the first screen stands. What is reported before then waits here, with the time at
// which it happened, and reaches the client in its order.
export type ReportingClient = typeof import('./sentryClient');

interface Report {
  readonly atMs: number;
  readonly send: (client: ReportingClient) => void;
}

/** Where the client can't be loaded nothing may pile up; the newest tell more. */
const MAX_WAITING = 2_000;

let client: ReportingClient | null = null;
let load: () => Promise<unknown> = async () => undefined;
let waiting: Report[] = [];

/** Null until it is loaded. */
export const reportingClient = (): ReportingClient | null => client;

/** `loadClient` starts the client and hands it to `connectReportingClient`. */
export function setReportingClientLoader(loadClient: () => Promise<unknown>): void {
  load = loadClient;
}

/** Rejects when the client can't be loaded; the next call tries again. */
export async function loadReportingClient(): Promise<void> {
  if (!client) await load();
}

/** At once when the client is there. */
export function report(send: Report['send']): void {
  if (client) {
    send(client);
    return;
  }
  waiting.push({ atMs: Date.now(), send });
  if (waiting.length >= 2 * MAX_WAITING) waiting = waiting.slice(-MAX_WAITING);
}

/** An event doesn't wait for the first screen, which may never come. */
export function reportEvent(send: Report['send']): void {
  report(send);
  // It stays until the client can be loaded.
  loadReportingClient().catch(() => undefined);
}

export function connectReportingClient(loaded: ReportingClient): void {
  client = loaded;
  const early = waiting.slice(-MAX_WAITING);
  waiting = [];
  for (const { atMs, send } of early) {
    loaded.withScope((scope) => {
      scope.addEventProcessor((event) => {
        // Transactions carry their own times.
        if (!event.type) event.timestamp = atMs / 1000;
        return event;
      });
      send(loaded);
    });
  }
}
