/** Null also for an empty text and for one that is no JSON. */
export function parseJson(text: string | null | undefined): unknown {
  if (!text) return null;
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}

/** Has named fields: a list has none. */
export const isFields = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

export function parseJsonFields(text: string | null | undefined): Record<string, unknown> | null {
  const value = parseJson(text);
  return isFields(value) ? value : null;
}
