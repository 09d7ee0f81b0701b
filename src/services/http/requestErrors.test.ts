/*
 * Pins how thrown values are judged: whether to try again, whether a status is the server's own
 * word, which record is missing, why a pull was refused, what goes into the reports and what
 * counts as a cancellation. The errors are built by hand in the shapes that axios, the record API
 * and the platform push give them, so no request is sent.
 */
import { AxiosError, type AxiosResponse } from 'axios';
import { describe, expect, it } from 'vitest';
import { BREADCRUMB_ONLY } from '../../ground/logger/logRecord';
import { SyncCancelledError } from '../../shared/calls/SyncCancelledError';
import { SignInNeededError } from '../auth/identity/SignInNeededError';
import { BrevanPushRowError } from './brevanPushErrors';
import {
  authFailureLogTags,
  httpStatusOf,
  isNoResponseError,
  isRetryableRequestError,
  isTransientServerError,
  isTransientSyncError,
  missingRecordOf,
  pullRefusalOf,
  rethrowIfCancelled,
} from './requestErrors';

/**
 * Fills in only the response; code, config and request stay undefined, so the verdicts rest on
 * status and body.
 */
const answered = (status: number, data: unknown = null) =>
  new AxiosError('failed', undefined, undefined, undefined, { status, data } as AxiosResponse);
/**
 * Uses the odata.error key, the second of the two places where odataErrorOf looks.
 */
const faultOf = (type: string, message: string) =>
  answered(500, { 'odata.error': { innererror: { type, message } } });

describe('another try', () => {
  const http = 'System.Net.Http.HttpRequestException';

  // For the HTTP exception the message decides: a BadRequest is final unless a deadlock is named,
  // even after a line break. The disposed object is transient by its type alone, with an empty
  // message.
  it.each([
    [http, 'The connection was closed', true],
    [http, 'Status Code: ServiceUnavailable', true],
    [http, 'Status Code: BadRequest', false],
    [http, 'Status Code: BadRequest 0x80040255 …\n swallowed SQL deadlock', true],
    ['System.ObjectDisposedException', '', true],
    ['System.NullReferenceException', '', false],
  ])('judges a %s saying "%s"', (type, message, isTransient) => {
    expect(isTransientServerError(faultOf(type, message))).toBe(isTransient);
  });

  // The two verdicts differ for a program error: it may be repeated now, but isn't a transient
  // sync failure. Status 400 goes both ways, too: with a page as its body it counts as a
  // gateway's, with an object as a refusal.
  it.each([
    ['an ordinary program error', new TypeError('x'), true, false],
    ['a request without answer', new AxiosError('Network Error'), true, true],
    ['a gateway’s page', answered(400, ' <html>'), true, true],
    ['a refusal', answered(400, {}), false, false],
    ['a missing sign-in', new SignInNeededError(), false, false],
    ['an unanswered pushed row', new BrevanPushRowError(null), true, true],
  ])('tells whether %s may be repeated, now or by a later sync', (_case, error, isRetryable, isTransient) => {
    expect(isRetryableRequestError(error)).toBe(isRetryable);
    expect(isTransientSyncError(error)).toBe(isTransient);
  });
});

it.each([
  [404, '<html>No such page', undefined],
  [403, '<html>Blocked by your school', undefined],
  [404, { code: 'not_found' }, 404],
  // These say nothing of what was asked, whoever answers.
  [413, '<html>Too large', 413],
  [401, '<html>Sign in', 401],
])('takes a %i answered with %j for the server’s word: %s', (status, body, word) => {
  expect(httpStatusOf(answered(status, body))).toBe(word);
  // Both functions must agree: a status that isn't taken for the server's word makes the whole
  // answer count as none.
  expect(isNoResponseError(answered(status, body))).toBe(word === undefined);
});

it('names the record that the server misses, from either server’s answer', () => {
  const id = '8C2355D7-8926-EA11-A810-000D3A347947';
  const details = { code: '0x80040217', message: `Entity 'Msemr_Goal' With Id = ${id} Does Not Exist` };
  // Builds the form that odataDetailsOf takes apart: text, then the word Details and JSON up to
  // the end of the message.
  const message = `Failed. Details ${JSON.stringify({ error: details })}`;
  const expected = { table: 'msemr_goal', id: id.toLowerCase() };
  // Table and id come back in lower case, whatever the case in the message, so that both servers'
  // answers give the same record.
  expect(missingRecordOf(faultOf('', message))).toEqual(expected);
  expect(missingRecordOf({ brevanMissing: { t: 'msemr_goal', id } })).toEqual(expected);
  // Broken JSON gives null and must not throw, since this runs while another failure is being
  // handled.
  expect(missingRecordOf(faultOf('', 'Details {broken'))).toBeNull();
});

// A 403 without a known code is still a refusal, only a less precise one; a 500 says nothing about
// access and gives null.
it('tells why a pull was refused', () => {
  const refused = (fields: object) => pullRefusalOf(Object.assign(new Error(), fields));
  expect(refused({ httpStatus: 403, serverCode: 'vima_access_revoked' })).toBe('accessRevoked');
  expect(refused({ httpStatus: 403 })).toBe('noAccess');
  expect(refused({ httpStatus: 500 })).toBeNull();
});

// A missing sign-in and a 401 get the breadcrumb tag; a 500 gets no tag.
it('keeps expected authentication failures out of the error reports', () => {
  expect(authFailureLogTags(new SignInNeededError())).toEqual([BREADCRUMB_ONLY]);
  expect(authFailureLogTags(answered(401))).toEqual([BREADCRUMB_ONLY]);
  expect(authFailureLogTags(answered(500))).toEqual([]);
});

// Besides a subclass of SyncCancelledError, a bare object with the name CanceledError counts, and
// so does any error once the given signal is aborted. A plain SyncCancelledError without a signal
// returns normally.
it('turns cancellations into the one that callers know', () => {
  class AbandonedBatch extends SyncCancelledError {}
  const batch = new AbandonedBatch();
  expect(() => rethrowIfCancelled(batch)).toThrow(batch);
  expect(() => rethrowIfCancelled({ name: 'CanceledError' })).toThrow(SyncCancelledError);
  expect(() => rethrowIfCancelled(new Error(), AbortSignal.abort())).toThrow(SyncCancelledError);
  expect(() => rethrowIfCancelled(new SyncCancelledError())).not.toThrow();
});
