/*
 * Pins how thrown values of any shape become text, and how failures are then recognised from that
 * text and a few fields. Most checks are tables, with one row per input and its expected result.
 * The wording helpers are covered first, then the sentences for failed requests, then the tests
 * for storage, network, database and report server failures. Near misses stand beside the hits, so
 * that a pattern made looser fails here too.
 */
import { AxiosError, CanceledError } from 'axios';
import { describe, expect, test } from 'vitest';
import {
  gatewayStatusOf,
  isNoReportDataError,
  NO_REPORT_DATA_MESSAGE,
  parseReportTemplateError,
} from '../reporting/reportAnswers';
import { errorMessage, errorText, toError, toLoggableError } from './errorMessage';
import {
  DB_CLOSED_PATTERN,
  isDiskFullError,
  isNetworkRequestFailed,
  isOutOfSpace,
  isSqlTimeout,
  isStorageFull,
} from './failureShapes';
import { requestErrorMessage } from './requestErrorMessage';

test('every thrown value has a text', () => {
  expect(errorMessage(null)).toBe('Unknown error');
  // An empty `message` field counts as missing and yields the fallback, while an empty string that
  // was itself thrown, as in the next check, is kept as it is.
  expect(errorMessage({ message: '' }, 'fallback')).toBe('fallback');
  expect(errorMessage('', 'fallback')).toBe('');
  // String() throws on an object without a prototype, so the text has to come by another way.
  expect(errorText(Object.create(null))).toBe('[object Object]');
  expect(toError(404).message).toBe('404');

  // JSON cannot hold a cycle, so the text falls back to the plain object form.
  const cycle: Record<string, unknown> = {};
  cycle.self = cycle;
  expect(toLoggableError(cycle).message).toBe('[object Object]');
  expect(toLoggableError(undefined).message).toBe('undefined');
  // The address is dropped from `config`, but harmless fields such as `timeout` stay readable.
  expect(toLoggableError({ status: 500, config: { url: '/x', timeout: 1 } }).message).toBe(
    '{"status":500,"config":{"timeout":1}}',
  );
});

describe('requestErrorMessage', () => {
  // The message is only "x", so a status can be found in `response` alone.
  const answered = (status: number) => Object.assign(new AxiosError('x'), { response: { status } });
  // The cancelled row carries status 500 on purpose: cancellation has to be decided before any
  // status is looked at.
  test.each<[string, unknown, string]>([
    ['401', answered(401), 'Your sign-in has expired. Sign in again, then try again.'],
    [
      '401 in the message',
      new Error('Request failed with status code 401'),
      'Your sign-in has expired. Sign in again, then try again.',
    ],
    [
      '404',
      answered(404),
      "Not saved. The server didn't accept the request. If this keeps happening, contact support.",
    ],
    ['429', answered(429), 'Not saved. The server is busy. Try again in a moment.'],
    [
      '503',
      answered(503),
      'The Brevan server had a problem. Try again in a few minutes; if it keeps happening, contact support.',
    ],
    [
      'no answer',
      new AxiosError('x', 'ERR_NETWORK'),
      "Couldn't reach the Brevan server. Check your connection and try again.",
    ],
    ['cancelled', Object.assign(new CanceledError('x'), { response: { status: 500 } }), 'Not saved.'],
    ['own message', new Error('No learner chosen'), 'No learner chosen'],
    ['no message', new Error(''), 'Not saved.'],
  ])('%s', (_name, error, text) => {
    expect(requestErrorMessage(error, 'Not saved.')).toBe(text);
  });
});

// Code 22 alone means full storage but not lack of space, because other errors use that number
// too. "Code=6401" must not pass for 640, and a full stop between "volume" and "is out of space"
// breaks the match.
test.each<[unknown, boolean, boolean]>([
  [{ code: 22 }, true, false],
  [{ name: 'QuotaExceededError' }, true, true],
  [new Error('ENOSPC: write'), true, true],
  [new Error('The volume "Data" is out of space'), true, true],
  [new Error('The volume is gone. Nothing is out of space'), false, false],
  [new Error('NSCocoaErrorDomain Code=6401'), false, false],
  [null, false, false],
])('%o: storage full %s, out of space %s', (error, full, outOfSpace) => {
  expect([isStorageFull(error), isOutOfSpace(error)]).toEqual([full, outOfSpace]);
});

// Both the TypeError name and the wording are needed: the third row has only the name, the fourth
// only the wording.
test.each<[unknown, boolean]>([
  [new TypeError('Network request failed'), true],
  [new TypeError('Failed to fetch'), true],
  [new TypeError("Cannot read properties of null (reading 'id')"), false],
  [new Error('Failed to fetch the template'), false],
])('%o: request without an answer %s', (error, isUnanswered) => {
  expect(isNetworkRequestFailed(error)).toBe(isUnanswered);
});

test('recognises failures of the database', () => {
  expect(isSqlTimeout('SQL query timed out after 30 s')).toBe(true);
  expect(isDiskFullError(new Error('database or DISK IS FULL'))).toBe(true);
  for (const text of ['Database has been closed', 'the database is closed', 'DB_WORKER_NO_HANDLE: 3']) {
    expect(text).toMatch(DB_CLOSED_PATTERN);
  }
  // Only "is", "has been" or nothing may stand between "database" and "closed".
  expect('database was closed').not.toMatch(DB_CLOSED_PATTERN);
});

test('recognises answers of the report server', () => {
  const answer = (text: string) => new Error(`Server returned ${text}`);
  expect(isNoReportDataError(answer(`404: ${NO_REPORT_DATA_MESSAGE} `))).toBe(true);
  // The line break inside the message survives, while the space at its end is trimmed.
  expect(
    parseReportTemplateError(answer('400: ReportTemplateMissing: No template\nfor this payer ')),
  ).toEqual({
    code: 'ReportTemplateMissing',
    message: 'No template\nfor this payer',
  });
  // A code with no message after it is not taken for a template error.
  expect(parseReportTemplateError(answer('400: ReportTemplateMissing: '))).toBeUndefined();
  // A 502 counts whatever its body is. A 400 counts with an HTML page as its body, but not with
  // JSON.
  expect(gatewayStatusOf(answer('502: {}'))).toBe(502);
  expect(gatewayStatusOf(answer('400: \n<html>'))).toBe(400);
  expect(gatewayStatusOf(answer('400: {"a":1}'))).toBeUndefined();
});
