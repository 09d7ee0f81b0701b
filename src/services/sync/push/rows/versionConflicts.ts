// Builds the version conflict that either push path can answer a change with, and tells a conflict of versions from the
// refusal that comes in the same form because the session is submitted already.

import { normalizeEtag } from '../../../../shared/ids/entityTags';
import { parseJson } from '../../../../shared/text/parseJson';
import { VersionConflictError } from '../../status/VersionConflictError';

type Fields = Record<string, unknown>;

/** The server's inner message for a change of a submitted session. */
export const SUBMITTED_SESSION_MESSAGE = 'Submitted Session';

export function versionConflictFromBody(body: unknown): VersionConflictError {
  return new VersionConflictError({
    serverItem: serverItemOf(body),
    rawResult: typeof body === 'string' ? body : body === undefined ? null : JSON.stringify(body),
    responseBody: body,
  });
}

export const submittedSessionConflict = (): VersionConflictError =>
  versionConflictFromBody({ error: { innererror: { message: SUBMITTED_SESSION_MESSAGE } } });

export function isSubmittedSessionRefusal({
  serverItem,
  responseBody,
  rawResult,
}: VersionConflictError): boolean {
  const answer = responseBody ?? rawResult;
  const body = (typeof answer === 'string' ? parseJson(answer) : answer) as {
    error?: { innererror?: { message?: unknown } };
  } | null;
  const message = body?.error?.innererror?.message;
  if (typeof message === 'string') return message === SUBMITTED_SESSION_MESSAGE;
  // The words may stand in a comment of the row that came with a conflict.
  return serverItem === null && (rawResult?.includes(SUBMITTED_SESSION_MESSAGE) ?? false);
}

/** The row that the answer holds, with its version in the form in which versions are sent. */
function serverItemOf(body: unknown): Fields | null {
  if (typeof body !== 'object' || body === null || Array.isArray(body) || !('id' in body)) return null;
  const item = body as Fields;
  const etag = item['@odata.etag'];
  const stored = item.version;
  const version =
    typeof etag === 'string' ? etag : typeof stored === 'string' ? normalizeEtag(stored) : undefined;
  return version === undefined || version === stored ? item : { ...item, version };
}
