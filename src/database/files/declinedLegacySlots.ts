// The accounts for which this run declined to bring the pre-multi-account database into use: it no longer counts
// as theirs when somebody asks where their data lives.

const declined = new Set<string>();

export function markLegacyPlainSlotDeclined(accountKey: string): void {
  declined.add(accountKey);
}

export const legacyPlainSlotDeclined = (accountKey: string): boolean => declined.has(accountKey);
