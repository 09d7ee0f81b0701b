// Tells the answer of a gateway in front of a server from an answer of the server itself.

/** Whether the text is a page rather than the JSON or plain text that the servers send. */
export function looksLikeHtml(value: unknown): boolean {
  return typeof value === 'string' && value.trimStart().startsWith('<');
}

export function isGatewayError(status: number | null | undefined, body: unknown): boolean {
  return status === 502 || status === 503 || status === 504 || looksLikeHtml(body);
}

/** With these a server judges what was asked. */
const VERDICTS: readonly number[] = [400, 403, 404, 409, 412];

/** Whether a filter on the way refused the request with its page: no server has seen it. */
export function isFilterPage(status: number, body: unknown): boolean {
  return VERDICTS.includes(status) && looksLikeHtml(body);
}
