// Records what the user does as breadcrumbs and log lines of error reporting, and tells it who the user is. Never
// fails towards its caller, and never carries patient data.

import { errorReporter } from '../reporting/errorReporter';
import { flowTracker } from '../reporting/flowTracker';
import { withoutPhiFields } from '../reporting/isPhiFieldName';
import { analyticsAttributes } from './analyticsAttributes';

type Properties = Record<string, unknown>;

export interface CurrentScreen {
  screen: string | null;
  routePath: string | null;
}

const NO_SCREEN: CurrentScreen = { screen: null, routePath: null };

export class AnalyticsService {
  private currentScreen = NO_SCREEN;

  trackScreen(screen: string, properties: Properties = {}): void {
    const routePath = properties.route_path;
    this.currentScreen = { screen, routePath: typeof routePath === 'string' ? routePath : null };
    errorReporter.setScreen(screen);
    errorReporter.addScreenBreadcrumb(screen);
    writeLine('screen_view', { screen, ...properties });
  }

  getCurrentScreen(): CurrentScreen {
    return { ...this.currentScreen };
  }

  track(event: string, properties: Properties = {}): void {
    errorReporter.addActionBreadcrumb(event, withoutPhiFields(properties));
    writeLine(event, properties);
  }

  logEvent(event: string, { tags, data }: { tags?: Properties; data?: Properties } = {}): void {
    this.track(event, { ...tags, ...data });
  }

  setOrganization(name: string | null | undefined): void {
    errorReporter.setOrganization(name);
  }

  setUserId(userId?: string | null, email?: string | null): void {
    errorReporter.setUser(userId, email);
  }

  /** For callers outside this program. */
  clearUserId(): void {
    errorReporter.clearUser();
  }

  /** For a sign-out: nothing that follows belongs to the person who was signed in. */
  reset(): void {
    this.currentScreen = NO_SCREEN;
    errorReporter.setScreen(null);
    errorReporter.clearOrganization();
    flowTracker.reset();
    errorReporter.regenerateAppSessionId();
    errorReporter.clearUser();
  }
}

function writeLine(event: string, properties: Properties): void {
  const attributes = analyticsAttributes({ event, ...flowTracker.attributes(), ...properties });
  errorReporter.captureLog('info', `analytics.${event}`, attributes);
}

export const analyticsService = new AnalyticsService();
