// Takes apart what the record API answers to a request that failed.

type Fields = Record<string, unknown>;

/** `error` of the answer, in either of its places. */
export function odataErrorOf(error: unknown): Fields | undefined {
  const data = recordOf(recordOf(recordOf(error)?.response)?.data);
  return recordOf(data?.error) ?? recordOf(data?.['odata.error']);
}

export function odataInnerErrorOf(error: unknown): { type: unknown; message: string } {
  const inner = recordOf(odataErrorOf(error)?.innererror);
  return { type: inner?.type, message: typeof inner?.message === 'string' ? inner.message : '' };
}

/** The JSON that a server message appends to its text. */
export function odataDetailsOf(
  message: string | null | undefined,
): { code?: unknown; message?: unknown } | undefined {
  const start = message?.indexOf('Details {') ?? -1;
  if (!message || start < 0) return undefined;
  try {
    return recordOf(recordOf(JSON.parse(message.slice(message.indexOf('{', start))))?.error);
  } catch {
    return undefined;
  }
}

function recordOf(value: unknown): Fields | undefined {
  return typeof value === 'object' && value !== null ? (value as Fields) : undefined;
}
