// One search over everything that can be added to a care plan: domains, sub-domains, goals, library targets and
// behaviours, each with the place in the library where it stands.
import { CODE_SYSTEM_URLS } from '../../config/codeSystems';
import { databaseService } from '../../database/databaseService';
import { containsText } from '../../shared/text/displayText';
import { codeSystemUnderUrlSql, codeSystemUrlSql } from '../clinicalSql';
import { conceptLabelSql } from '../codeSystems';
import { isLiveDefinitionSql } from '../targets/targetDefinitions';

export interface CarePlanSearchResult {
  resultType: 'domain' | 'behavior' | 'subdomain' | 'goal' | 'target' | 'behavior-item';
  id: string;
  name: string;
  subDomainId: string;
  subDomainName: string;
  domainName: string;
  /** The goal's codeable concept. */
  goalPdgId: string;
  goalName: string;
}

const GOALS = CODE_SYSTEM_URLS.ABA_CARE_PLAN_GOALS;

/** "%" and "_" in the term act as wildcards, except beside an accent or an apostrophe, of which SQL knows one form only. */
export async function searchCarePlanLibrary(
  term: string,
  domainUrl: string,
  subDomainUrl: string,
): Promise<CarePlanSearchResult[]> {
  const hit = (resultType: string, from: string, fields = "'', '', '', '', ''") =>
    `SELECT '${resultType}' AS resultType, csc.id, ${conceptLabelSql('csc')} AS name, ${fields} ${from}`;
  const conceptsOf = (condition: string) =>
    `FROM kvtemr_codesystem cs JOIN kvtemr_codesystemconcept csc ON csc.kvtemr_codesystem_id = cs.id
     ${PARENT_JOIN} WHERE ${condition}`;

  const pattern = term.normalize('NFC').replace(/[^ -~]+|['`]/g, '%');
  const found = await databaseService.executeSql<CarePlanSearchResult>(
    // Copies of a goal share its codeable concept: the bank's own one stands for all. The other columns of a group
    // are those of the row that MIN finds.
    `WITH goal AS (
       SELECT MIN(((${codeSystemUrlSql('cs', GOALS)}) = 0) || csc.id) AS place, csc.id, ${conceptLabelSql('csc')} AS name, parent.id AS subDomainId,
         ${conceptLabelSql('parent')} AS subDomainName, ${conceptLabelSql('grandparent')} AS domainName,
         COALESCE(csc.kvt_codeableconcept_id, '') AS goalPdgId
       ${conceptsOf(`(${codeSystemUrlSql('cs', GOALS)} OR ${codeSystemUnderUrlSql('cs', GOALS)})
         AND parent.kvtemr_codesystem_id IN (SELECT id FROM kvtemr_codesystem WHERE kvtemr_url = ?)`)}
       GROUP BY COALESCE(NULLIF(csc.kvt_codeableconcept_id, ''), csc.id)),
     entry (resultType, id, name, subDomainId, subDomainName, domainName, goalPdgId, goalName) AS (
       ${hit('domain', conceptsOf('cs.kvtemr_url = ?'))}
       UNION ALL ${hit('behavior', conceptsOf(codeSystemUrlSql('cs', CODE_SYSTEM_URLS.ABA_BEHAVIORS)))}
       UNION ALL ${hit(
         'subdomain',
         conceptsOf('cs.kvtemr_url = ?'),
         `csc.id, ${conceptLabelSql('csc')}, ${conceptLabelSql('parent')}, '', ''`,
       )}
       UNION ALL ${hit(
         'behavior-item',
         conceptsOf(codeSystemUnderUrlSql('cs', CODE_SYSTEM_URLS.ABA_BEHAVIORS)),
         `COALESCE(parent.id, ''), ${conceptLabelSql('parent')}, '', '', ''`,
       )}
       UNION ALL SELECT 'goal', id, name, subDomainId, subDomainName, domainName, goalPdgId, '' FROM goal
       UNION ALL SELECT 'target', definition.id, COALESCE(definition.msemr_name, ''), goal.subDomainId,
         goal.subDomainName, goal.domainName, goal.goalPdgId, goal.name
       FROM goal JOIN msemr_plandefinitiongoal definition
         ON definition.kvt_careplandefinitionconcept_id = goal.goalPdgId
       WHERE goal.goalPdgId <> '' AND ${isLiveDefinitionSql('definition')})
     SELECT * FROM entry WHERE lower(name) LIKE '%' || lower(?) || '%' ORDER BY name COLLATE NOCASE, resultType, id`,
    [subDomainUrl, domainUrl, subDomainUrl, pattern],
  );
  return pattern === term ? found : found.filter(({ name }) => containsText(name, term));
}

const PARENT_JOIN = `LEFT JOIN kvtemr_codesystemconcept parent ON parent.id = csc.kvtemr_parentcodesystemconcept_id
  LEFT JOIN kvtemr_codesystemconcept grandparent ON grandparent.id = parent.kvtemr_parentcodesystemconcept_id`;
