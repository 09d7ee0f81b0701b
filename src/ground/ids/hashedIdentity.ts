// Accounts and people as this device names them in storage keys and marks: nobody reads from there who was here.
import { sha256Hex } from '../../shared/text/sha256';

const digests = new Map<string, string>();

/** One way: storage keys and marks name accounts and people only in this form. */
export function hashedIdentity(text: string): string {
  let digest = digests.get(text);
  if (digest === undefined) {
    digest = sha256Hex(text.trim().toLowerCase());
    digests.set(text, digest);
  }
  return digest;
}
