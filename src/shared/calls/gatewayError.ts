// Tells the answer of a gateway in front of a server from an answer of the server itself.

/** Whether the text is a page rather than the JSON or plain text that the servers send. */
export function looksLikeHtml(value: unknown): boolean {
  return typeof value === 'string' && value.trimStart().startsWith('<');
}

export function isGatewayError(status: number | null | undefined, body: unknown): boolean {
  return status === 502 || status === 503 || status === 504 || looksLikeHtml(body);
}
