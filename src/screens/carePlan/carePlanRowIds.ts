// The rows of a care plan list carry ids that say what they are; here is what they name.

const TARGET_PREFIX = 'target-';
const BEHAVIOR_PREFIX = 'behavior-';
const DOMAIN_PREFIX = 'domain-';

/** The target or objective of a row. */
export const targetIdOf = (row: { readonly id: string }): string => row.id.slice(TARGET_PREFIX.length);

export const isBehaviorRow = (row: { readonly id: string }): boolean => row.id.startsWith(BEHAVIOR_PREFIX);

/** Undefined for a group that isn't a domain. */
export const domainNameOf = (groupId: string): string | undefined =>
  groupId.startsWith(DOMAIN_PREFIX) ? groupId.slice(DOMAIN_PREFIX.length) : undefined;
