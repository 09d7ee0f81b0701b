// Tells the author of a session note that another device's has taken its place. The words are kept, and shown with the
// session's note until somebody has decided about them.
import { databaseService } from '../../database/databaseService';
import { formatDayAndTime } from '../../ground/dates/formatDates';
import { logger } from '../../ground/logger/logger';
import { markToldOfReplacedNotes, readUntoldReplacedNotes } from '../../queries/notes/replacedNotes';
import { createSerialQueue } from '../../shared/calls/createSerialQueue';
import { postSyncNotice } from '../sync/status/syncNotices';

const log = logger.child('ReplacedNotes');
const inOrder = createSerialQueue();

/** To be called when the app has started: it may have ended before anybody was told. Never rejects. */
export const tellOfReplacedNotes = (): Promise<void> => inOrder(tellOfAll);

async function tellOfAll(): Promise<void> {
  try {
    // Once the transaction is through in which the note was replaced.
    const untold = await databaseService.readUnderWriteLock(readUntoldReplacedNotes);
    for (const startsAt of new Set(untold.map((note) => note.startsAt))) {
      const time = startsAt ? ` of ${formatDayAndTime(startsAt)}` : '';
      const text =
        `Another note was saved for your session${time} in the meantime. ` +
        'What you wrote is kept: open the session note to see it.';
      postSyncNotice(text);
    }
    await markToldOfReplacedNotes(untold);
  } catch (error) {
    log.warn('could not tell of a replaced session note; the next sync tries again', error);
  }
}
