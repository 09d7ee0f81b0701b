/*
 * Builds the one line that tells how a task analysis is taught and scored, for stored data or for
 * the target as it stands. For stored data, useChainingOn reads the chaining of that day, the
 * component works out which steps were taught, and taskAnalysisMethodLine makes the text from
 * both. Until that read is back, or if it fails, the line uses the target's own chaining and the
 * steps that the stored trials answered.
 */
import { useEffect, useState } from 'react';
import { Text } from 'react-native';
import { usePalette } from '../../../../components/hooks/usePalette';
import { taTaughtSteps } from '../../../../config/taskAnalysis';
import { logger } from '../../../../ground/logger/logger';
import { typography } from '../../../../ground/theme/themeTokens';
import type { DataPoint } from '../../../../services/observations/manualEntries/loadDataPoint';
import type { TargetListItem, TaskAnalysisStep } from '../../../../services/observations/TargetListItem';
import type { TaskAnalysisTrial } from '../../../../services/observations/TaskAnalysisTrial';
import { isAnswered } from '../../../../services/observations/taskAnalysisSteps';
import { type ChainingAt, loadChainingAt } from '../../../../services/targets/steps/taskAnalysisState';
import { localDayStartDate } from '../../../../shared/time/dates';
import { taskAnalysisMethodLine } from '../../../observations/rules/taskAnalysisMethodLine';
import { isBaselineTarget, isTaPrompting } from '../../../observations/taskAnalysis/taskAnalysisRules';

interface MethodLineProps {
  readonly target: TargetListItem;
  /** Of stored data: what was taught then counts, not what is taught now. */
  readonly stored?: DataPoint;
}

const NOON_HOUR = 12;
const log = logger.child('TaskAnalysisDataScreen');

/** How a task analysis was taught and scored on a day. */
export function MethodLine({ target, stored }: MethodLineProps) {
  const palette = usePalette();
  // The start of the session goes before the date of the data point. Without stored data there is
  // no date, and nothing is read.
  const then = useChainingOn(target.id, stored?.sessionStart ?? stored?.date);
  const steps = target.taAllSteps ?? target.taskAnalysisSteps ?? [];
  const chaining = then?.chaining ?? target.taChaining;
  // The recorded number of steps counts only if there is one and no trial was completed. A
  // completed trial shows by its answers what was taught, so it goes first.
  const isRecorded = then && then.stepsTaught !== null && !stored?.trials.some(isWhole);
  const taught = isRecorded
    ? taTaughtSteps(steps, chaining, then.stepsTaught)
    : stored
      ? answeredSteps(stored, steps)
      : (target.taskAnalysisSteps ?? steps);
  const idsOf = (listed: readonly { readonly id: string }[]) => listed.map(({ id }) => id);
  const line = taskAnalysisMethodLine(
    chaining,
    isBaselineTarget(target),
    target.taStopAtFirstIncorrect === true,
    isTaPrompting(target),
    idsOf(steps),
    idsOf(taught),
  );
  return <Text style={[typography.subhead, { color: palette.textSecondary }]}>{line}</Text>;
}

/** It answered every step that was taught. Only rules record how many these are, people who change it don't. */
const isWhole = ({ status }: TaskAnalysisTrial) => status === 'completed';

/**
 * If a trial was completed, only completed ones are looked at. When one of them answered steps 1
 * and 2 and an unfinished trial answered step 3, the result is steps 1 and 2.
 */
const answeredSteps = ({ trials }: DataPoint, steps: readonly TaskAnalysisStep[]) =>
  steps.filter(({ stepNumber }) =>
    (trials.some(isWhole) ? trials.filter(isWhole) : trials).some((trial) =>
      trial.steps.some((step) => step.stepNumber === stepNumber && isAnswered(step)),
    ),
  );

function useChainingOn(targetId: string, date: string | null | undefined): ChainingAt | null {
  const [chaining, setChaining] = useState<ChainingAt | null>(null);
  useEffect(() => {
    if (!date) return undefined;
    // The cleanup clears this, so a slow answer for an earlier target or date can't replace the
    // current one.
    let isCurrent = true;
    // Data of the same local day ask for the same moment, its noon. Two hours ahead of UTC, that
    // is sent as 10:00 UTC.
    const noon = localDayStartDate(date);
    noon.setHours(NOON_HOUR, 0, 0, 0);
    loadChainingAt(targetId, noon.toISOString()).then(
      (read) => {
        if (isCurrent) setChaining(read);
      },
      (error: unknown) => log.warn('Failed to load the steps taught on a day', error),
    );
    return () => {
      isCurrent = false;
    };
  }, [targetId, date]);
  return chaining;
}
