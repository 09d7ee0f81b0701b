// Starts the error-reporting client with its filters, and gives it the first tags. Without a service address every
// report stays on the device.
import * as Sentry from '@sentry/browser';
import { AppState, Platform } from 'react-native';
import { APP_VERSION, BUILD_NUMBER } from '../config/buildInfo';
import { settings } from '../config/settings';
import { environmentDisplayNameFor, getEnvironmentName } from '../ground/environment/environments';
import { addLogSink, logger } from '../ground/logger/logger';
import { refreshLongOperationTag } from '../ground/logger/longOperations';
import { getRuntimePlatform } from '../ground/platform/getRuntimePlatform';
import { errorReporter } from '../ground/reporting/errorReporter';
import { errorReportingSink } from '../ground/reporting/errorReportingSink';
import { installFeedbackScreenshotGuard } from '../ground/reporting/installFeedbackScreenshotGuard';
import { navigationIntegration } from '../ground/reporting/navigationIntegration';
import { makeReportTransport } from '../ground/reporting/reportTransport';
import { configureRequestTracing } from '../ground/reporting/requestTracing';
import { scrubEventUrls } from '../ground/reporting/scrubUrls';
import { tracesSampler } from '../ground/reporting/tracing';
import { beforeBreadcrumb, beforeSend, beforeSendTransaction } from './filterEvents';
import { beforeSendLog } from './filterLogs';

/**
 * Compared exactly with the name of each integration: one that is spelt otherwise stays in the
 * list.
 */
const CONSOLE_LOG_INTEGRATION = 'ConsoleLogs';

const log = logger.child('App');

/**
 * `Sentry.init` comes first because `getClient` below finds no client without it. The sink, the
 * tags and the flush follow in one synchronous run.
 */
export function initErrorReporting(): void {
  Sentry.init({
    dsn: settings.errorReporting.dsn || undefined,
    // The client collects everything by default; nothing that may name a person leaves the device.
    dataCollection: {
      userInfo: false,
      cookies: false,
      httpHeaders: false,
      httpBodies: [],
      databaseQueryData: false,
      stackFrameVariables: false,
    },
    debug: false,
    environment: 'desktop-beta',
    release: `${settings.errorReporting.release}@${APP_VERSION}+${BUILD_NUMBER}`,
    tracesSampler,
    // Transactions are filtered whole; streamed spans would pass the filters by.
    traceLifecycle: 'static',
    tracePropagationTargets: tracedAddresses(),
    transport: makeReportTransport,
    // A function gets the client's defaults and returns the whole list. Tracing is added before
    // the filter and the map so that `configureRequestTracing` gets it as well;
    // `navigationIntegration` comes after them and passes through neither.
    integrations: (defaults) => [
      ...[...defaults, Sentry.browserTracingIntegration()]
        .filter(({ name }) => name !== CONSOLE_LOG_INTEGRATION)
        .map(configureRequestTracing),
      navigationIntegration,
    ],
    beforeBreadcrumb,
    beforeSendLog,
    beforeSend,
    beforeSendTransaction,
  });
  // Event processors run before `beforeSend`, so the filter there gets the event as
  // `scrubEventUrls` leaves it.
  Sentry.getGlobalScope().addEventProcessor(scrubEventUrls);
  addLogSink(errorReportingSink);
  errorReporter.setSupportSession(null);
  const client = Sentry.getClient();
  // `getClient` may give undefined. Start-up then goes on without the guard and says so in the
  // log.
  if (client) installFeedbackScreenshotGuard(client);
  else log.warn('Sentry client unavailable; feedback screenshot guard not registered');
  setFirstTags();
  flushInBackground();
}

function setFirstTags(): void {
  errorReporter.regenerateAppSessionId();
  errorReporter.setTag('app_platform', Platform.OS === 'web' ? 'desktop' : 'mobile');
  errorReporter.setTag('app_type', getRuntimePlatform());
  errorReporter.setScreen(null);
  refreshLongOperationTag();
  errorReporter.setOstrelEnvironment(environmentDisplayNameFor(getEnvironmentName()));
}

function flushInBackground(): void {
  // An app in the background may be ended without notice, so what is queued goes out now. A flush
  // that fails is swallowed, as it would otherwise be an unhandled rejection.
  AppState.addEventListener('change', (state) => {
    if (state === 'background') Promise.resolve(Sentry.flush()).catch(() => {});
  });
}

/** Trace headers go to the servers of records and functions, and never to the address that hands out tokens. */
export function tracedAddresses(routes: Readonly<Record<string, string>> = settings.apiRoutes): RegExp[] {
  // After an origin that ends in `a.example`, `/records` and `/tokens` match, `/token` and
  // `/token?x=1` don't. The last lookahead wants `/`, `?`, `#` or the end there, so the longer
  // host `a.example.org` isn't taken for it.
  return Object.entries(routes)
    .filter(([route]) => route.startsWith('/api-'))
    .map(([, origin]) => new RegExp(`^${escapePattern(origin)}(?!/token(?:\\?|$))(?=[/?#]|$)`, 'i'));
}

/**
 * Without it the dots of an origin would stand for any character, and `a.example` would match
 * `axexample` too.
 */
function escapePattern(text: string): string {
  return text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');
}
