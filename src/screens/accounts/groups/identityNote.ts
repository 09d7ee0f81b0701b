// What the manager says under a person's accounts about deleting the sign-in, and whether it offers to make that person the
// device's sign-in again.
import { type AccountKey, accountKeyFor } from '../../../config/environmentKeys';
import { normalizeEmail } from '../../../services/auth/identity/normalizeEmail';
import type { AccountGroup } from '../accountRows';
import type { SlotHolder } from '../useSlotHolder';

export interface IdentityFacts {
  readonly group: AccountGroup;
  readonly slot: SlotHolder & { readonly identity: string };
  /** E-mail of the person signed in last; may be empty. */
  readonly storedEmail: string;
  readonly activeKey: AccountKey;
  readonly isSupportSession: boolean;
}

export type IdentityFooter =
  | { readonly kind: 'deletable'; readonly identity: string }
  | {
      readonly kind: 'note';
      readonly identity: string;
      readonly text: string;
      /** Whom the device can be switched back to; null when that isn't offered. */
      readonly switchBackTo: string | null;
    };

export function identityFooter(facts: IdentityFacts): IdentityFooter {
  const { group, slot, storedEmail, activeKey, isSupportSession } = facts;
  const { identity: live } = slot;
  const owner = normalizeEmail(group.rows.find(({ authEmail }) => authEmail)?.authEmail);
  const identity = owner || live;
  const holdsOpenAccount = (ownerWithoutAddress: string) =>
    group.rows.some(
      ({ env, authEmail }) => accountKeyFor(env, authEmail || ownerWithoutAddress) === activeKey,
    );
  if (identity === live && holdsOpenAccount(live)) return { kind: 'deletable', identity };

  const switchBackTo = owner || normalizeEmail(storedEmail) || group.email;
  const signedInAs = `This device is signed in as ${live}`;
  const note = (text: string, offersSwitch = false): IdentityFooter => ({
    kind: 'note',
    identity,
    text,
    switchBackTo: offersSwitch ? switchBackTo : null,
  });
  if (!holdsOpenAccount(storedEmail || live)) {
    return note('To delete this account, open one of its environments first.');
  }
  if (isSupportSession) return note(`${signedInAs} for a support session.`);
  if (slot.isOpenAccounts) {
    return note(
      `${signedInAs}, whose address differs from the one on file for this account. Contact Brevan support to delete it.`,
    );
  }
  return note(`${signedInAs}. Switch back to ${switchBackTo} to sync or delete this account.`, true);
}
