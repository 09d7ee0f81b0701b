// Which of a client's caregivers signs. A pick holds only while the person is still one of them, and goes with the drawing for
// which it was made: somebody else may sign the next one.
import { useCallback, useEffect, useState } from 'react';
import { create } from 'zustand';
import { logger } from '../../../ground/logger/logger';
import { registerStoreReset } from '../../../ground/platform/StoreResetRegistry';
import { listPeoplePresentOptions, type PersonPresentOption } from '../../../queries/learners/relatedPersons';

export interface CaregiverSigners {
  readonly caregivers: readonly PersonPresentOption[];
  readonly read: 'pending' | 'loaded' | 'failed';
  readonly retry: () => void;
  readonly selectedId: string | null;
  readonly selected: PersonPresentOption | null;
  readonly select: (id: string) => void;
  /** Reads the caregivers again. False when somebody else has to be picked; the pick is cleared then. */
  readonly confirmPick: () => Promise<boolean>;
  /** A client's only caregiver stays picked. */
  readonly releasePick: () => void;
}

interface SignerList extends Pick<CaregiverSigners, 'caregivers' | 'read'> {
  readonly sessionId: string;
}

/** By signature. Nobody picked is null: an only caregiver counts as picked while there is no entry. */
const usePicks = create<Readonly<Record<string, string | null>>>(() => ({}));

const log = logger.child('CaregiverSignerPicker');

const pendingList = (sessionId: string): SignerList => ({
  sessionId,
  caregivers: [],
  read: 'pending',
});

/** The key is that of the drawing. */
export function useCaregiverSigners(
  sessionId: string,
  signatureKey: string,
  isEnabled: boolean,
): CaregiverSigners {
  const [retries, setRetries] = useState(0);
  const [stored, setStored] = useState(() => pendingList(sessionId));
  const { caregivers, read } = stored.sessionId === sessionId ? stored : pendingList(sessionId);
  const only = caregivers.length === 1 ? caregivers[0] : undefined;
  const picked = usePicks((picks) => picks[signatureKey]);
  const selected = (picked === undefined ? only : caregivers.find(({ id }) => id === picked)) ?? null;
  const pick = (id: string | null) => usePicks.setState({ [signatureKey]: id });

  const change = useCallback(
    (patch: Partial<SignerList>) =>
      setStored((latest) => ({
        ...(latest.sessionId === sessionId ? latest : pendingList(sessionId)),
        ...patch,
      })),
    [sessionId],
  );

  // biome-ignore lint/correctness/useExhaustiveDependencies: a retry reads again
  useEffect(() => {
    if (!isEnabled) return undefined;
    let isCurrent = true;
    const update = (patch: Partial<SignerList>) => {
      if (isCurrent) change(patch);
    };
    change({ read: 'pending' });
    listPeoplePresentOptions(sessionId).then(
      (people) => update({ caregivers: people, read: 'loaded' }),
      (error) => {
        log.debug('setCaregivers', error);
        update({ read: 'failed' });
      },
    );
    return () => {
      isCurrent = false;
    };
  }, [sessionId, isEnabled, retries, change]);

  return {
    caregivers,
    read,
    retry: () => setRetries((count) => count + 1),
    selectedId: selected?.id ?? null,
    selected,
    select: pick,
    async confirmPick() {
      const people = await listPeoplePresentOptions(sessionId).catch(() => null);
      if (!people) return true;
      const isStill = selected ? people.some(({ id }) => id === selected.id) : people.length === 0;
      if (!isStill) {
        change({ caregivers: people, read: 'loaded' });
        pick(null);
      }
      return isStill;
    },
    releasePick: () => usePicks.setState(({ [signatureKey]: _released, ...others }) => others, true),
  };
}

/** Why a drawn signature can't be saved yet; null when it can, or while nothing is drawn. */
export function caregiverSignerState(
  { caregivers, read, selected }: Pick<CaregiverSigners, 'caregivers' | 'read' | 'selected'>,
  isSigned: boolean,
  isRequired: boolean,
): 'failed' | 'loading' | 'unnamed' | null {
  if (!isSigned) return null;
  if (isRequired && read !== 'loaded') return read === 'failed' ? 'failed' : 'loading';
  return caregivers.length > 0 && !selected ? 'unnamed' : null;
}

registerStoreReset('caregiverPicks', () => usePicks.setState({}, true));
