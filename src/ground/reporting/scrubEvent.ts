// Scrubs a whole event of error reporting in place. The user and the support session are who the event is about:
// they stay as they are.
import type { Event } from '@sentry/browser';
import { scrubValue } from './scrubValue';

export function scrubEvent<T extends Event>(event: T): T {
  const { user: _user, contexts, ...fields } = event;
  const { support_session: supportSession, ...otherContexts } = contexts ?? {};

  const scrubbedFields = scrubValue(fields);
  if (scrubbedFields !== fields) Object.assign(event, scrubbedFields);
  const scrubbedContexts = scrubValue(otherContexts);
  if (contexts && scrubbedContexts !== otherContexts) {
    event.contexts = { ...scrubbedContexts, ...(supportSession && { support_session: supportSession }) };
  }
  return event;
}
