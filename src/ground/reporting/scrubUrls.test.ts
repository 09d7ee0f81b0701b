/*
 * Pins how addresses are filtered, from a single URL or query string up to the fields of
 * breadcrumbs, spans and the trace. The tables pair an input with its exact result, and the last
 * test runs the same rules through whole objects.
 */
import { expect, test } from 'vitest';
import { scrubBreadcrumbUrls, scrubEventUrls, scrubQueryString, scrubUrl } from './scrubUrls';

test.each([
  [
    'https://h.example/p?$select=a,b&orgId=7#top',
    'https://h.example/p?$select=a,b&orgId=[Filtered]#[Filtered]',
  ],
  ['https://h.example/p#', 'https://h.example/p#[Filtered]'],
  ['https://h.example/p', 'https://h.example/p'],
])('%s → %s', (url, scrubbed) => {
  expect(scrubUrl(url)).toBe(scrubbed);
});

// An empty pair and a pair without a key are filtered whole, and so is a key of 33 characters, one
// over the limit. "App-Version" passes because keys are normalized before the lookup.
test.each([
  ['bundleId=x&token=y&&=z', 'bundleId=x&token=[Filtered]&[Filtered]&[Filtered]'],
  [`?${'k'.repeat(33)}=1&App-Version=2`, '[Filtered]&App-Version=2'],
  ['', ''],
])('query %s → %s', (query, scrubbed) => {
  expect(scrubQueryString(query)).toBe(scrubbed);
});

test('filters the addresses of breadcrumbs, spans and the trace', () => {
  const clean = { category: 'xhr', data: { url: '/api/x', status_code: 200 } };
  // Compares identity, not content: a breadcrumb with nothing to filter must not be copied.
  expect(scrubBreadcrumbUrls(clean)).toBe(clean);
  const data = { url: '/x?id=1', 'http.query': 'id=1', 'http.fragment': 'f', 'url.full': 'https://h/x?id=1' };
  const event = scrubEventUrls({
    breadcrumbs: [{ data }],
    contexts: { trace: { trace_id: 't', span_id: 's', data } },
  });
  const filtered = {
    url: '/x?id=[Filtered]',
    'http.query': 'id=[Filtered]',
    'http.fragment': '[Filtered]',
    'url.full': 'https://h/x?id=[Filtered]',
  };
  expect(event.breadcrumbs?.[0]?.data).toEqual(filtered);
  expect(event.contexts?.trace?.data).toEqual(filtered);
});
