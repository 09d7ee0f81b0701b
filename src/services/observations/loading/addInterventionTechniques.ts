// Names the intervention techniques that are planned for each target.
import { INTERVENTION_MEASURE_CONCEPT_ID } from '../../../config/measures';
import { IN_ID_LIST, idList } from '../../../database/base/idList';
import { databaseService } from '../../../database/databaseService';
import { logger } from '../../../ground/logger/logger';
import { splitIds } from '../../../queries/targets/targetConfig';
import type { TargetListItem } from '../TargetListItem';

const log = logger.child('DataCollectionStore');

/** After a failed read the targets stay as they are. */
export async function addInterventionTechniques(targets: TargetListItem[]): Promise<void> {
  try {
    const details = await databaseService.executeSql<{ targetId: string; text: string | null }>(
      `SELECT kvtemr_goalid_id AS targetId, kvtemr_detailtext AS text FROM kvtemr_goaltarget
       WHERE kvtemr_goalid_id ${IN_ID_LIST} AND lower(kvtemr_measure_id) = ?`,
      [idList(targets.map(({ id }) => id)), INTERVENTION_MEASURE_CONCEPT_ID],
    );
    const techniqueIds = new Map(details.map(({ targetId, text }) => [targetId, splitIds(text)]));
    const labels = await readConceptLabels([...techniqueIds.values()].flat());
    for (const target of targets) {
      const names = techniqueIds.get(target.id)?.map((id) => labels.get(id.toLowerCase()) ?? id);
      if (names?.length) target.interventionTechniques = names.join(', ');
    }
  } catch (error) {
    log.warn('Failed to load intervention techniques:', error);
  }
}

/** By the concept's id in lower case: targets may hold it in other letters. */
async function readConceptLabels(ids: readonly string[]): Promise<Map<string, string>> {
  if (ids.length === 0) return new Map();
  const concepts = await databaseService.executeSql<{ id: string; label: string | null }>(
    `SELECT id, COALESCE(NULLIF(msemr_text, ''), msemr_name) AS label FROM msemr_codeableconcept
     WHERE id ${IN_ID_LIST}`,
    [idList(new Set(ids.map((id) => id.toLowerCase())))],
  );
  return new Map(concepts.flatMap(({ id, label }) => (label ? [[id, label] as const] : [])));
}
