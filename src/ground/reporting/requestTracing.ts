// Configures the error-reporting client's tracing integration: every request makes a span, except the health and
// version checks that run all the time. Navigations are traced by `navigationIntegration`.
import { browserTracingIntegration } from '@sentry/browser';

const TRACING_INTEGRATION_NAME = 'BrowserTracing';
const UNTRACED_REQUEST_PATTERN = /\/api\/(?:health|version\/blacklist)(?:[?#]|$)/i;

/** Replaces the client's tracing integration; every other integration comes back as it is. */
export function configureRequestTracing<T extends { name: string }>(
  integration: T,
): T | ReturnType<typeof browserTracingIntegration> {
  if (integration.name !== TRACING_INTEGRATION_NAME) return integration;
  return browserTracingIntegration({
    instrumentPageLoad: false,
    instrumentNavigation: false,
    instrumentBfcacheRestore: false,
    enableInp: false,
    shouldCreateSpanForRequest,
  });
}

export function shouldCreateSpanForRequest(url: string): boolean {
  return !UNTRACED_REQUEST_PATTERN.test(url);
}
