// Guards the values of tags: what doesn't look like an identifier or a screen name is never sent raw.

export const ID_TAG_PATTERN = /^[A-Za-z0-9_.-]+$/;
export const SCREEN_TAG_PATTERN = /^[A-Za-z0-9/_-]+$/;
const MAX_TAG_LENGTH = 64;

/** The value when it matches and is short enough; a longer one is refused, or cut with `truncate`. */
export function guardTagValue(
  value: unknown,
  pattern: RegExp,
  options: { truncate?: boolean } = {},
): string | undefined {
  if (typeof value !== 'string' || !pattern.test(value)) return undefined;
  if (value.length <= MAX_TAG_LENGTH) return value;
  return options.truncate ? value.slice(0, MAX_TAG_LENGTH) : undefined;
}

/** The tag "error_type", when the value is fit for one. */
export function errorTypeTag(value: unknown): { error_type?: string } {
  const type = guardTagValue(value, ID_TAG_PATTERN);
  return type === undefined ? {} : { error_type: type };
}
