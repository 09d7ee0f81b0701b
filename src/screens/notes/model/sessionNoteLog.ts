/*
 * Makes one child logger named SessionNoteTab for its importers to share.
 */
import { logger } from '../../../ground/logger/logger';

export const sessionNoteLog = logger.child('SessionNoteTab');
