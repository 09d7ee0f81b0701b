// Reads the columns that hold true or false as booleans, as numbers or as texts of either.

/** Null when the value means neither true nor false. */
export function parseLenientBoolean(value: unknown): boolean | null {
  if (value === true || value === 1) return true;
  if (value === false || value === 0) return false;
  if (typeof value !== 'string') return null;
  const text = value.trim().toLowerCase();
  if (text === 'true' || /^\+?0*1(\.0+)?$/.test(text)) return true;
  if (text === 'false' || /^[+-]?0+(\.0+)?$/.test(text)) return false;
  return null;
}

export const isTrueLike = (value: unknown): boolean => parseLenientBoolean(value) === true;

/** For callers outside this program. */
export const isFalseLike = (value: unknown): boolean => parseLenientBoolean(value) === false;
