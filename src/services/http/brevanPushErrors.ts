// How a platform push fails: for one row, for a whole request, or because the organisation takes no writes. The fields
// read like those of the record API's failures, so that both push paths are judged alike.

import type { PushResult } from './pushLines';

const ACCESS_DENIED = 'BrevanPushAccessDeniedError';

export class BrevanPushRowError extends Error {
  override readonly name = 'BrevanPushRowError';
  /** The caller may not make this change. */
  readonly forbidden: boolean;
  readonly brevanMissing?: { t: string; id: string };
  /** Absent when the row got no answer or is to be sent again. */
  readonly response?: { status: number; data: { error: string; code?: string } };

  constructor(result: PushResult | null) {
    const outcome = outcomeOf(result);
    super(`brevan push ${outcome}`);
    this.forbidden = result?.refused === 'not_permitted';
    if (result?.missing) this.brevanMissing = result.missing;
    if (!result || result.retry) return;
    const status = this.forbidden ? 403 : result.conflict || result.refused ? 412 : 400;
    this.response = {
      status,
      data: { error: result.error ?? outcome, ...(result.code !== undefined && { code: result.code }) },
    };
  }
}

export class BrevanPushRequestError extends Error {
  override readonly name = 'BrevanPushRequestError';
  /** Absent when the request failed after an earlier one of the same push had left rows unanswered. */
  readonly requestStatus?: number;

  constructor(failure: { status: number } | { cause: unknown }) {
    if ('status' in failure) {
      super(`brevan push request failed: HTTP ${failure.status}`);
      this.requestStatus = failure.status;
    } else {
      super('brevan push request failed after an earlier chunk went unanswered', { cause: failure.cause });
    }
  }
}

/** The write gate: the organisation takes no writes from this caller. The changes stay queued. */
export class BrevanPushAccessDeniedError extends Error {
  override readonly name = ACCESS_DENIED;
  readonly response = { status: 403, data: { code: ACCESS_DENIED } };

  constructor() {
    super('brevan push request failed: HTTP 403');
  }
}

export function isBrevanPushAccessDenied(error: unknown): boolean {
  return error instanceof Error && error.name === ACCESS_DENIED;
}

function outcomeOf(result: PushResult | null): string {
  if (!result) return 'unanswered (stream ended before this change)';
  const { retry, conflict, refused, missing, error, code } = result;
  if (retry) return 'retry (transient)';
  if (conflict) return 'conflict';
  if (refused) return `refused: ${refused}`;
  if (missing) return `missing ${missing.t}/${missing.id}`;
  if (error !== undefined || code !== undefined) return code ? `error ${code}` : 'error';
  return 'unrecognised result';
}
