// Names the intervention techniques that are planned for each target.
import { INTERVENTION_MEASURE_CONCEPT_ID } from '../../../config/measures';
import { IN_ID_LIST, idList } from '../../../database/base/idList';
import { databaseService } from '../../../database/databaseService';
import { logger } from '../../../ground/logger/logger';
import { readConceptNames, splitIds } from '../../../queries/targets/targetConfig';
import type { TargetListItem } from '../TargetListItem';

const log = logger.child('DataCollectionStore');

/** After a failed read the targets stay as they are. */
export async function addInterventionTechniques(targets: TargetListItem[]): Promise<void> {
  try {
    const details = await databaseService.executeSql<{ targetId: string; text: string | null }>(
      `SELECT kvtemr_goalid_id AS targetId, kvtemr_detailtext AS text FROM kvtemr_goaltarget
       WHERE kvtemr_goalid_id ${IN_ID_LIST} AND lower(kvtemr_measure_id) = ?
       ORDER BY kvt_sequence DESC, id DESC`,
      [idList(targets.map(({ id }) => id)), INTERVENTION_MEASURE_CONCEPT_ID],
    );
    const techniqueIds = new Map(details.map(({ targetId, text }) => [targetId, splitIds(text)]));
    const labels = await readConceptNames([...techniqueIds.values()].flat());
    for (const target of targets) {
      const names = techniqueIds.get(target.id)?.map((id) => labels.get(id.toLowerCase()) ?? id);
      if (names?.length) target.interventionTechniques = listText(names);
    }
  } catch (error) {
    log.warn('Failed to load intervention techniques:', error);
  }
}

/** Readers take a text with line breaks apart at these alone: a name with a comma stays whole. */
const listText = (names: readonly string[]): string =>
  names.some((name) => name.includes(',')) ? names.map((name) => `${name}\n`).join('') : names.join(', ');
