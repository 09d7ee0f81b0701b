// The telemetry flow that follows one session from its start to its submit, also over restarts of the app.

import { logger } from '../../ground/logger/logger';
import { flowTracker } from '../../ground/reporting/flowTracker';
import { preferencesStorage } from '../../ground/storage/preferencesStorage';

export const CLINICAL_FLOW = 'clinical_session';

export const clinicalFlowKey = (sessionId: string): string => `flow.clinical.${sessionId}`;

const log = logger.child('clinicalFlow');

/** Never rejects. */
export async function startClinicalFlow(sessionId: string): Promise<void> {
  const flowId = flowTracker.start(CLINICAL_FLOW);
  try {
    await preferencesStorage.setStringAsync(clinicalFlowKey(sessionId), flowId);
  } catch (error) {
    log.warn('flow id persist failed (non-fatal):', error);
  }
}
