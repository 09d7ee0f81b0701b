// Who is signed in, for writes that record their author.
import { queryParts } from './queryParts';

/** The practitioner id, or null when nobody is signed in. */
export const signedInUserId = (): string | null => queryParts.signedInUserId()?.trim() || null;

/** The practitioner id of the signed-in user. Ask before the first write, and name what would be written. */
export function requireLoggedInUserId(written = 'goal lifecycle activity'): string {
  const userId = signedInUserId();
  if (!userId) throw new Error(`Cannot write ${written}: no logged-in user`);
  return userId;
}
