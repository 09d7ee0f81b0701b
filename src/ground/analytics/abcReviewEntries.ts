// Tells the support team whether the entry points of the ABC review were shown, caught up or hidden: a breadcrumb
// on every change, and tags for a feedback report.

import { logger } from '../logger/logger';

const REPEAT_AFTER_MS = 60_000;

export type AbcReviewSurface = 'home' | 'student';
export type AbcReviewEntryState =
  | { state: 'shown' | 'caught_up'; count: number }
  | { state: 'hidden'; reason: 'flag_off' | 'query_failed' | 'not_reviewer' };

const log = logger.child('AbcReviewEntry');
const stateWords = new Map<AbcReviewSurface, string>();
const lastReports = new Map<AbcReviewSurface, { key: string; atMs: number }>();

/** The key names what the entry is about, so that a change of learner reports again at once. */
export function reportAbcReviewEntry(surface: AbcReviewSurface, state: AbcReviewEntryState, key = ''): void {
  stateWords.set(surface, state.state === 'hidden' ? `hidden_${state.reason}` : state.state);
  const reportKey = `${key}|${JSON.stringify(state)}`;
  const last = lastReports.get(surface);
  const now = Date.now();
  if (last?.key === reportKey && now - last.atMs < REPEAT_AFTER_MS) return;
  lastReports.set(surface, { key: reportKey, atMs: now });
  log.note('abc_review_entry', { surface, ...state });
}

export function abcReviewTags(): Record<string, string> {
  return Object.fromEntries([...stateWords].map(([surface, word]) => [`abc_review_${surface}`, word]));
}

export function forgetAbcReviewEntry(surface: AbcReviewSurface): void {
  stateWords.delete(surface);
}

export function resetAbcReviewEntries(): void {
  stateWords.clear();
  lastReports.clear();
}
