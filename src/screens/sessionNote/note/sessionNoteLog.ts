/*
 * Creates one child logger for the note's modules to share.
 */
import { logger } from '../../../services/logger/logger';

export const sessionNoteLog = logger.child('SessionNoteTab');
