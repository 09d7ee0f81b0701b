// What the program uses of the error-reporting client: nothing else of it is built in.
export {
  addBreadcrumb,
  captureException,
  captureMessage,
  flush,
  getActiveSpan,
  getIsolationScope,
  logger,
  setAttribute,
  setContext,
  setTag,
  setUser,
  startBrowserTracingNavigationSpan,
  startInactiveSpan,
  updateSpanName,
  withScope,
} from '@sentry/browser';
