// Who proved to be themselves in this window since it was last locked or signed out.
import { normalizeEmail } from './normalizeEmail';

const proven = new Set<string>();

export function markIdentityProven(identity: string | null | undefined): void {
  const email = normalizeEmail(identity);
  if (email) proven.add(email);
}

export function isIdentityProven(identity: string | null | undefined): boolean {
  return proven.has(normalizeEmail(identity));
}

export function clearProvenIdentities(): void {
  proven.clear();
}
