/*
 * Feeds request breadcrumbs with chosen timestamps in seconds to the deduplication and checks what
 * is kept, dropped and counted. The table and the carried count live in the module, so each test
 * imports a fresh copy.
 */
import { beforeEach, expect, test, vi } from 'vitest';

let dedupe: typeof import('./dedupeBreadcrumb');
beforeEach(async () => {
  vi.resetModules();
  dedupe = await import('./dedupeBreadcrumb');
});

const get = (url: string, timestamp: number) => ({
  category: 'xhr',
  timestamp,
  data: { url, method: 'GET', status_code: 200 },
});
const notesOf = (learner: string) => `https://h.example/api/learners/${learner}/notes/1234?x=${learner}`;
const LEARNER_A = '8c2355d7-8926-ea11-a810-000d3a347947';
const LEARNER_B = '1D64C893-A6B4-EA11-A812-000D3A58BA85';

// Both learner ids, in either letter case, become `:id` and the query is cut, so all 20 share one
// key. Times run from 100 to 101.9: one is kept, 19 dropped, and 112 is past the ten quiet
// seconds.
test('keeps the first of a burst and counts the rest on the next one kept', () => {
  const kept = Array.from({ length: 20 }, (_, i) =>
    dedupe.dedupeBreadcrumb(get(notesOf(i % 2 ? LEARNER_A : LEARNER_B), 100 + i / 10)),
  );
  expect(kept.filter(Boolean)).toHaveLength(1);
  expect(dedupe.dedupeBreadcrumb(get(notesOf(LEARNER_A), 112))?.data).toMatchObject({ suppressed_count: 19 });
});

test('drops reported with an event are not counted again', () => {
  for (let i = 0; i < 5; i++) dedupe.dedupeBreadcrumb(get('/api/x', 100));
  expect(dedupe.takeSuppressedBreadcrumbCount()).toBe(4);
  const next = get('/api/x', 110);
  // Exactly ten seconds later is no longer quiet, and with the count already taken the same object
  // comes back.
  expect(dedupe.dedupeBreadcrumb(next)).toBe(next);
});

test('a full table is emptied and its drops are still reported', () => {
  dedupe.dedupeBreadcrumb(get('/first', 100));
  dedupe.dedupeBreadcrumb(get('/first', 100));
  const name = (i: number) => `/${String.fromCharCode(97 + (i % 26), 97 + Math.floor(i / 26))}`;
  // Names have letters only, since runs of digits would merge into one key. `/first` and 511 names
  // fill the table; the last name empties it.
  for (let i = 0; i < 512; i++) dedupe.dedupeBreadcrumb(get(name(i), 100));
  expect(dedupe.dedupeBreadcrumb(get('/first', 101))).not.toBeNull();
  expect(dedupe.takeSuppressedBreadcrumbCount()).toBe(1);
});

test('leaves other breadcrumbs alone', () => {
  const view = { category: 'navigation', data: { url: '/x' } };
  expect([dedupe.dedupeBreadcrumb(view), dedupe.dedupeBreadcrumb(view)]).toEqual([view, view]);
});
