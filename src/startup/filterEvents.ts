// What of breadcrumbs, events and transactions may reach error reporting. No hook fails for an odd record, and none
// but the deduplication of breadcrumbs drops anything.
import type { Breadcrumb, ErrorEvent, Event, EventHint } from '@sentry/browser';
import { dedupeBreadcrumb, takeSuppressedBreadcrumbCount } from '../ground/reporting/dedupeBreadcrumb';
import { errorReporter } from '../ground/reporting/errorReporter';
import { scrubEvent } from '../ground/reporting/scrubEvent';
import { scrubBreadcrumbUrls } from '../ground/reporting/scrubUrls';
import { scrubValue } from '../ground/reporting/scrubValue';
import { supportSessionId } from '../services/accounts/records/supportSession';

/** A build that was never numbered. */
const DEVELOPMENT_RELEASE = '1.0+1';
/** What a pressed control is called, in the client's description of it. */
const ELEMENT_LABELS = /\[(?:aria-label|title|alt)=".*?"\](?=\[| > |$)/gs;

export function beforeBreadcrumb(breadcrumb: Breadcrumb): Breadcrumb | null {
  const kept = dedupeBreadcrumb(breadcrumb);
  if (!kept) return null;
  const scrubbed = scrubValue(scrubBreadcrumbUrls(withoutElementLabels(kept)));
  return supportSessionId() === null
    ? scrubbed
    : { ...scrubbed, data: { ...scrubbed.data, support_session: true } };
}

export function beforeSend(event: ErrorEvent, hint?: EventHint): ErrorEvent {
  noteSuppressedBreadcrumbs(event);
  const route = (hint?.originalException as { brevanRoute?: unknown } | null | undefined)?.brevanRoute;
  if (typeof route === 'string' && route) event.tags = { ...event.tags, http_route: route };
  relabelDevelopmentEnvironment(event);
  // What a user reports goes out as the user wrote it.
  if (event.tags?.feedbackReport === 'true') return event;
  const isError = event.exception || event.level === 'error' || event.level === 'fatal';
  if (event.event_id && isError) errorReporter.noteErrorEventId(event.event_id);
  normalizeEventUser(event);
  return scrubEvent(event);
}

export function beforeSendTransaction<Transaction extends Event>(event: Transaction): Transaction {
  relabelDevelopmentEnvironment(event);
  normalizeEventUser(event);
  return event;
}

/** The rows of a list are labelled with the names of learners. */
function withoutElementLabels(breadcrumb: Breadcrumb): Breadcrumb {
  const { category, message } = breadcrumb;
  if (!category?.startsWith('ui.') || !message) return breadcrumb;
  return { ...breadcrumb, message: message.replace(ELEMENT_LABELS, '') };
}

function noteSuppressedBreadcrumbs(event: ErrorEvent): void {
  const count = takeSuppressedBreadcrumbCount();
  if (count === 0) return;
  const note: Breadcrumb = {
    category: 'breadcrumb-throttle',
    type: 'info',
    level: 'info',
    message: `${count} repeated request or db.write breadcrumb(s) collapsed and not shown`,
    timestamp: Date.now() / 1000,
  };
  event.breadcrumbs = [...(event.breadcrumbs ?? []), note];
}

function relabelDevelopmentEnvironment(event: Event): void {
  if (event.environment !== 'production') return;
  if (event.release?.split('@').at(-1) === DEVELOPMENT_RELEASE) event.environment = 'local-dev';
}

/** Ids that the client makes up for itself name an installation, not a person. */
function normalizeEventUser(event: Event): void {
  const { user } = event;
  if (!user) return;
  const id = user.id === undefined || user.id === null ? undefined : String(user.id);
  const isPublished = id !== undefined && errorReporter.hasPublishedUserId(id);
  if (id !== undefined && !isPublished) event.tags = { ...event.tags, install_id: id };
  event.user = { ...(isPublished && { id }), ...(user.email && { email: user.email }) };
}
