// Context keys with which a caller steers how error reporting files a record, and the helpers that build them.
// None of them is forwarded as data.
import { BREADCRUMB_ONLY_KEY, type LogContext } from '../logger/logRecord';

/** Replaces the last element of a warning's fingerprint. */
export const ERROR_CLASS_KEY = 'sentryErrorClass';
/** The value of the tag "error_type". */
export const ERROR_TYPE_KEY = 'sentryErrorType';
/** Groups error events by this text and the organisation. */
export const GROUP_BY_ORGANIZATION_KEY = 'sentryGroupByOrganization';

export const ROUTING_KEYS: readonly string[] = [
  BREADCRUMB_ONLY_KEY,
  ERROR_CLASS_KEY,
  ERROR_TYPE_KEY,
  GROUP_BY_ORGANIZATION_KEY,
];

export function errorClassTags(errorClass: string, errorType: string): LogContext {
  return { [ERROR_CLASS_KEY]: errorClass, [ERROR_TYPE_KEY]: errorType };
}

export function groupByOrganization(groupKey: string): LogContext {
  return { [GROUP_BY_ORGANIZATION_KEY]: groupKey };
}
