// Follows a submit that stands: the note is kept as it was signed, on the server and on this device, and notes that gave way
// to it go. For a submit that was cut off, `SubmitConfirmation` makes up for it; a second run does no harm.
import { databaseService } from '../../../database/databaseService';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { dropReplacedNotes } from '../../../queries/notes/replacedNotes';
import {
  createSignedSessionNoteSnapshot,
  type SignedNoteTemplate,
} from '../../../queries/notes/signedNoteSnapshots';
import { forgetSentSubmits } from '../../../queries/sessions/submitLedger';
import { sessionNotePersister } from '../../notes/drafts/SessionNotePersister';
import { queueSessionNoteVersionFetch } from '../../sync/push/signatures/sessionNoteVersionQueue';
import { syncService } from '../../sync/syncService';
import { attempt } from './attempt';

/** Only a cancellation rejects. */
export async function keepSignedNote(
  sessionId: string,
  submittedOn: string,
  checkGeneration: () => void,
): Promise<void> {
  const isKept = featureFlagService.isEnabled('enablePreserveSignedNotes');
  if (isKept) {
    await attempt('Session note version marker write failed (non-fatal):', () =>
      databaseService.transaction(async (tx) => {
        checkGeneration();
        await queueSessionNoteVersionFetch(sessionId, tx, 'submit');
      }),
    );
  }
  syncService.pushAfterMutation();
  if (isKept) {
    await attempt('Signed session note snapshot failed (non-fatal):', async () => {
      const template = await readSignedNoteTemplate(sessionId);
      checkGeneration();
      await createSignedSessionNoteSnapshot(sessionId, submittedOn, template, checkGeneration);
    });
  }
  await attempt('could not remove what gave way to a submitted note (non-fatal):', () => {
    checkGeneration();
    return dropReplacedNotes(sessionId);
  });
  // Last: until then the submit counts as cut off.
  await attempt('could not settle the attempts of a submit (non-fatal):', () => {
    checkGeneration();
    return forgetSentSubmits(sessionId);
  });
}

/** The template that the note was written with. */
async function readSignedNoteTemplate(sessionId: string): Promise<SignedNoteTemplate | null> {
  if (!featureFlagService.isEnabled('enableBrevanNoteTemplates')) return null;
  const draft = await sessionNotePersister.restoreDraft(sessionId);
  return { templateId: draft?.templateId ?? null, templateRevision: draft?.templateRevision ?? null };
}
