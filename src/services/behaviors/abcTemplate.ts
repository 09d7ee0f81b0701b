// What an ABC observation can say: the sections of the organisation's template, with the options of each.

import { DELETED_PROMPT_LEVEL_SEQUENCE } from '../../config/clinicalIds';
import { ABC_TEMPLATE_URL_PREFIX } from '../../config/codeSystems';
import { databaseService } from '../../database/databaseService';
import { type AbcSectionKind, abcSectionKind, KIND_ORDER } from '../../shared/observations/abcChartData';
import { sqlQuote } from '../../shared/text/sqlText';
import { isOtherOption } from '../observations/abcMeasureRules';

export interface AbcOption {
  /** The codeable concept's id, which observations store. */
  readonly id: string;
  readonly label: string;
  readonly code: string | null;
  readonly sequence: number | null;
  /** Can be read in old observations, and no longer chosen. */
  readonly retired: boolean;
}

export interface AbcSection {
  readonly id: string;
  readonly url: string;
  readonly kind: AbcSectionKind;
  readonly title: string;
  readonly options: readonly AbcOption[];
}

interface OptionRow {
  readonly sectionId: string | null;
  readonly url: string;
  readonly title: string;
  readonly optionId: string | null;
  readonly label: string;
  readonly code: string | null;
  readonly sequence: number | null;
}

/** The code system under the alias is a section of the template. */
export const isAbcSectionSql = (alias: string): string =>
  `substr(${alias}.kvtemr_url, 1, ${ABC_TEMPLATE_URL_PREFIX.length}) = ${sqlQuote(ABC_TEMPLATE_URL_PREFIX)}`;

export const sectionTitleSql = (alias: string): string =>
  `COALESCE(NULLIF(${alias}.kvtemr_title, ''), ${alias}.kvtemr_name, '')`;

/** Of the codeable concept `option`, which the concept `csc` names. */
export const OPTION_LABEL_SQL = `COALESCE(NULLIF(option.msemr_text, ''), NULLIF(option.msemr_name, ''),
  NULLIF(csc.kvtemr_display, ''), csc.kvtemr_name, '')`;

export async function loadAbcTemplate(): Promise<AbcSection[]> {
  const rows = await databaseService.executeSql<OptionRow>(
    `SELECT cs.id AS sectionId, cs.kvtemr_url AS url, ${sectionTitleSql('cs')} AS title, option.id AS optionId,
       ${OPTION_LABEL_SQL} AS label, csc.kvtemr_code AS code, option.kvt_sequence AS sequence
     FROM kvtemr_codesystem cs
     LEFT JOIN kvtemr_codesystemconcept csc ON csc.kvtemr_codesystem_id = cs.id
     LEFT JOIN msemr_codeableconcept option ON option.id = csc.kvt_codeableconcept_id
     WHERE ${isAbcSectionSql('cs')}
     ORDER BY cs.kvtemr_url, option.kvt_sequence, label COLLATE NOCASE, cs.id`,
  );
  const sections = new Map<string, AbcSection & { options: AbcOption[] }>();
  for (const row of rows) {
    if (!row.sectionId) continue;
    let section = sections.get(row.url);
    // Of several code systems with one address, the section is the one that brings the first option.
    if (!section || (row.optionId && section.options.length === 0)) {
      section = { ...headOf(row, row.sectionId), options: [] };
      sections.set(row.url, section);
    }
    if (row.optionId && !section.options.some(({ id }) => id === row.optionId)) {
      section.options.push(toOption(row, row.optionId));
    }
  }
  return [...sections.values()]
    .map((section) => ({ ...section, options: section.options.sort(compareOptions) }))
    .sort(
      (first, second) =>
        KIND_ORDER[first.kind] - KIND_ORDER[second.kind] || first.url.localeCompare(second.url),
    );
}

const headOf = ({ url, title }: OptionRow, id: string) => ({ id, url, title, kind: abcSectionKind(url) });

const toOption = ({ label, code, sequence }: OptionRow, id: string): AbcOption => ({
  id,
  label,
  code: code || null,
  sequence,
  retired: sequence === DELETED_PROMPT_LEVEL_SEQUENCE,
});

/** Retired options last, and "other" behind the rest. */
function compareOptions(first: AbcOption, second: AbcOption): number {
  return (
    Number(first.retired) - Number(second.retired) ||
    Number(isOtherOption(first.label)) - Number(isOtherOption(second.label)) ||
    compare(first.sequence ?? Number.MAX_VALUE, second.sequence ?? Number.MAX_VALUE) ||
    Number(first.code === null) - Number(second.code === null) ||
    compare(first.code?.toUpperCase() ?? '', second.code?.toUpperCase() ?? '') ||
    compare(first.label.toUpperCase(), second.label.toUpperCase())
  );
}

function compare<Value extends string | number>(first: Value, second: Value): number {
  if (first === second) return 0;
  return first < second ? -1 : 1;
}
