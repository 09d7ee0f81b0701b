// Decides what an analytics line may carry: known facts about the app's use, numbers and short texts. Patient data
// never passes.
import { isPhiFieldName } from '../reporting/isPhiFieldName';

/** Names whose texts and booleans may be sent. */
export const ANALYTICS_ATTRIBUTES: ReadonlySet<string> = new Set([
  'screen',
  'screen_name',
  'previous_screen',
  'navigator',
  'route_path',
  'event',
  'method',
  'reason',
  'action',
  'online',
  'offline',
  'silent',
  'retryable',
  'resumed',
  'cancelled',
  'view_mode',
  'item_type',
  'biometry_type',
  'unlock_method',
  'dropped_focus',
  'session_state',
  'same_identity',
  'environment',
  'organization',
  'app_platform',
  'app_type',
  'feedback_type',
  'error_type',
  'error_category',
  'error_name',
  'error_message',
  'sync_reason',
  'final_status',
  'stuck_phase',
  'trigger',
  'key_slots_agree',
  'had_completed_sync',
  'evv_session',
  'geolocation_enabled',
  'session_timing_enabled',
  'same_day',
  'timing_updated',
  'timing_applied',
  'gps_required',
  'outcome',
  'confirmed',
  'table',
  'flags_source',
  'push_route',
  'reverted_columns',
  'dropped_columns',
  'pull_stamp_columns',
  'kept_columns',
  'token_age',
  'token_lifetime',
  'flow',
  'app_session_id',
  'trace_id',
  'request_id',
  'session_flow_id',
]);

/**
 * These names pass only with a number: `rows: 3` is kept, while `rows: true` or `rows: '3'` is
 * dropped, because `acceptedValue` lets texts and booleans through by the other list alone.
 */
const NUMERIC_ATTRIBUTES: ReadonlySet<string> = new Set([
  'http_status',
  'rows',
  'attempt',
  'poll_count',
  'gps_accuracy_m',
]);
/**
 * Matched against the snake-case name and only after an underscore, so `durationMs` passes as
 * `duration_ms` but a bare `count` does not.
 */
const NUMERIC_SUFFIX_PATTERN = /_(?:ms|count|bytes|pct|depth|attempts)$/;
const FLOW_PREFIX = 'flow.';
const MAX_TEXT_LENGTH = 200;

type AttributeValue = string | number | boolean;

/** What doesn't pass is left out without a word. */
export function analyticsAttributes(
  properties: Readonly<Record<string, unknown>>,
): Record<string, AttributeValue> {
  const attributes: Record<string, AttributeValue> = {};
  // Two properties that turn into the same name, such as `errorType` and `error_type`, share one
  // attribute, and the later accepted one wins.
  for (const [property, value] of Object.entries(properties)) {
    const name = toSnakeCase(property);
    // Comes before the lists are asked, so a name that counts as patient data is dropped even when
    // it is listed or ends like a number's name.
    if (isPhiFieldName(name)) continue;
    const accepted = acceptedValue(name, value);
    if (accepted !== undefined) attributes[name] = accepted;
  }
  return attributes;
}

function acceptedValue(name: string, value: unknown): AttributeValue | undefined {
  if (value === null || value === undefined) return undefined;
  const isListed = ANALYTICS_ATTRIBUTES.has(name);
  if (typeof value === 'number') {
    return isListed || NUMERIC_ATTRIBUTES.has(name) || NUMERIC_SUFFIX_PATTERN.test(name) ? value : undefined;
  }
  // Names of running flows, such as `flow.login`, can't be listed in advance, so the prefix admits
  // them.
  if (!isListed && !name.startsWith(FLOW_PREFIX)) return undefined;
  // An array or object under a listed name is sent as its text: `['a', 'b']` becomes `a,b`.
  return typeof value === 'boolean' ? value : shortened(String(value));
}

function shortened(text: string): string {
  return text.length > MAX_TEXT_LENGTH ? `${text.slice(0, MAX_TEXT_LENGTH)}…` : text;
}

function toSnakeCase(name: string): string {
  // Splits only where a lower-case letter or digit meets a capital: `queueDepth` gives
  // `queue_depth` and `userID` gives `user_id`, but `HTTPStatus` gives `httpstatus`.
  return name.replace(/([a-z0-9])([A-Z])/g, '$1_$2').toLowerCase();
}
