// Whose sign-in the device holds while accounts are managed, and whether it is the open account's.
import { useEffect, useState } from 'react';
import { readSlotIdentity } from '../../services/auth/identity/slotIdentity';
import { readDeleteAuthorization } from '../settings/accountDeletion/readDeleteAuthorization';

export interface SlotHolder {
  /** Normalised e-mail; null while unknown. */
  readonly identity: string | null;
  /** The sign-in is proven to be the open account's. */
  readonly isOpenAccounts: boolean;
}

const NOBODY: SlotHolder = { identity: null, isOpenAccounts: false };

/** Asks again whenever `occasion` changes. */
export function useSlotHolder(isManaging: boolean, occasion: string): SlotHolder {
  const [holder, setHolder] = useState(NOBODY);
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  useEffect(() => {
    if (!isManaging) {
      setHolder(NOBODY);
      return undefined;
    }
    let isCurrent = true;
    const ask = async () => {
      const [session, slot] = await Promise.allSettled([readDeleteAuthorization(), readSlotIdentity()]);
      if (!isCurrent) return;
      const isOpenAccounts = slot.status === 'fulfilled' && slot.value.kind === 'match';
      setHolder((previous) => ({
        identity: session.status === 'fulfilled' ? (session.value?.identity ?? null) : previous.identity,
        isOpenAccounts,
      }));
    };
    void ask();
    return () => {
      isCurrent = false;
    };
  }, [isManaging, occasion]);
  return holder;
}
