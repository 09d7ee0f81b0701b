// The catalogues of intervention techniques, from which a clinician names those of a session, and the techniques that are
// set up on the session's targets. A catalogue is read once, until the server sends new code-system rows or another
// account is opened.
import { CODE_SYSTEM_URLS } from '../../config/codeSystems';
import { INTERVENTION_MEASURE_CONCEPT_ID } from '../../config/measures';
import { databaseService } from '../../database/databaseService';
import { logger } from '../../ground/logger/logger';
import { registerStoreReset } from '../../ground/platform/StoreResetRegistry';
import { holdsDataSql, targetDetailSql } from '../../queries/clinicalSql';
import { isDirEpisodeOfCare } from '../../queries/learners/authorizations';
import { splitIds } from '../../queries/targets/targetConfig';

export interface InterventionTechnique {
  /** Of the codeable concept, which targets store. */
  readonly id: string;
  readonly name: string;
  readonly description?: string;
  readonly code: string | null;
}

/** DIR are developmental programmes. */
export type TechniqueDiscipline = 'ABA' | 'DIR' | 'ALL';

export interface OtherCatalogTechniques {
  /** That of the episode. */
  readonly discipline: 'ABA' | 'DIR';
  readonly techniques: InterventionTechnique[];
}

const CATALOG_TABLES = ['kvtemr_codesystem', 'kvtemr_codesystemconcept'];
const { ABA_SKILL_TARGET_INTERVENTION_TECHNIQUES, DIR_SKILL_TARGET_INTERVENTION_TECHNIQUES } =
  CODE_SYSTEM_URLS;

const log = logger.child('InterventionTechniquesService');

const cachedTechniques = new Map<TechniqueDiscipline, InterventionTechnique[]>();
/** Raised by every clear, so that a load that began before it isn't kept. */
let generation = 0;

export const InterventionTechniquesService = {
  /** Empty when the catalogue can't be read. */
  async loadTechniques(discipline: TechniqueDiscipline): Promise<InterventionTechnique[]> {
    const cached = cachedTechniques.get(discipline);
    if (cached) return cached;
    const startedAt = generation;
    try {
      const techniques = await readCatalog(catalogUrls(discipline));
      if (generation === startedAt) cachedTechniques.set(discipline, techniques);
      return techniques;
    } catch (error) {
      log.warn('Failed to load:', error);
      return [];
    }
  },

  /** For callers outside this program. */
  async loadForEpisodeOfCare(episodeOfCareId: string): Promise<InterventionTechnique[]> {
    const isDir = await isDirEpisodeOfCare(episodeOfCareId).catch((error) => {
      log.warn('DIR determination failed; offering the ABA catalog', error);
      return false;
    });
    return InterventionTechniquesService.loadTechniques(isDir ? 'DIR' : 'ABA');
  },

  /**
   * The saved techniques that only the other discipline knows, with their ids as saved.
   * For callers outside this program.
   */
  async findSavedFromOtherCatalog(
    episodeOfCareId: string | null | undefined,
    savedIds: readonly string[],
  ): Promise<OtherCatalogTechniques | null> {
    if (!episodeOfCareId) return null;
    const isDir = await isDirEpisodeOfCare(episodeOfCareId);
    const [own, other] = await Promise.all([
      loadById(isDir ? 'DIR' : 'ABA'),
      loadById(isDir ? 'ABA' : 'DIR'),
    ]);
    const techniques = savedIds.flatMap((id) => {
      const technique = own.has(id.toLowerCase()) ? undefined : other.get(id.toLowerCase());
      return technique ? [{ ...technique, id }] : [];
    });
    return { discipline: isDir ? 'DIR' : 'ABA', techniques };
  },

  /** Ids of the techniques set up on the skill targets that were observed in the session. */
  async getSelectedForEncounter(sessionId: string): Promise<string[]> {
    try {
      const rows = await databaseService.executeSql<{ ids: string }>(SELECTED_SQL, [
        sessionId,
        CODE_SYSTEM_URLS.ABA_FORMS_OF_MEASURE,
      ]);
      return [...new Set(rows.flatMap((row) => splitIds(row.ids)))];
    } catch (error) {
      log.warn('interventionTechniquesService', error);
      return [];
    }
  },

  clearCache(): void {
    generation += 1;
    cachedTechniques.clear();
  },

  notePulledRows(table: string): void {
    if (CATALOG_TABLES.includes(table.toLowerCase())) InterventionTechniquesService.clearCache();
  },
};

const SELECTED_SQL = `SELECT COALESCE(${targetDetailSql('kvtemr_detailtext', INTERVENTION_MEASURE_CONCEPT_ID)}, '') AS ids
  FROM msemr_goal g
  WHERE g.id IN (SELECT o.kvt_target_id FROM msemr_observation o
      WHERE o.kvt_encounterservice_id = ? AND ${holdsDataSql('o')})
    AND EXISTS (SELECT 1 FROM kvtemr_goaltarget form
      JOIN kvtemr_codesystemconcept concept ON concept.kvt_codeableconcept_id = form.kvtemr_measure_id
      JOIN kvtemr_codesystem system ON system.id = concept.kvtemr_codesystem_id
      WHERE form.kvtemr_goalid_id = g.id AND system.kvtemr_url = ?)
  ORDER BY g.id`;

function catalogUrls(discipline: TechniqueDiscipline): string[] {
  if (discipline === 'ALL') {
    return [ABA_SKILL_TARGET_INTERVENTION_TECHNIQUES, DIR_SKILL_TARGET_INTERVENTION_TECHNIQUES];
  }
  return [
    discipline === 'DIR'
      ? DIR_SKILL_TARGET_INTERVENTION_TECHNIQUES
      : ABA_SKILL_TARGET_INTERVENTION_TECHNIQUES,
  ];
}

async function readCatalog(urls: string[]): Promise<InterventionTechnique[]> {
  const rows = await databaseService.executeSql<{
    id: string;
    name: string | null;
    description: string | null;
    code: string | null;
  }>(
    `SELECT concept.kvt_codeableconcept_id AS id, concept.kvtemr_name AS name,
       concept.kvtemr_display AS description, concept.kvtemr_code AS code
     FROM kvtemr_codesystemconcept concept JOIN kvtemr_codesystem system ON system.id = concept.kvtemr_codesystem_id
     WHERE system.kvtemr_url IN (${urls.map(() => '?').join(', ')}) AND concept.kvt_codeableconcept_id IS NOT NULL
     GROUP BY lower(concept.kvt_codeableconcept_id)
     ORDER BY concept.kvtemr_name COLLATE NOCASE, concept.kvt_codeableconcept_id`,
    urls,
  );
  return rows.map(({ name, description, ...technique }) => ({
    ...technique,
    name: name ?? '',
    ...(description && { description }),
  }));
}

async function loadById(
  discipline: TechniqueDiscipline,
): Promise<ReadonlyMap<string, InterventionTechnique>> {
  const techniques = await InterventionTechniquesService.loadTechniques(discipline);
  return new Map(techniques.map((technique) => [technique.id.toLowerCase(), technique]));
}
registerStoreReset('interventionTechniques', InterventionTechniquesService.clearCache);
