// Filters the values that addresses carry: query values, except those of a few harmless keys, and fragments.
// Scheme, host and path stay.
import type { Breadcrumb, Event } from '@sentry/browser';
import { normalizeFieldName } from './isPhiFieldName';

const FILTERED = '[Filtered]';

/** In normalized form. */
const ALLOWED_QUERY_KEYS: ReadonlySet<string> = new Set([
  '$select',
  'appversion',
  'bundleid',
  'freshinstall',
  'includedeleted',
  'platform',
]);
/**
 * A key can itself carry private text, so only a short one made of identifier characters is ever
 * shown.
 */
const USABLE_QUERY_KEY_PATTERN = /^[A-Za-z0-9_$.[\]-]{1,32}$/;

type Fields = Record<string, unknown>;

/**
 * Maps the exact name of a data field to its filter. An address under a name not listed here
 * passes unfiltered. Query fields hold no address before the "?", and a fragment is replaced
 * whatever it says.
 */
const URL_FIELD_SCRUBBERS: Record<string, (value: string) => string> = {
  url: scrubUrl,
  'http.url': scrubUrl,
  'http.query': scrubQueryString,
  'http.fragment': () => FILTERED,
  // The names under which the error-reporting client records the addresses of its own spans.
  'url.full': scrubUrl,
  'url.query': scrubQueryString,
  'url.fragment': () => FILTERED,
};

export function scrubUrl(url: string): string {
  const [beforeFragment = ''] = url.split('#', 1);
  const queryStart = beforeFragment.indexOf('?');
  const address =
    queryStart < 0
      ? beforeFragment
      : `${beforeFragment.slice(0, queryStart)}?${scrubQueryString(beforeFragment.slice(queryStart + 1))}`;
  // Asks the whole address for "#", so even an empty fragment gets the marker: "/p#" becomes
  // "/p#[Filtered]".
  return url.includes('#') ? `${address}#${FILTERED}` : address;
}

/**
 * Drops a leading "?" and doesn't put it back; `scrubUrl` writes its own. An empty query stays
 * empty instead of becoming a marker.
 */
export function scrubQueryString(query: string): string {
  const pairs = query.replace(/^\?/, '');
  return pairs === '' ? '' : pairs.split('&').map(scrubQueryPair).join('&');
}

/**
 * Text without "=" counts as having no key, since it may be a bare value: "abc" becomes
 * "[Filtered]", while "id=1" becomes "id=[Filtered]".
 */
function scrubQueryPair(pair: string): string {
  const keyLength = pair.indexOf('=');
  const key = keyLength < 0 ? '' : pair.slice(0, keyLength);
  if (!USABLE_QUERY_KEY_PATTERN.test(key)) return FILTERED;
  return ALLOWED_QUERY_KEYS.has(normalizeFieldName(key)) ? pair : `${key}=${FILTERED}`;
}

export function scrubBreadcrumbUrls(breadcrumb: Breadcrumb): Breadcrumb {
  const data = scrubUrlFields(breadcrumb.data);
  return data === breadcrumb.data ? breadcrumb : { ...breadcrumb, data };
}

/**
 * Changes the event itself and returns it. Breadcrumbs and spans that need filtering are replaced
 * by copies; the trace gets its new data in place.
 */
export function scrubEventUrls<T extends Event>(event: T): T {
  if (event.breadcrumbs) event.breadcrumbs = event.breadcrumbs.map(scrubBreadcrumbUrls);
  if (event.spans) {
    event.spans = event.spans.map((span) => {
      const data = scrubUrlFields(span.data);
      return data === span.data ? span : { ...span, data };
    });
  }
  const trace = event.contexts?.trace;
  if (trace?.data) trace.data = scrubUrlFields(trace.data);
  return event;
}

/**
 * Returns the same object when no field changes, which callers rely on to tell whether they must
 * copy. Filtering twice is harmless, because "id=[Filtered]" comes out as it went in.
 */
function scrubUrlFields<T extends Fields | undefined>(data: T): T {
  if (!data) return data;
  const changes: Fields = {};
  for (const [name, scrub] of Object.entries(URL_FIELD_SCRUBBERS)) {
    const value = data[name];
    if (typeof value !== 'string') continue;
    const scrubbed = scrub(value);
    if (scrubbed !== value) changes[name] = scrubbed;
  }
  return Object.keys(changes).length > 0 ? { ...data, ...changes } : data;
}
