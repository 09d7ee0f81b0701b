/*
 * Checks the pure helpers around failed requests: shortening an address to its route, deciding on
 * another attempt and its delay, reading the wait header, and wording a bad answer. Errors and
 * headers are built by hand, so no request goes out and no time is spent waiting.
 */
import { AxiosError, type AxiosResponse, type InternalAxiosRequestConfig } from 'axios';
import { describe, expect, it } from 'vitest';
import { assertHttpOk } from './assertHttpOk';
import { retryDelayMs } from './requestRetries';
import { getHeaderValue, parseRetryAfterMs } from './retryAfter';
import { routeTag } from './routeTag';

const GUID = '8c2355d7-8926-ea11-a810-000d3a347947';

// The last address has 2 + 25 × 9 = 227 characters. The cut at 180 falls inside the twentieth
// segment, so the tag goes back to the slash at 173 and keeps nineteen.
it.each([
  [`/tables/msemr_goal/${GUID}`, '/tables/msemr_goal/:id'],
  ['https://api.example/api/v1/pull/patients/123/notes?who=a@b.example', '/api/v1/pull/patients/:id/notes'],
  ['/people/jane@practice.example/%20x', '/people/:id/:id'],
  ['https://api.example', '/'],
  ['', '(unknown)'],
  [`/a${'/bcdefghi'.repeat(25)}`, `/a${'/bcdefghi'.repeat(19)}/...`],
])('names the route of %s without saying whom it was about', (address, tag) => {
  expect(routeTag(address)).toBe(tag);
});

describe('waiting before the next attempt', () => {
  const delayOf = (method: string, status?: number, more: { header?: string; made?: number } = {}) => {
    // Without a status there is no response at all, which stands for a request that got no answer.
    const response = status && { status, headers: { 'retry-after': more.header } };
    const error = new AxiosError('', undefined, undefined, undefined, response as AxiosResponse | undefined);
    return retryDelayMs(error, { method } as InternalAxiosRequestConfig, more.made ?? 0);
  };

  // A POST may have taken effect before a 503, so it isn't repeated; a 429 is repeated whatever
  // the method.
  it.each([
    ['get', 503, true],
    ['post', 503, false],
    ['post', 429, true],
    ['post', undefined, true],
    ['get', 403, false],
    ['get', 404, false],
  ])('%s answered %s', (method, status, isRepeated) => {
    expect(delayOf(method, status) !== null).toBe(isRepeated);
  });

  it('takes as long as the server asks, else longer each time, and ends after three', () => {
    expect(delayOf('get', 503, { header: '7' })).toBe(7_000);
    // Neither text is a number above zero, so the back-off counts: 1000 × 2² = 4000 ms, times a
    // jitter from 0.75 to 1.25.
    for (const header of ['0', 'Wed, 21 Oct 2026 07:28:00 GMT']) {
      expect(delayOf('get', 503, { header, made: 2 })).toBeGreaterThanOrEqual(3_000);
      expect(delayOf('get', 503, { header, made: 2 })).toBeLessThanOrEqual(5_000);
    }
    expect(delayOf('get', 503, { made: 3 })).toBeNull();
  });
});

it('reads what a server asks to wait', () => {
  expect(getHeaderValue({ 'retry-AFTER': '5' }, 'Retry-After')).toBe('5');
  expect(getHeaderValue(new Headers({ 'Retry-After': '5' }), 'retry-after')).toBe('5');
  expect(parseRetryAfterMs('1.5', { parser: 'number' })).toBe(1_500);
  // The whole-number parser stops at the point: "1.5" is read as 1 second.
  expect(parseRetryAfterMs('1.5', { parser: 'int-positive' })).toBe(1_000);
  expect(parseRetryAfterMs('soon', { parser: 'int-positive', fallbackMs: 10_000 })).toBe(10_000);
});

it('says in short what a server answered instead of a document', async () => {
  const bodySummary = 'html-strip-truncate';
  const answer = (body: string) => async () => body;
  // The body reader rejects when called, so a good status has to pass without it.
  await assertHttpOk(204, () => Promise.reject(new Error('not to be read')));
  await expect(assertHttpOk(502, answer('\n<html>'), { bodySummary })).rejects.toThrow(
    /^Server returned 502: \(HTML error page\)$/,
  );
  await expect(assertHttpOk(400, answer('x'.repeat(500)), { bodySummary })).rejects.toThrow(
    `Server returned 400: ${'x'.repeat(200)}`,
  );
});
