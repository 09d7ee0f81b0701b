// What is being typed into notes, so that it is written before the window closes.
import { registerShellCollaborator } from '../../../ground/platform/shellCollaborators';

export interface OpenDraft {
  flush(): Promise<void>;
}

export const openDrafts = new Set<OpenDraft>();

registerShellCollaborator('sessionNotes', {
  async saveDrafts() {
    await Promise.allSettled([...openDrafts].map((draft) => draft.flush()));
  },
});
