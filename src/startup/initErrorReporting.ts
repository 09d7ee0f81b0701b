// Starts the error-reporting client with its filters, and hands it what was reported before. Without a service address
// every report stays on the device.
import * as Sentry from '@sentry/browser';
import { AppState } from 'react-native';
import { APP_VERSION, BUILD_NUMBER } from '../config/buildInfo';
import { settings } from '../config/settings';
import { logger } from '../ground/logger/logger';
import { installFeedbackScreenshotGuard } from '../ground/reporting/installFeedbackScreenshotGuard';
import { navigationIntegration } from '../ground/reporting/navigationIntegration';
import { connectReportingClient } from '../ground/reporting/reportingClient';
import { makeReportTransport } from '../ground/reporting/reportTransport';
import { configureRequestTracing } from '../ground/reporting/requestTracing';
import { scrubEventUrls } from '../ground/reporting/scrubUrls';
import * as sentryClient from '../ground/reporting/sentryClient';
import { tracesSampler } from '../ground/reporting/tracing';
import { beforeBreadcrumb, beforeSend, beforeSendTransaction } from './filterEvents';
import { beforeSendLog } from './filterLogs';

const CONSOLE_LOG_INTEGRATION = 'ConsoleLogs';

const log = logger.child('App');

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
  Sentry.getGlobalScope().addEventProcessor(scrubEventUrls);
  const client = Sentry.getClient();
  if (client) installFeedbackScreenshotGuard(client);
  else log.warn('Sentry client unavailable; feedback screenshot guard not registered');
  flushInBackground();
  connectReportingClient(sentryClient);
}

function flushInBackground(): void {
  AppState.addEventListener('change', (state) => {
    if (state === 'background') Promise.resolve(Sentry.flush()).catch(() => {});
  });
}

/** Trace headers go to the servers of records and functions, and never to the address that hands out tokens. */
export function tracedAddresses(routes: Readonly<Record<string, string>> = settings.apiRoutes): RegExp[] {
  return Object.entries(routes)
    .filter(([route]) => route.startsWith('/api-'))
    .map(([, origin]) => new RegExp(`^${escapePattern(origin)}(?!/token(?:\\?|$))(?=[/?#]|$)`, 'i'));
}

function escapePattern(text: string): string {
  return text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');
}
