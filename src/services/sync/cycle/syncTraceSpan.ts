// The span of the sync that runs; the cycle hangs its own spans on it.

import type { startTransaction } from '../../../ground/reporting/tracing';

type Span = ReturnType<typeof startTransaction>;

let span: Span | null = null;

export function setSyncTraceSpan(running: Span | null): void {
  span = running;
}

export const getSyncTraceSpan = (): Span | null => span;
