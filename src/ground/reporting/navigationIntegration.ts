// Makes one transaction of every change of screen, with the time until the new screen is drawn. Going back to a screen
// that then does nothing makes none. Works through the client's tracing integration, which must be installed.
import type { NavigationContainerRef, ParamListBase } from '@react-navigation/native';
import * as Sentry from '@sentry/browser';
import { ROUTE_CHANGE_NAME } from './tracing';

const SEEN_ATTRIBUTE = 'route.has_been_seen';
const INITIAL_DISPLAY_OP = 'ui.load.initial_display';
/** Going back further than this counts as opening a screen. */
const MAX_SEEN_ROUTES = 200;

interface NavigationContainer {
  addListener: NavigationContainerRef<ParamListBase>['addListener'];
  getCurrentRoute(): { key: string; name: string } | undefined;
}

function createNavigationIntegration() {
  let client: Sentry.BrowserClient | undefined;
  let container: NavigationContainer | undefined;
  let currentRouteKey: string | undefined;
  let startMs = 0;
  let span: Sentry.Span | undefined;
  const seenRouteKeys = new Set<string>();

  const onAction = ({ data }: { data: { noop: boolean } }) => {
    if (data.noop || !client) return;
    startMs = Date.now();
    span = Sentry.startBrowserTracingNavigationSpan(client, { name: ROUTE_CHANGE_NAME });
  };

  const onStateChange = () => {
    const route = container?.getCurrentRoute();
    if (!route || route.key === currentRouteKey) return;
    currentRouteKey = route.key;
    const transaction = span;
    span = undefined;
    if (transaction) {
      Sentry.updateSpanName(transaction, route.name);
      transaction.setAttributes({ 'route.name': route.name, [SEEN_ATTRIBUTE]: seenRouteKeys.has(route.key) });
      recordInitialDisplay(transaction, route.name, startMs);
    }
    remember(route.key);
  };

  const remember = (routeKey: string) => {
    seenRouteKeys.delete(routeKey);
    seenRouteKeys.add(routeKey);
    const [oldest] = seenRouteKeys;
    if (oldest !== undefined && seenRouteKeys.size > MAX_SEEN_ROUTES) seenRouteKeys.delete(oldest);
  };

  return {
    name: 'Navigation',
    setup(installedClient: Sentry.BrowserClient) {
      client = installedClient;
      client.addEventProcessor((event) => (isEmptyBackNavigation(event) ? null : event));
    },
    registerNavigationContainer(registered: NavigationContainer) {
      if (container === registered) return;
      container = registered;
      currentRouteKey = registered.getCurrentRoute()?.key;
      if (currentRouteKey) remember(currentRouteKey);
      registered.addListener('__unsafe_action__', onAction);
      registered.addListener('state', onStateChange);
    },
  };
}

/** The second frame after the change is the first that shows the new screen. */
function recordInitialDisplay(transaction: Sentry.Span, routeName: string, startMs: number): void {
  const display = Sentry.startInactiveSpan({
    name: `${routeName} initial display`,
    op: INITIAL_DISPLAY_OP,
    parentSpan: transaction,
    startTime: startMs,
  });
  requestAnimationFrame(() => requestAnimationFrame(() => display.end()));
}

function isEmptyBackNavigation({ type, contexts, spans = [] }: Sentry.Event): boolean {
  return (
    type === 'transaction' &&
    contexts?.trace?.data?.[SEEN_ATTRIBUTE] === true &&
    spans.every((child) => child.op === INITIAL_DISPLAY_OP)
  );
}

export const navigationIntegration = createNavigationIntegration();
