// Derives the status of a session again whose note was saved while the list was loading: the load did not know the note.
import { logger } from '../../ground/logger/logger';
import type { SessionsStore } from './SessionsState';
import { findSession, patchSession, sessionsMemory } from './sessionsMemory';

const log = logger.child('SessionsStore');

/** Never rejects. */
export async function summarizeSavedNote(store: SessionsStore, id: string): Promise<void> {
  const { resetCount, loadWrites } = sessionsMemory;
  const note = findSession(store, id)?.narrativeText;
  try {
    const read = await store.getState().fetchSessionById(id);
    if (sessionsMemory.resetCount !== resetCount) return;
    const current = findSession(store, id);
    if (!current) return;
    if (current.narrativeText !== note) return await summarizeSavedNote(store, id);
    // A load that has written since knows the session as well as this read.
    if (sessionsMemory.loadWrites !== loadWrites || !read) return;
    const { status, incompleteReason, assignmentStatus, validationStatus } = read;
    const narrative = {
      narrativeText: current.narrativeText ?? read.narrativeText,
      narrativeJson: current.narrativeJson ?? read.narrativeJson,
    };
    const change = { status, incompleteReason, assignmentStatus, validationStatus, ...narrative };
    patchSession(store, id, change, 'mirror');
  } catch (error) {
    log.note('re-summarizing a session saved during a load failed', error);
  }
}
