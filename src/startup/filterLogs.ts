// What of a structured log line may reach error reporting: no debug lines, no fields that name a patient, and of
// identical lines one a minute, with the count of those held back.
import type { Log } from '@sentry/browser';
import { getBrevanPullOrgId } from '../ground/environment/brevanApi';
import { getEnvironmentName } from '../ground/environment/environments';
import { dataTraceCaptureLevel } from '../ground/logger/dataTrace';
import { errorReporter } from '../ground/reporting/errorReporter';
import { isPhiFieldName } from '../ground/reporting/isPhiFieldName';

const REPEAT_WINDOW_MS = 60_000;
const MAX_REMEMBERED_LINES = 500;
const MAX_KEY_LENGTH = 500;
const MAX_KEY_VALUE_LENGTH = 120;

const RECORDED_VALUES = ['values', 'local_values', 'remote_values'];
/** Written without a category, yet repeated like any other line. */
const RECONCILIATION_LINE = 'data.loss.push_reconciliation';

type Attributes = Record<string, unknown>;

interface SentLine {
  readonly sentAt: number;
  /** Identical lines dropped since. */
  heldBack: number;
}

/** Oldest first. */
const sentLines = new Map<string, SentLine>();
let organizationCache: { readonly environment: string; readonly name: string | undefined } | null = null;

/**
 * Fields are removed and the organization is added before lines are compared, so two lines that
 * differ only in a removed field count as the same, and no removed field gets into a remembered
 * key. The log is changed in place.
 */
export function beforeSendLog(log: Log): Log | null {
  if (log.level === 'debug') return null;
  const attributes = log.attributes ?? {};
  for (const name of Object.keys(attributes)) {
    if (isPhiFieldName(name)) delete attributes[name];
  }
  if (attributes.data_trace === 'true' && dataTraceCaptureLevel() !== 'values') {
    for (const name of RECORDED_VALUES) delete attributes[name];
  }
  addOrganization(attributes);
  log.attributes = attributes;
  return isRepeatable(log, attributes) ? withoutRepeats(log, attributes) : log;
}

function addOrganization(attributes: Attributes): void {
  if (attributes.organization) return;
  const known = errorReporter.getOrganization();
  // The reporter can answer None although a user is known; then the host names the organization.
  const organization = known === 'None' && errorReporter.hasUser() ? environmentOrganization() : known;
  if (organization) attributes.organization = organization;
}

/** The first label of the host that serves the organisation. */
function environmentOrganization(): string | undefined {
  const environment = getEnvironmentName();
  if (organizationCache?.environment !== environment) {
    const address = (getBrevanPullOrgId() ?? '').trim();
    // The scheme may be absent. The name ends at the first dot, slash, question mark, hash or
    // colon; an empty address gives undefined.
    const name = /^(?:[a-z]+:\/\/)?([^./?#:]+)/i.exec(address)?.[1]?.toLowerCase();
    organizationCache = { environment, name };
  }
  return organizationCache.name;
}

function isRepeatable({ level, message }: Log, attributes: Attributes): boolean {
  if (level === 'error' || level === 'fatal') return false;
  const hasCategory = typeof attributes.category === 'string';
  if (!hasCategory && !(level === 'info' && String(message) === RECONCILIATION_LINE)) return false;
  // An object would enter the key as [object Object], so lines with different contents would look
  // alike; a line with one is never held back.
  return Object.values(attributes).every((value) =>
    Array.isArray(value) ? value.every(isPlain) : isPlain(value),
  );
}

const isPlain = (value: unknown) => value === null || typeof value !== 'object';

function withoutRepeats(log: Log, attributes: Attributes): Log | null {
  const key = lineKey(log, attributes);
  const now = Date.now();
  const earlier = sentLines.get(key);
  // A line sent at 1,000,000 is held back at 1,059,999 and goes out at 1,060,000. If the clock was
  // set back, it goes out too instead of waiting for the clock to catch up.
  if (earlier && now >= earlier.sentAt && now - earlier.sentAt < REPEAT_WINDOW_MS) {
    earlier.heldBack += 1;
    return null;
  }
  // Set after the key was made, so the count does not make the line a different one.
  if (earlier?.heldBack) attributes.repeated = earlier.heldBack;
  // Setting a key that exists would keep its old place in the map; removed first, it moves to the
  // end and the order stays oldest first.
  sentLines.delete(key);
  // Makes room for one: of 500 remembered lines the oldest goes, and the new one makes 500 again.
  for (const oldest of sentLines.keys()) {
    if (sentLines.size < MAX_REMEMBERED_LINES) break;
    sentLines.delete(oldest);
  }
  sentLines.set(key, { sentAt: now, heldBack: 0 });
  return log;
}

/**
 * The fields are sorted, so their order does not matter. What lies beyond the cuts does not tell
 * lines apart.
 */
function lineKey({ level, message }: Log, attributes: Attributes): string {
  const fields = Object.entries(attributes)
    .filter(([name]) => !/^(?:sentry|user)\./.test(name) || name.startsWith('sentry.message.'))
    .map(([name, value]) => `${name}=${String(value).slice(0, MAX_KEY_VALUE_LENGTH)}`)
    .sort()
    .join('&');
  return `${level}|${String(message).slice(0, MAX_KEY_LENGTH)}|${fields}`.slice(0, MAX_KEY_LENGTH);
}
