// Records a submit in the telemetry flow that began with its session, and ends what the device kept of that flow.

import { analyticsService } from '../../../ground/analytics/analyticsService';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { flowTracker } from '../../../ground/reporting/flowTracker';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { CLINICAL_FLOW, clinicalFlowKey } from '../clinicalFlow';

/**
 * Logs the submit event under the flow id stored for the session. The shared tracker is switched
 * to that flow for one call, then put back to whatever was running, and the stored id is removed.
 */
const log = logger.child('SubmitEncounterService');

/** Never rejects. */
export async function trackSubmittedSession(
  sessionId: string,
  { online, confirmed }: { online: boolean; confirmed: boolean },
): Promise<void> {
  const key = clinicalFlowKey(sessionId);
  let flowId: string | null = null;
  try {
    flowId = await preferencesStorage.earlyGetString(key);
  } catch (error) {
    // A failed read leaves flowId null, so the event is still logged, just without a stored flow.
    log.warn('flow id read failed (non-fatal):', errorMessage(error));
  }
  // Taken after the await: from here to the restoring call nothing yields, so no other code sees
  // the swapped flow.
  const running = flowTracker.get(CLINICAL_FLOW);
  // With no stored id this ends the running flow, keeping the event out of a flow that may belong
  // to another session.
  follow(flowId);
  analyticsService.logEvent('session_submitted', {
    tags: { online: String(online), confirmed: String(confirmed) },
  });
  follow(running);
  preferencesStorage.remove(key);
}

function follow(flowId: string | null | undefined): void {
  if (flowId) flowTracker.start(CLINICAL_FLOW, flowId);
  else flowTracker.end(CLINICAL_FLOW);
}
