/*
 * Sends bodies with status 200 through an axios client that has the interceptor installed, and
 * checks which count as no answer and which reach the caller.
 */
import axios, { type AxiosResponse } from 'axios';
import { expect, it } from 'vitest';
import { refuseForeignAnswers } from './refuseForeignAnswers';
import { isNoResponseError } from './requestErrors';

/**
 * Only the adapter is replaced, so axios still parses the body before the interceptor sees it.
 */
function get(data: string, responseType?: 'text'): Promise<AxiosResponse<unknown>> {
  const client = axios.create({
    adapter: async (config) => ({ data, status: 200, statusText: '', headers: {}, config }),
  });
  refuseForeignAnswers(client);
  return client.get('https://api.example', { responseType });
}

// Cut JSON fails to parse and stays a string that begins with a brace, bracket or quote, which
// gives it away. The filter's words parse well and are refused for their error field.
it.each([
  ['a page', '\n<!DOCTYPE html><title>Guest network</title>'],
  ['half an object', '{"databaseKey":"g6h-'],
  ['half a list', '[{"id":1},'],
  ['half a text', '"g6h-ebqq'],
  ["a filter's word", '{"error":"blocked"}'],
  ["a filter's word about a row", '{"id":"5d0e","error":{"code":403}}'],
])('counts %s with a status of success as no answer', async (_case, body) => {
  const failure = await get(body).catch((error: unknown) => error);
  expect(isNoResponseError(failure)).toBe(true);
});

// Only a truthy error at the top level counts; empty, null, false or nested ones pass.
it.each([
  ['"a key"', 'a key'],
  ['{"html":"<p>"}', { html: '<p>' }],
  ['https://store.example/?sig=1', 'https://store.example/?sig=1'],
  ['', ''],
  ['null', null],
  ['{}', {}],
  ['[]', []],
  ['{"id":"5d0e","error":null}', { id: '5d0e', error: null }],
  ['{"error":"","value":[]}', { error: '', value: [] }],
  ['{"error":false}', { error: false }],
  ['{"results":[{"id":"5d0e","error":"late"}]}', { results: [{ id: '5d0e', error: 'late' }] }],
])('leaves %s as it is', async (body, data) => {
  expect((await get(body)).data).toEqual(data);
});

// Without the text type, these lines would fail to parse as one JSON value and be refused for
// their opening brace.
it('leaves lines of JSON alone that were asked for as a text', async () => {
  const lines = '{"t":"contact"}\n{"t":"account"}';
  expect((await get(lines, 'text')).data).toBe(lines);
});
