// One record with a token, an e-mail address and a patient's name goes through every sink; none of them may come out.
import { inspect } from 'node:util';
import * as Sentry from '@sentry/browser';
import { AxiosError, AxiosHeaders } from 'axios';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { addLogSink, logger } from '../logger/logger';
import { errorReportingSink } from './errorReportingSink';

/**
 * Each of these is planted somewhere in the failed request or in the facts logged beside it: the
 * token in a header, the note in the request and response bodies, the last one in the query of the
 * address. A new entry must be planted too, or its check passes without testing anything.
 */
const SECRETS = ['eyJ0b2tlbg', 'jane.doe@example.org', 'Timmy Turner', 'secret note', 'orgId=7'];
const sent: string[] = [];

function failedRequest(): AxiosError {
  const config = {
    url: 'https://api.example/api/notes?orgId=7',
    method: 'post',
    headers: new AxiosHeaders({ Authorization: 'Bearer eyJ0b2tlbg' }),
    data: '{"text":"secret note"}',
  };
  return new AxiosError(
    'Request for jane.doe@example.org failed',
    'ERR_BAD_RESPONSE',
    config,
    {
      responseText: 'secret note',
      responseURL: config.url,
    },
    {
      status: 500,
      statusText: 'Server Error',
      headers: {},
      config,
      data: 'secret note',
      request: { responseText: 'secret note' },
    },
  );
}

beforeAll(() => {
  for (const channel of ['log', 'warn', 'error'] as const) {
    // With `showHidden` the output includes non-enumerable properties, such as an error's message
    // and cause, and the depth of 12 keeps nested request data from being shortened to "[Object]",
    // where a leak would go unnoticed.
    vi.spyOn(console, channel).mockImplementation((...parts) => {
      sent.push(inspect(parts, { depth: 12, showHidden: true }));
    });
  }
  Sentry.init({
    dsn: 'https://key@errors.example/1',
    defaultIntegrations: false,
    // Stands in for the network: what arrives here is the serialised envelope, as text or as
    // bytes, so bytes are decoded before they can be searched.
    transport: (options) =>
      Sentry.createTransport(options, async ({ body }) => {
        sent.push(typeof body === 'string' ? body : new TextDecoder().decode(body));
        return { statusCode: 200 };
      }),
  });
  addLogSink(errorReportingSink);
});

afterAll(() => vi.restoreAllMocks());

test.each(['warn', 'error'] as const)('a record at %s leaves without anything private', async (level) => {
  // Both levels share this array, and the console and transport mocks hold on to it, so it is
  // emptied in place.
  sent.length = 0;
  const facts = { patientName: 'Timmy Turner', userText: 'for jane.doe@example.org', attempt: 3 };
  // The error travels by each route the logger has to handle: as an argument, as a second argument
  // after the facts, as a field, and as the cause of another error.
  logger[level]('Saving for jane.doe@example.org failed', failedRequest(), facts, failedRequest(), {
    inner: failedRequest(),
    wrapped: new Error('save failed', { cause: failedRequest() }),
  });
  await Sentry.flush();

  const everything = sent.join('\n');
  for (const secret of SECRETS) expect(everything).not.toContain(secret);
  expect(sent.length).toBeGreaterThanOrEqual(3); // console, event, log line
  expect(everything).toContain('Saving for <email> failed');
  expect(everything).toContain('attempt: 3');
});
