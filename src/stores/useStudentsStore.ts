// The practitioner's learners as the Learners tab and the learner pane show them: the whole caseload or what a search found.
// Only the newest load may change what is shown.
import { create } from 'zustand';
import { getWriteCount } from '../database/base/appDataWriteEpoch';
import { databaseService } from '../database/databaseService';
import { isSqlTimeout } from '../ground/logger/failureShapes';
import { logger } from '../ground/logger/logger';
import { registerStoreReset } from '../ground/platform/StoreResetRegistry';
import {
  findStudentsByName,
  getStudentById,
  getStudentsForList,
  type StudentListItem,
  type StudentRecord,
} from '../queries/learners/learners';
import { registerFollowingStore } from '../services/accounts/signIn/followingStores';
import { onSyncLanded } from '../services/sync/onSyncLanded';
import { useAuthStore } from './auth/useAuthStore';

export type { StudentListItem, StudentRecord } from '../queries/learners/learners';

interface StudentsFields {
  readonly students: readonly StudentListItem[];
  readonly isLoading: boolean;
  /** For the user. */
  readonly error: string | null;
  /** Whether the caseload holds any learner; null until it was read. */
  readonly hasAnyStudents: boolean | null;
}

export interface StudentsState extends StudentsFields {
  loadStudents(): Promise<void>;
  /** The text counts as typed; one of blanks only lists everybody. */
  searchStudents(text: string): Promise<void>;
  /** Reads again what is shown, without a sign of it. */
  refreshShownList(): Promise<void>;
  /** Null when the learner isn't on this device. */
  getStudentById(learnerId: string): Promise<StudentRecord | null>;
  reset(): void;
}

const STILL_PREPARING =
  'Still preparing your data — this can take a while after a large sync. Pull down to try again.';
const LOAD_FAILED = 'Could not load learners. Pull down to try again.';
const BLANK: StudentsFields = {
  students: [],
  isLoading: false,
  error: null,
  hasAnyStudents: null,
};

const log = logger.child('StudentsStore');

/** Null for the whole caseload. */
let lastQuery: string | null = null;
let loadGeneration = 0;
/** What had been written to the database when the newest load began; null when that one failed. */
let writesSeen: number | null = null;

export const useStudentsStore = create<StudentsState>()((_set, get) => ({
  ...BLANK,

  loadStudents: () => refreshList(null, true),
  searchStudents: (text) => (text.trim() ? refreshList(text, false) : get().loadStudents()),
  async refreshShownList() {
    if (databaseService.isReady()) await refreshList(lastQuery, false);
  },

  getStudentById,

  reset() {
    lastQuery = null;
    loadGeneration += 1;
    writesSeen = null;
    useStudentsStore.setState(BLANK);
  },
}));

async function refreshList(query: string | null, showSpinner: boolean): Promise<void> {
  lastQuery = query;
  const { isFastEnvSwitch, userId } = useAuthStore.getState();
  // Without a practitioner the queries list everybody's learners.
  if (isFastEnvSwitch || !userId) return;
  loadGeneration += 1;
  const generation = loadGeneration;
  writesSeen = getWriteCount();
  const isCurrent = () => generation === loadGeneration;
  const show = useStudentsStore.setState;
  if (showSpinner) show({ isLoading: true, error: null });
  try {
    const caseload = await getStudentsForList(userId);
    if (!isCurrent()) return;
    const students = query === null ? caseload : findStudentsByName(caseload, query);
    show({ students, isLoading: false, error: null, hasAnyStudents: caseload.length > 0 });
  } catch (error) {
    log.error('refreshList', error);
    if (!isCurrent()) return;
    writesSeen = null;
    show({ isLoading: false, error: isSqlTimeout(error) ? STILL_PREPARING : LOAD_FAILED });
  }
}

onSyncLanded(() => {
  if (writesSeen !== getWriteCount()) void useStudentsStore.getState().refreshShownList();
});
registerFollowingStore('students', useStudentsStore);
registerStoreReset('studentsStore', () => useStudentsStore.getState().reset());
