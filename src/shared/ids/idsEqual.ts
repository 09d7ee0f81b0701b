/** Ids are compared without regard to letter case: servers and devices write them differently. A missing one equals none. */
export function idsEqual(first: string | null | undefined, second: string | null | undefined): boolean {
  return Boolean(first && second) && first?.toLowerCase() === second?.toLowerCase();
}
