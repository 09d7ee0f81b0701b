// The note templates of the organisation as they are stored: which one a session gets, and its sections and fields. A
// database from before a column was added reads as if the column were empty.

import { IN_ID_LIST, idList } from '../../database/base/idList';
import { columnNames } from '../../database/base/schemaProbes';
import type { SqlRow } from '../../database/base/types';
import { databaseService } from '../../database/databaseService';
import { logger } from '../../ground/logger/logger';
import { sqlLowerIn } from '../../shared/text/sqlText';
import { isActiveRecordSql } from '../clinicalSql';

/**
 * The property names are the column aliases of TEMPLATE_FIELDS, and nothing converts the rows in
 * between, so the two have to change together.
 */
export interface ConfiguredTemplateRow {
  id: string;
  name: string | null;
  templateType: string | null;
  serviceCode: string | null;
  summaryInputs: string | null;
  summarySequence: number | null;
  isSystem: number | null;
  publishedOn: string | null;
  statusCode: string | null;
}

export interface ConfiguredSectionRow {
  id: string;
  name: string | null;
  systemKey: string | null;
  sequence: number | null;
  canDelete: number | null;
  canRename: number | null;
  canReorder: number | null;
  hideFieldLabelWhenSingleField: number | null;
  prompt: string | null;
}

/**
 * The fields of several sections come in one list, so sectionId is what assigns each to its
 * section.
 */
export interface ConfiguredFieldRow {
  id: string;
  sectionId: string;
  name: string | null;
  fieldType: string | number | null;
  fieldOptions: string | null;
  sequence: number | null;
  isRequired: number | null;
  canDelete: number | null;
  canRename: number | null;
  dataParts: string | null;
  sentence: string | null;
  detailOptions: string | null;
  prompt: string | null;
}

const log = logger.child('noteTemplates');

/**
 * For a query that has kvt_sessionnotetemplate under the alias t, as has IS_PUBLISHED below.
 */
const TEMPLATE_FIELDS = `t.id, t.kvt_name AS name, t.kvt_templatetype AS templateType,
  t.kvt_servicecode AS serviceCode, t.kvt_summaryinputs AS summaryInputs,
  t.kvt_summarysequence AS summarySequence, t.kvt_issystem AS isSystem, t.kvt_publishedon AS publishedOn,
  t.statuscode AS statusCode`;

/**
 * A template needs a publishing date, an active record and one of the listed status codes. One
 * without any status code passes too, which the IS NULL has to say, since NULL matches no list.
 */
const IS_PUBLISHED = `t.kvt_publishedon IS NOT NULL AND ${isActiveRecordSql('t')}
  AND (t.statuscode IS NULL OR ${sqlLowerIn('t.statuscode', ['1', 'Active', '862590001'])})`;

/** A code that was stored as a real number reads back with ".0". */
const isCodeSql = (column: string) => `CAST(${column} AS TEXT) IN (?, ? || '.0')`;

/** The newest template of a kind of service. */
export async function loadConfiguredTemplate(serviceTypeCode: number): Promise<ConfiguredTemplateRow | null> {
  // The column is compared as text, so the code has to be text as well. It is bound twice, once
  // for each form in isCodeSql: 862590002 finds both "862590002" and "862590002.0".
  const code = String(serviceTypeCode);
  try {
    const [template] = await databaseService.executeSql<ConfiguredTemplateRow>(
      `SELECT ${TEMPLATE_FIELDS} FROM kvt_templateservicetype service_type
       JOIN kvt_sessionnotetemplate t ON t.id = service_type.kvt_template_id
       WHERE ${isCodeSql('service_type.kvt_servicetype')} AND ${IS_PUBLISHED}
       ORDER BY t.kvt_publishedon DESC, t.id LIMIT 1`,
      [code, code],
    );
    // Null has two meanings for the caller: no template is published for this kind of service, or
    // the read failed. Only the log tells them apart.
    return template ?? null;
  } catch (error) {
    log.warn('loadConfiguredTemplate failed — falling back to the built-in template', error);
    return null;
  }
}

/** The template that the learner's payer, or the organisation, asks for. Failures reach the caller. */
export async function loadAssignedTemplate(
  sessionId: string,
  typeCode: number,
  byService: boolean,
): Promise<ConfiguredTemplateRow | null> {
  const code = String(typeCode);
  const service = 'assigned.kvt_healthcareservice_id';
  // A database without this column would reject the whole statement if it were named there, so the
  // filter and the sort key for the service are added only after this check. When byService is
  // false, the schema isn't read at all.
  const isByService = byService && (await hasColumn('kvt_templateassignment', 'kvt_healthcareservice_id'));
  // The joins go from the session over its authorization to the payer and the procedure code. If a
  // link is missing, or the plan has no owner, there is no row and the result is null. In the
  // sorting, "IS NULL" gives 0 for an assignment that names the payer and 1 for a general one, so
  // the payer's comes first even if the general one was updated later. The service then decides in
  // the same way, and only after that the latest update.
  const [template] = await databaseService.executeSql<ConfiguredTemplateRow>(
    `SELECT ${TEMPLATE_FIELDS} FROM kvt_encounterassignment ea
     JOIN kvtemr_authorizationservice aus ON aus.id = ea.kvt_authorizationservice_id
     JOIN kvtemr_authorization auth ON auth.id = aus.kvtemr_authorization_id
     JOIN msemr_coverage coverage ON coverage.id = auth.kvt_coverage_id
     JOIN kvtemr_insuranceplan plan ON plan.id = coverage.kvt_insuranceplan_id
     JOIN kvt_insuranceplanbenefit benefit ON benefit.id = aus.kvt_servicecode_id
     JOIN kvt_templateassignment assigned ON assigned.kvt_procedurecode_id = benefit.kvt_procedurecode_id
     JOIN kvt_sessionnotetemplate t ON t.id = assigned.kvt_template_id
     WHERE ea.id = ? AND plan.kvtemr_ownedby_id IS NOT NULL
       AND (assigned.kvt_payer_id IS NULL OR assigned.kvt_payer_id = plan.kvtemr_ownedby_id)
       ${isByService ? `AND (${service} IS NULL OR ${service} = benefit.kvt_service_id)` : ''}
       AND ${isCodeSql('t.kvt_templatetype')} AND ${IS_PUBLISHED}
     ORDER BY assigned.kvt_payer_id IS NULL, ${isByService ? `${service} IS NULL,` : ''}
       assigned.UpdatedAt DESC, assigned.id LIMIT 1`,
    [sessionId, code, code],
  );
  return template ?? null;
}

