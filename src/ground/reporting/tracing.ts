// Transactions and spans of start-up, unlock, sign-in, sync and loading. Whatever is begun here is ended, and the
// work's own failure is passed on unchanged. Without a parent span the work runs untraced.
import * as Sentry from '@sentry/browser';

export const TRACE_SAMPLE_RATES = { critical: 1, sync_periodic: 0.3, navigation: 1, default: 1 } as const;
export type TransactionKind = keyof typeof TRACE_SAMPLE_RATES;

/** What the navigation instrumentation names its transactions until the route is known. */
export const ROUTE_CHANGE_NAME = 'Route Change';

const KIND_ATTRIBUTE = 'txn.kind';
const MAX_DURATION_MS = 60_000;
const STATUS_ERROR = 2;

type Span = Sentry.Span;
type Attributes = Record<string, string | number | boolean | undefined>;
type Parent = Span | null | undefined;
type SamplingContext = Parameters<NonNullable<Sentry.BrowserOptions['tracesSampler']>>[0];

let currentTransaction: Span | null = null;

export function tracesSampler({ parentSampled, name, attributes }: SamplingContext): number | boolean {
  if (parentSampled !== undefined) return parentSampled;
  const kind = attributes?.[KIND_ATTRIBUTE];
  if (typeof kind === 'string' && Object.hasOwn(TRACE_SAMPLE_RATES, kind)) {
    return TRACE_SAMPLE_RATES[kind as TransactionKind];
  }
  return name === ROUTE_CHANGE_NAME ? TRACE_SAMPLE_RATES.navigation : TRACE_SAMPLE_RATES.default;
}

// --- Transactions -------------------------------------------------------------------------------

/** A span that is always its own transaction and not the active span. */
export function startTransaction(
  name: string,
  op: string,
  kind: TransactionKind,
  attributes?: Attributes,
): Span {
  return Sentry.startInactiveSpan({
    name,
    op,
    forceTransaction: true,
    attributes: { [KIND_ATTRIBUTE]: kind, ...attributes },
  });
}

/** The transaction on which other code hangs child spans while it runs. */
export function setCurrentTransaction(span: Span | null): void {
  currentTransaction = span;
}

/** For callers outside this program. */
export function getCurrentTransaction(): Span | null {
  return currentTransaction;
}

/** A span that outlived its cap (the machine slept) ends at the cap and says so. */
export function endSpanCapped(span: Span, startMs: number, capMs: number = MAX_DURATION_MS): void {
  if (Date.now() - startMs <= capMs) {
    span.end();
    return;
  }
  span.setAttribute('duration_capped', true);
  span.end(startMs + capMs);
}

export interface TransactionOptions {
  name: string;
  op: string;
  kind: TransactionKind;
  /** Read when the work has ended. */
  endAttributes?: () => Attributes;
}

export async function runInTransaction<T>(
  { name, op, kind, endAttributes }: TransactionOptions,
  work: (span: Span) => Promise<T>,
): Promise<T> {
  const startMs = Date.now();
  const span = startTransaction(name, op, kind);
  setCurrentTransaction(span);
  try {
    return await markingFailure(span, () => work(span));
  } finally {
    if (currentTransaction === span) setCurrentTransaction(null);
    if (endAttributes) span.setAttributes(endAttributes());
    endSpanCapped(span, startMs);
  }
}

export function traceIdOf(span: Span): string {
  return span.spanContext().traceId;
}

// --- Child spans --------------------------------------------------------------------------------

export function startChildSpan(parent: Span, name: string, op: string): Span;
export function startChildSpan(parent: Parent, name: string, op: string): Span | undefined;
export function startChildSpan(parent: Parent, name: string, op: string): Span | undefined {
  return parent ? Sentry.startInactiveSpan({ name, op, parentSpan: parent }) : undefined;
}

export async function runChildSpan<T>(
  parent: Parent,
  name: string,
  op: string,
  work: (span?: Span) => Promise<T>,
): Promise<T> {
  const span = startChildSpan(parent, name, op);
  if (!span) return work();
  try {
    return await markingFailure(span, () => work(span));
  } finally {
    span.end();
  }
}

/** A span when some span is active, else none. */
export function startSpanIfTracing(name: string, op: string, attributes?: Attributes): Span | undefined {
  return Sentry.getActiveSpan() && Sentry.startInactiveSpan({ name, op, attributes });
}

/** Records a span that began at the given time and ends now. */
export function recordFinishedChildSpan(
  parent: Parent,
  name: string,
  op: string,
  startMs: number,
  attributes?: Attributes,
): void {
  if (!parent) return;
  Sentry.startInactiveSpan({ name, op, parentSpan: parent, startTime: startMs, attributes }).end();
}

async function markingFailure<T>(span: Span, work: () => Promise<T>): Promise<T> {
  try {
    return await work();
  } catch (error) {
    span.setStatus({ code: STATUS_ERROR, message: 'internal_error' });
    throw error;
  }
}
