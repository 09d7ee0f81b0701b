// The names by which a notice calls a task analysis and its steps.
import { databaseService } from '../../../database/databaseService';
import { loadStepsForTargets } from '../../../queries/targets/targetDetails';

export async function loadStepNoticeTarget(
  targetId: string,
): Promise<{ targetName: string; steps: string[] }> {
  const [target] = await databaseService.executeSql<{ name: string | null }>(
    'SELECT msemr_name AS name FROM msemr_goal WHERE id = ?',
    [targetId],
  );
  const steps = await loadStepsForTargets([targetId]);
  return {
    targetName: target?.name?.trim() || 'Task Analysis target',
    steps: steps.map(({ detailText }) => detailText ?? ''),
  };
}
