import { looksLikeHtml } from '../../shared/calls/gatewayError';

const MAX_SUMMARY_LENGTH = 200;

export interface HttpOkOptions {
  /** Sees the whole body of a failed answer before the error is thrown. */
  onErrorBody?: (body: string) => void | Promise<void>;
  bodySummary?: 'html-strip-truncate' | 'raw';
}

/** Throws "Server returned <status>: <summary>" for every status outside 200 to 299. */
export async function assertHttpOk(
  status: number,
  readBody: () => Promise<string>,
  { onErrorBody, bodySummary }: HttpOkOptions = {},
): Promise<void> {
  if (status >= 200 && status <= 299) return;
  const body = await readBody();
  await onErrorBody?.(body);
  const summary = bodySummary === 'html-strip-truncate' ? shorten(body) : body;
  throw new Error(`Server returned ${status}: ${summary}`);
}

function shorten(body: string): string {
  return looksLikeHtml(body) ? '(HTML error page)' : body.slice(0, MAX_SUMMARY_LENGTH);
}

/** For the log and for error reports: the server's answer may quote the request, and with it the learner. */
export function withoutAnswerText(thrown: unknown): Error {
  const error = thrown instanceof Error ? thrown : new Error(String(thrown));
  const [start] = /^Server returned \d+:/.exec(error.message) ?? [];
  if (!start) return error;
  const redacted = new Error(`${start.slice(0, -1)} (response body redacted)`);
  redacted.name = error.name;
  return redacted;
}
