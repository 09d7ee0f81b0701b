// What is being typed into notes, so that it is written before the window closes.
import { registerShellCollaborator } from '../../../ground/platform/shellCollaborators';

export interface OpenDraft {
  flush(): Promise<void>;
}

export const openDrafts = new Set<OpenDraft>();
const runningWrites = new Set<Promise<void>>();

/** Also the window waits for the write, when its note was left meanwhile. */
export function trackWrite(write: Promise<void>): Promise<void> {
  const ended = write.finally(() => runningWrites.delete(ended));
  runningWrites.add(ended);
  return ended;
}

registerShellCollaborator('sessionNotes', {
  async saveDrafts() {
    await Promise.allSettled([...openDrafts].map((draft) => draft.flush()));
    await Promise.allSettled(runningWrites);
  },
});
