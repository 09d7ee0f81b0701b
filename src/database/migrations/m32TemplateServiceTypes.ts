/*
 * Runs the repair of template service-type codes and logs the number it reports; a result of 0
 * ends the run without a log line.
 */
import { logger } from '../../ground/logger/logger';
import { restoreTemplateServiceTypeCodes } from '../repairs/restoreTemplateServiceTypeCodes';
import type { Migration } from './Migration';

/** Templates name their service type by code again. */
export const m32TemplateServiceTypes: Migration = {
  version: 32,
  run: async (connection) => {
    const restored = await restoreTemplateServiceTypeCodes(connection);
    if (restored === 0) return;
    logger.child('migrations').info(`migration 32: restored ${restored} template service-type code(s)`);
  },
};
