/** For answers in JSON: answer and body have to arrive within the time. Rejects when a page of the network came instead. */
export async function fetchWithTimeout(url: string, init: RequestInit, timeoutMs: number): Promise<Response> {
  const response = await fetch(url, { ...init, signal: AbortSignal.timeout(timeoutMs) });
  if (response.headers.get('Content-Type')?.includes('html')) {
    throw new TypeError(`HTTP ${response.status} with a page`);
  }
  return response;
}
