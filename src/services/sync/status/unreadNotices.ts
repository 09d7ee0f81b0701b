// What the server refused is told until somebody could read it, also when the app was closed before. The texts may name
// people: they wait in the account's own database.
import { guardCurrentConnectionGeneration } from '../../../database/base/connectionGeneration';
import { databaseService } from '../../../database/databaseService';
import { logger } from '../../../ground/logger/logger';
import { createSerialQueue } from '../../../shared/calls/createSerialQueue';

const PREFIX = 'UnreadNotice:';

const log = logger.child('Notices');
const inOrder = createSerialQueue();
/** They wait in memory as well, or are on the screen. */
const knownTexts = new Set<string>();

/** Never rejects. */
export function keepUnreadNotice(text: string): Promise<void> {
  knownTexts.add(text);
  return write(() => databaseService.setLocalVariable(PREFIX + text, new Date().toISOString()));
}

/** To be called when a notice is shown. Gives what forgets it once somebody could read it; that never rejects. */
export function forgetterOfNotice(text: string): () => Promise<void> {
  const assertSameAccount = guardCurrentConnectionGeneration();
  return async () => {
    if (!knownTexts.delete(text)) return;
    await write(() => databaseService.deleteLocalVariable(PREFIX + text), assertSameAccount);
  };
}

/** Those that an earlier run of the app, or an earlier visit to the account, has left; the oldest first. Never rejects. */
export async function takeUnreadNotices(): Promise<string[]> {
  const texts: string[] = [];
  await write(async () => {
    const rows = await databaseService.executeSql<{ text: string }>(
      `SELECT substr(variable_name, ?) AS text FROM AppLocalVariable
       WHERE substr(variable_name, 1, ?) = ? ORDER BY variable_value, rowid`,
      [PREFIX.length + 1, PREFIX.length, PREFIX],
    );
    texts.push(...rows.map(({ text }) => text).filter((text) => !knownTexts.has(text)));
    for (const text of texts) knownTexts.add(text);
  });
  return texts;
}

/** Another account is opened: what waits in memory goes, and comes back with this one. */
export const forgetKnownNotices = (): void => knownTexts.clear();

async function write(
  work: () => Promise<void>,
  assertSameAccount = guardCurrentConnectionGeneration(),
): Promise<void> {
  if (!databaseService.isReady()) return;
  try {
    await inOrder(() => {
      assertSameAccount();
      return work();
    });
  } catch (error) {
    log.note('the notices that nobody has read could not be followed', error);
  }
}
