/*
 * Gives the account screens one child logger to share for their messages.
 */
import { logger } from '../../ground/logger/logger';

export const log = logger.child('EnvPickerScreen');
