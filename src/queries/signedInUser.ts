// Who is signed in, for writes that record their author. The authentication store registers its answer as it loads.

let readUserId: () => string | null | undefined = () => null;

export function registerSignedInUser(read: () => string | null | undefined): void {
  readUserId = read;
}

/** The practitioner id of the signed-in user. Ask before the first write. */
export function requireLoggedInUserId(): string {
  const userId = readUserId()?.trim();
  if (!userId) throw new Error('Cannot write goal lifecycle activity: no logged-in user');
  return userId;
}
