/*
 * Builds an account's display name, environment first and login in brackets, with both passed
 * through maskAuthWords.
 */
import type { DiscoveredAccount } from '../records/accountLists';
import { maskAuthWords } from './signInFailures';

/** What messages call an account. */
export function accountLabel({ env, authEmail }: DiscoveredAccount): string {
  const name = maskAuthWords(env.name);
  return authEmail ? `${name} (${maskAuthWords(authEmail)})` : name;
}