/** None also when the read fails. */
export async function loadConfiguredSections(templateId: string): Promise<ConfiguredSectionRow[]> {
  try {
    const columns = await readColumns('kvt_section');
    // The link to the template can have either name, and the first that exists is used. It goes
    // into the SQL text as an identifier, which can't be bound; it can only be one of these two
    // literals.
    const link = ['kvt_regarding_id', 'kvt_regardingid'].find((column) => columns.has(column));
    if (!link) return [];
    // Selects everything instead of naming columns: a column that this database lacks is then just
    // absent from the row and read as null, where naming it would make the statement fail.
    const rows = await databaseService.executeSql(
      `SELECT * FROM kvt_section WHERE ${link} = ? AND ${isActiveRecordSql('kvt_section')} ORDER BY kvt_sequence, id`,
      [templateId],
    );
    return rows.map((row) => ({
      id: text(row, 'id') ?? '',
      name: text(row, 'kvt_name'),
      systemKey: text(row, 'kvt_systemkey'),
      sequence: number(row, 'kvt_sequence'),
      canDelete: number(row, 'kvt_candelete'),
      canRename: number(row, 'kvt_canrename'),
      canReorder: number(row, 'kvt_canreorder'),
      hideFieldLabelWhenSingleField: number(row, 'kvt_hidefieldlabelwhensinglefield'),
      prompt: text(row, 'kvt_sectionprompt'),
    }));
  } catch (error) {
    log.warn('loadConfiguredSections failed', error);
    // Looks to the caller like a template without sections.
    return [];
  }
}

/** Failures reach the caller: sections without their fields would be another note. */
export async function loadConfiguredFields(sectionIds: readonly string[]): Promise<ConfiguredFieldRow[]> {
  if (sectionIds.length === 0) return [];
  // Sorted by sequence over all the sections together, not section by section. Within one section
  // the order is right once the caller has grouped them by sectionId.
  const rows = await databaseService.executeSql(
    `SELECT * FROM kvt_sectionfield WHERE kvt_section_id ${IN_ID_LIST}
       AND ${isActiveRecordSql('kvt_sectionfield')} ORDER BY kvt_sequence, id`,
    [idList(sectionIds)],
  );
  return rows.map((row) => ({
    id: text(row, 'id') ?? '',
    sectionId: text(row, 'kvt_section_id') ?? '',
    name: text(row, 'kvt_name'),
    fieldType: text(row, 'kvt_sectionfieldtype'),
    fieldOptions: text(row, 'kvt_fieldoptions'),
    sequence: number(row, 'kvt_sequence'),
    isRequired: number(row, 'kvt_isrequired'),
    canDelete: number(row, 'kvt_candelete'),
    canRename: number(row, 'kvt_canrename'),
    dataParts: text(row, 'kvt_dataparts'),
    sentence: text(row, 'kvt_sentence'),
    detailOptions: text(row, 'kvt_detailoptions'),
    prompt: text(row, 'kvt_fieldprompt'),
  }));
}

/**
 * Returns the stored text unparsed. Null stands for an unknown template, a missing column or an
 * empty one. The template may be unpublished or inactive by now, as neither is checked; a failed
 * read rejects.
 */
export async function loadTemplateSignatureRequirements(templateId: string): Promise<string | null> {
  const [template] = await databaseService.executeSql('SELECT * FROM kvt_sessionnotetemplate WHERE id = ?', [
    templateId,
  ]);
  return template ? text(template, 'kvt_signaturerequirements') : null;
}

const readColumns = async (table: string) => columnNames(await databaseService.getDatabase(), table);
const hasColumn = async (table: string, column: string) => (await readColumns(table)).has(column);

/**
 * The loose comparison covers undefined too, which is what a missing column gives. An empty string
 * stays an empty string.
 */
const text = (row: SqlRow, column: string): string | null =>
  row[column] == null ? null : String(row[column]);

/**
 * An empty string must be caught here, because Number('') is 0 and would pass for a real sequence
 * or a flag that is off. The text "3" becomes 3.
 */
const number = (row: SqlRow, column: string): number | null =>
  row[column] == null || row[column] === '' ? null : Number(row[column]);
