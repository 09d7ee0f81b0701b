/** Random digits and lower-case letters: tells windows and freezes apart, and protects nothing. */
export function randomBase36(length = 8): string {
  return Array.from(crypto.getRandomValues(new Uint8Array(length)), (byte) => (byte % 36).toString(36)).join(
    '',
  );
}
