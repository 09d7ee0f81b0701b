/** Random digits and lower-case letters: tells windows and freezes apart, and protects nothing. */
export const randomBase36 = (): string =>
  Array.from(crypto.getRandomValues(new Uint8Array(8)), (byte) => (byte % 36).toString(36)).join('');
