import { SUBMIT_ERROR_PREFIX } from '../../../services/sessions/submit/SubmitEncounterService';

/** Names what the server knew better, such as "Start time". */
export function describeRefreshedFields(fields: readonly string[]): string {
  if (fields.length === 0) return 'The session was updated to the latest version.';
  const verb = fields.length > 1 ? 'were' : 'was';
  return `The ${fields.join(', ').toLowerCase()} ${verb} updated to the latest version.`;
}

/** Null for a failure that isn't a refusal. */
export function submitRefusalReason(error: unknown): string | null {
  const message = error instanceof Error ? error.message : '';
  return message.startsWith(SUBMIT_ERROR_PREFIX) ? message.slice(SUBMIT_ERROR_PREFIX.length) : null;
}
