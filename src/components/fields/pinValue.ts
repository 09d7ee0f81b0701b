// The digits of a PIN as they are typed. The value only grows or shrinks at its end, wherever the caret stands, so that
// what the four circles show is always what was entered.

export const PIN_LENGTH = 4;
export const PIN_MISMATCH_MESSAGE = 'The two PINs didn’t match. Please choose your PIN again.';

/** The next value, from the current one and the text that the input now holds. */
export function nextPinValue(current: string, text: string): string {
  const digits = text.replace(/[^0-9]/g, '');
  const added = digits.length - current.length;
  if (added <= 0) return added < 0 ? current.slice(0, digits.length) : current;
  const candidates = new Set<string>();
  for (let split = 0; split <= current.length; split += 1) {
    const fits = digits.startsWith(current.slice(0, split)) && digits.endsWith(current.slice(split));
    if (fits) candidates.add((current + digits.slice(split, split + added)).slice(0, PIN_LENGTH));
  }
  const [only] = candidates;
  return candidates.size === 1 && only !== undefined ? only : current;
}
