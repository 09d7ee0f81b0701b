/*
 * Creates one child logger that the importing modules share.
 */
import { logger } from '../../../services/logger/logger';

export const log = logger.child('SessionSchedulingScreen');
