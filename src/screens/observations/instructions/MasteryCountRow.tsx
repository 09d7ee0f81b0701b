// How many sessions, or days, one after another must meet the criteria. Which of the two counts stands in the target's
// phase rules.
import { useEffect, useState } from 'react';
import { errorText } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import type { TargetListItem } from '../../../services/observations/TargetListItem';
import { getMasteryRuleBasis } from '../../../services/targets/phases/phaseRuleStorage';
import type { PhaseRule } from '../../../services/targets/phases/phaseRules';
import { consecutiveBasisLabel } from '../rules/phaseProgressionRules';
import { KeyValueRow } from './InstructionCard';
import { MISSING } from './measureTexts';

const log = logger.child('TargetInstructionsPanel');

/**
 * The count comes with the target and shows at once. The label starts with the wording for an
 * unknown basis and changes when the rules have been read.
 */
export function MasteryCountRow({ target }: { readonly target: TargetListItem }) {
  const basis = useMasteryBasis(target.id);
  return (
    <KeyValueRow label={consecutiveBasisLabel(basis)} value={String(target.consecutiveSessions ?? MISSING)} />
  );
}

/**
 * Null stands for a basis that is still being read, could not be read or is reported as null by
 * the read.
 */
function useMasteryBasis(targetId: string): PhaseRule['basis'] | null {
  const [basis, setBasis] = useState<PhaseRule['basis'] | null>(null);
  useEffect(() => {
    // Belongs to this run of the effect. If the target changes from A to B before A's answer
    // arrives, the cleanup has cleared A's flag and the late answer is dropped.
    let isWanted = true;
    // Without this the basis of the previous target would label the new one until its read is
    // done.
    setBasis(null);
    // A failed read is logged and leaves the basis at null, so the row stays usable with its
    // neutral label.
    getMasteryRuleBasis({ kind: 'target', targetId }).then(
      (read) => {
        if (isWanted) setBasis(read);
      },
      (error) => log.warn('mastery count basis read failed', { targetId, error: errorText(error) }),
    );
    return () => {
      isWanted = false;
    };
  }, [targetId]);
  return basis;
}
