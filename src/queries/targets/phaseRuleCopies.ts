// A new target takes over the phase rules of what it was made from.
import { isPhaseProgressionEnabled } from '../../ground/flags/combinedFlags';
import { type PhaseRuleOwner, queryParts } from '../queryParts';
import type { QueuedWriter } from '../queuedWrites';

/** Part of the transaction that writes the target. */
export async function copyPhaseRules(
  source: PhaseRuleOwner,
  destination: PhaseRuleOwner,
  db: QueuedWriter,
): Promise<void> {
  if (isPhaseProgressionEnabled()) await queryParts.copyPhaseRules(source, destination, db);
}
