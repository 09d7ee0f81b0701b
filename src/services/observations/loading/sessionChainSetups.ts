// The steps of a chained task that a session teaches stay the same for the whole session: what was taught when it began is
// remembered, also over a restart. Before that a session shows what is taught now: looking at a coming one decides nothing.
import { isTaChained } from '../../../config/taskAnalysis';
import { registerStoreReset } from '../../../ground/platform/StoreResetRegistry';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';

export interface TaskAnalysisChainSetup {
  /** A chaining code. */
  readonly chaining: number;
  /** Lower-case ids of the steps taught; null when the task isn't chained. */
  readonly taughtIds: readonly string[] | null;
}

type StoredSetup = readonly [key: string, setup: TaskAnalysisChainSetup];

export const SESSION_CHAIN_SETUPS_MAX = 200;
const PREFERENCE = 'taSessionChains';

const setups = new Map<string, TaskAnalysisChainSetup>();

export interface ChainedSession {
  readonly id: string;
  readonly hasStarted: boolean;
}

/** The set-up of the first load since the session began; without one, the given set-up becomes it. */
export function sessionChainSetup(
  session: ChainedSession,
  targetId: string,
  current: { readonly chaining: number; readonly taughtSteps: readonly { readonly id: string }[] },
): TaskAnalysisChainSetup {
  const key = `${session.id}|${targetId}`.toLowerCase();
  const remembered = setups.get(key);
  if (remembered && session.hasStarted) return remembered;
  const stored = readStored();
  const known = stored.find(([storedKey]) => storedKey === key)?.[1];
  if (known && session.hasStarted) {
    setups.set(key, known);
    return known;
  }
  const { chaining, taughtSteps } = current;
  const taughtIds = isTaChained(chaining) ? taughtSteps.map(({ id }) => id.toLowerCase()) : null;
  const setup = { chaining, taughtIds };
  if (session.hasStarted) {
    setups.set(key, setup);
    preferencesStorage.setObject(PREFERENCE, [...stored, [key, setup]].slice(-SESSION_CHAIN_SETUPS_MAX));
  } else if (known) {
    // Of a start that was taken back.
    setups.delete(key);
    preferencesStorage.setObject(
      PREFERENCE,
      stored.filter(([storedKey]) => storedKey !== key),
    );
  }
  return setup;
}

export function resetSessionChainSetups(): void {
  setups.clear();
  preferencesStorage.remove(PREFERENCE);
}

function readStored(): StoredSetup[] {
  const stored = preferencesStorage.getObject(PREFERENCE);
  return Array.isArray(stored) ? stored.filter(isStoredSetup) : [];
}

function isStoredSetup(entry: unknown): entry is StoredSetup {
  if (!Array.isArray(entry) || typeof entry[0] !== 'string') return false;
  const setup = entry[1] as Partial<TaskAnalysisChainSetup> | null;
  return typeof setup?.chaining === 'number' && (setup.taughtIds === null || Array.isArray(setup.taughtIds));
}

registerStoreReset('sessionChainSetups', resetSessionChainSetups);
