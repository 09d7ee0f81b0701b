// Keeps bursts of identical requests out of an event's trail: the first is kept, and the next one kept tells how
// many were dropped in between.
import type { Breadcrumb } from '@sentry/browser';

const REQUEST_CATEGORIES: readonly unknown[] = ['xhr', 'http', 'fetch'];
const QUIET_SECONDS = 10;
const MAX_KEYS = 512;

interface KeptBreadcrumb {
  keptAtSeconds: number;
  suppressed: number;
}

const keptByKey = new Map<string, KeptBreadcrumb>();
/** Drops counted by entries that were cleared away. */
let carriedOver = 0;

/** The breadcrumb to keep, or null to drop it. */
export function dedupeBreadcrumb(breadcrumb: Breadcrumb): Breadcrumb | null {
  const key = requestKey(breadcrumb);
  if (key === null) return breadcrumb;
  const atSeconds = typeof breadcrumb.timestamp === 'number' ? breadcrumb.timestamp : Date.now() / 1000;
  const kept = keptByKey.get(key);
  if (kept && Math.abs(atSeconds - kept.keptAtSeconds) < QUIET_SECONDS) {
    kept.suppressed += 1;
    return null;
  }

  if (!kept && keptByKey.size >= MAX_KEYS) {
    carriedOver = takeSuppressedBreadcrumbCount();
    keptByKey.clear();
  }
  keptByKey.set(key, {
    keptAtSeconds: Math.max(atSeconds, kept?.keptAtSeconds ?? atSeconds),
    suppressed: 0,
  });
  if (!kept?.suppressed) return breadcrumb;
  return { ...breadcrumb, data: { ...breadcrumb.data, suppressed_count: kept.suppressed } };
}

/** How many breadcrumbs were dropped since the last call. */
export function takeSuppressedBreadcrumbCount(): number {
  let count = carriedOver;
  carriedOver = 0;
  for (const kept of keptByKey.values()) {
    count += kept.suppressed;
    kept.suppressed = 0;
  }
  return count;
}

function requestKey({ category, data }: Breadcrumb): string | null {
  if (!REQUEST_CATEGORIES.includes(category)) return null;
  const url: unknown = data?.url;
  if (typeof url !== 'string' || !url) return null;
  const method = typeof data?.method === 'string' ? data.method : '?';
  const status = typeof data?.status_code === 'number' ? data.status_code : '?';
  return `${category} ${method} ${normalizedPath(url)} ${status}`;
}

function normalizedPath(url: string): string {
  return url
    .replace(/[?#].*$/s, '')
    .replace(/^[a-z][a-z0-9+.-]*:\/\/[^/]*/i, '')
    .replace(/[0-9a-f]{8}-(?:[0-9a-f]{4}-){3}[0-9a-f]{12}/gi, ':id')
    .replace(/\d{3,}/g, ':id');
}
