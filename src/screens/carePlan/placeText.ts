/** Where in the library something stands: the parts that are known, from the widest to the narrowest. */
export const placeText = (...parts: readonly (string | null | undefined)[]): string =>
  parts.filter(Boolean).join(' / ');
