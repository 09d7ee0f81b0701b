// The organisation's code systems and their concepts. A concept's codeable concept may be shared with other concepts
// and named by care plans, so it is renamed and deleted only when nothing else uses it.
import { CODE_SYSTEM_URLS } from '../config/codeSystems';
import { IN_ID_LIST, idList } from '../database/base/idList';
import { databaseService } from '../database/databaseService';
import { sqlQuote } from '../shared/text/sqlText';
import { changeAndSend, deleteRow, insertRow, type QueuedWriter, updateRow } from './queuedWrites';

export interface CodeSystemConcept {
  id: string;
  display: string;
  code: string;
  codeSystemId: string;
}

export interface SubDomain {
  id: string;
  display: string;
  parentConceptId: string;
}

/** What a concept is shown as. */
export const conceptLabelSql = (alias: string): string =>
  `COALESCE(NULLIF(${alias}.kvtemr_display, ''), ${alias}.kvtemr_name, '')`;

export function listCodeSystemConcepts(url: string): Promise<CodeSystemConcept[]> {
  return databaseService.executeSql<CodeSystemConcept>(
    `SELECT csc.id, ${conceptLabelSql('csc')} AS display, COALESCE(csc.kvtemr_code, '') AS code, cs.id AS codeSystemId
     FROM kvtemr_codesystem cs JOIN kvtemr_codesystemconcept csc ON csc.kvtemr_codesystem_id = cs.id
     WHERE cs.kvtemr_url = ? ORDER BY display, csc.id`,
    [url],
  );
}

export function listSubDomains(domainConceptId: string): Promise<SubDomain[]> {
  return databaseService.executeSql<SubDomain>(
    `SELECT csc.id, ${conceptLabelSql('csc')} AS display, csc.kvtemr_parentcodesystemconcept_id AS parentConceptId
     FROM kvtemr_codesystemconcept csc JOIN kvtemr_codesystem cs ON cs.id = csc.kvtemr_codesystem_id
     WHERE csc.kvtemr_parentcodesystemconcept_id = ?
       AND cs.kvtemr_url IN (${sqlQuote(CODE_SYSTEM_URLS.ABA_SUB_DOMAINS)}, ${sqlQuote(CODE_SYSTEM_URLS.DIR_SUB_DOMAINS)})
     ORDER BY display, csc.id`,
    [domainConceptId],
  );
}

/**
 * Where a clinician keeps entries of their own, below the organisation's address. Sign-ins may write the clinician's id in
 * other letters than the one before; a new code system gets the first address.
 */
export const ownCodeSystemUrls = (url: string, userId: string): string[] =>
  [...new Set([userId, userId.toLowerCase(), userId.toUpperCase()])].map((id) => `${url}/${id}`);

/** The code system in which a clinician keeps entries of their own. */
export async function findOrCreateCodeSystem(
  db: QueuedWriter,
  urls: readonly string[],
  name: string,
  generateIdFn: () => string,
): Promise<string> {
  const [known] = await db.executeSql<{ id: string }>(
    `SELECT id FROM kvtemr_codesystem WHERE kvtemr_url ${IN_ID_LIST} ORDER BY id LIMIT 1`,
    [idList(urls)],
  );
  if (known) return known.id;
  const id = generateIdFn();
  await insertRow(db, 'kvtemr_codesystem', id, {
    kvtemr_url: urls[0],
    kvtemr_name: name,
    kvtemr_status: 'Active',
  });
  return id;
}

export interface RenameConceptOptions {
  codeableConceptId?: string | null;
  /** Also the display of the concept. */
  syncDisplay?: boolean;
  /** Also the text of the codeable concept. */
  syncText?: boolean;
}

export function renameCodeSystemConcept(
  conceptId: string,
  name: string,
  { codeableConceptId, syncDisplay = false, syncText = false }: RenameConceptOptions = {},
): Promise<void> {
  return changeAndSend(async (tx) => {
    const names = syncDisplay ? { kvtemr_name: name, kvtemr_display: name } : { kvtemr_name: name };
    if (!(await updateRow(tx, 'kvtemr_codesystemconcept', conceptId, names))) {
      throw new Error(`renameCodeSystemConcept: no concept ${conceptId}`);
    }
    if (!codeableConceptId || (await isSharedConcept(tx, codeableConceptId, conceptId))) return;
    const texts = syncText ? { msemr_name: name, msemr_text: name } : { msemr_name: name };
    await updateRow(tx, 'msemr_codeableconcept', codeableConceptId, texts);
  });
}

export function deleteCodeSystemConcept(conceptId: string, codeableConceptId?: string | null): Promise<void> {
  return changeAndSend(async (tx) => {
    const isKept =
      !codeableConceptId ||
      (await isSharedConcept(tx, codeableConceptId, conceptId)) ||
      (await isInCarePlans(tx, codeableConceptId));
    await deleteRow(tx, 'kvtemr_codesystemconcept', conceptId);
    if (!isKept) await deleteRow(tx, 'msemr_codeableconcept', codeableConceptId);
  });
}

async function isSharedConcept(
  db: QueuedWriter,
  codeableConceptId: string,
  conceptId: string,
): Promise<boolean> {
  const others = await db.executeSql(
    'SELECT 1 FROM kvtemr_codesystemconcept WHERE kvt_codeableconcept_id = ? AND id <> ? LIMIT 1',
    [codeableConceptId, conceptId],
  );
  return others.length > 0;
}

/** A learner's goal, or a library target of the goal, would lose its definition. */
async function isInCarePlans(db: QueuedWriter, codeableConceptId: string): Promise<boolean> {
  const users = await db.executeSql(
    `SELECT 1 FROM msemr_careplan WHERE kvt_goaldefinition_id = ?
     UNION ALL SELECT 1 FROM msemr_plandefinitiongoal WHERE kvt_careplandefinitionconcept_id = ? LIMIT 1`,
    [codeableConceptId, codeableConceptId],
  );
  return users.length > 0;
}
