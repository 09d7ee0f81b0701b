// Error reporting from the first moment on: the log goes there, events say where they come from, and what fails without
// being caught is reported. The client itself loads later; see `reportingClient`.
import { Platform } from 'react-native';
import { environmentDisplayNameFor, getEnvironmentName } from '../ground/environment/environments';
import { addLogSink } from '../ground/logger/logger';
import { refreshLongOperationTag } from '../ground/logger/longOperations';
import { getRuntimePlatform } from '../ground/platform/getRuntimePlatform';
import { errorReporter } from '../ground/reporting/errorReporter';
import { errorReportingSink } from '../ground/reporting/errorReportingSink';
import {
  report,
  reportEvent,
  reportingClient,
  setReportingClientLoader,
} from '../ground/reporting/reportingClient';

/** By what the engine calls the way of the request. */
const REQUEST_CATEGORIES: Readonly<Record<string, string>> = { fetch: 'fetch', xmlhttprequest: 'xhr' };

export function startErrorReporting(): void {
  setReportingClientLoader(async () => {
    const { initErrorReporting } = await import('./initErrorReporting');
    if (!reportingClient()) initErrorReporting();
  });
  addLogSink(errorReportingSink);
  errorReporter.setSupportSession(null);
  setFirstTags();
  reportEarlyFailures();
  noteEarlyRequests();
}

function setFirstTags(): void {
  errorReporter.regenerateAppSessionId();
  errorReporter.setTag('app_platform', Platform.OS === 'web' ? 'desktop' : 'mobile');
  errorReporter.setTag('app_type', getRuntimePlatform());
  errorReporter.setScreen(null);
  refreshLongOperationTag();
  errorReporter.setOstrelEnvironment(environmentDisplayNameFor(getEnvironmentName()));
}

/** Once the client is there, it listens by itself. */
function reportEarlyFailures(): void {
  const reportUncaught = (error: unknown, type: string) => {
    if (reportingClient()) return;
    reportEvent((client) => client.captureException(error, { mechanism: { handled: false, type } }));
  };
  addEventListener('error', ({ error, message }) => reportUncaught(error ?? message, 'onerror'));
  addEventListener('unhandledrejection', ({ reason }) => reportUncaught(reason, 'onunhandledrejection'));
}

/** The client keeps requests in an event's trail, but only those that it has seen begin. */
function noteEarlyRequests(): void {
  let clientSince = Number.POSITIVE_INFINITY;
  report(() => {
    clientSince = performance.now();
  });
  new PerformanceObserver((list) => {
    for (const entry of list.getEntries() as PerformanceResourceTiming[]) {
      const category = REQUEST_CATEGORIES[entry.initiatorType];
      if (!category || entry.startTime >= clientSince) continue;
      const data = { url: entry.name, status_code: entry.responseStatus };
      const timestamp = (performance.timeOrigin + entry.responseEnd) / 1000;
      report((client) => client.addBreadcrumb({ type: 'http', category, data, timestamp }));
    }
  }).observe({ type: 'resource', buffered: true });
}
