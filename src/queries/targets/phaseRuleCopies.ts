// A new target takes over the phase rules of what it was made from. The phase progression keeps those rules and
// registers how they are copied.
import { isPhaseProgressionEnabled } from '../../ground/flags/combinedFlags';
import type { QueuedWriter } from '../queuedWrites';

export type PhaseRuleOwner =
  { kind: 'target'; targetId: string } | { kind: 'libraryTarget'; planDefinitionGoalId: string };

type CopyPhaseRules = (
  source: PhaseRuleOwner,
  destination: PhaseRuleOwner,
  db: QueuedWriter,
) => Promise<unknown>;

let copyRules: CopyPhaseRules | null = null;

export function registerPhaseRuleCopy(copy: CopyPhaseRules): void {
  copyRules = copy;
}

/** Part of the transaction that writes the target. */
export async function copyPhaseRules(
  source: PhaseRuleOwner,
  destination: PhaseRuleOwner,
  db: QueuedWriter,
): Promise<void> {
  if (!isPhaseProgressionEnabled()) return;
  if (!copyRules) throw new Error('copyPhaseRules: the phase progression has not registered');
  await copyRules(source, destination, db);
}
