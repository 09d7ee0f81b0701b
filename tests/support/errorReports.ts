// Starts the real error-reporting client and keeps what it would send: events with their breadcrumbs, structured log
// lines and transactions.
import * as Sentry from '@sentry/browser';

export interface ErrorReports {
  readonly events: Sentry.Event[];
  readonly logs: Sentry.Log[];
  readonly transactions: Sentry.Event[];
  /** Empties the lists and the client's breadcrumbs. */
  clear(): void;
}

export function captureErrorReports(options: Partial<Sentry.BrowserOptions> = {}): ErrorReports {
  const events: Sentry.Event[] = [];
  const logs: Sentry.Log[] = [];
  const transactions: Sentry.Event[] = [];
  Sentry.init({
    dsn: 'https://key@errors.example/1',
    defaultIntegrations: false,
    traceLifecycle: 'static',
    tracesSampleRate: 1,
    transport: (transportOptions) =>
      Sentry.createTransport(transportOptions, async () => ({ statusCode: 200 })),
    beforeSend(event) {
      events.push(event);
      return null;
    },
    beforeSendLog(line) {
      logs.push(line);
      return null;
    },
    beforeSendTransaction(event) {
      transactions.push(event);
      return null;
    },
    ...options,
  });
  return {
    events,
    logs,
    transactions,
    clear() {
      for (const list of [events, logs, transactions]) list.length = 0;
      Sentry.getIsolationScope().clearBreadcrumbs();
    },
  };
}
