// The steps of a chained task that a session teaches stay the same for the whole session: what was taught when the
// session first loaded the target is remembered, also over a restart.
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

/** The set-up of the session's first load; without one, the given set-up becomes it. */
export function sessionChainSetup(
  sessionId: string,
  targetId: string,
  current: { readonly chaining: number; readonly taughtSteps: readonly { readonly id: string }[] },
): TaskAnalysisChainSetup {
  const key = `${sessionId}|${targetId}`.toLowerCase();
  let setup = setups.get(key);
  if (!setup) {
    const stored = readStored();
    setup = stored.find(([storedKey]) => storedKey === key)?.[1];
    if (!setup) {
      const { chaining, taughtSteps } = current;
      const taughtIds = isTaChained(chaining) ? taughtSteps.map(({ id }) => id.toLowerCase()) : null;
      setup = { chaining, taughtIds };
      preferencesStorage.setObject(PREFERENCE, [...stored, [key, setup]].slice(-SESSION_CHAIN_SETUPS_MAX));
    }
    setups.set(key, setup);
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
