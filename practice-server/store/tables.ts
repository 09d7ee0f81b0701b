// The tables that the server keeps for every organisation: their columns, the type of each column
// and the table that a lookup column refers to. Column names are compared in lower case.

import { type OptionSet, optionSetOf } from './optionSets';

/**
 * Decides how storedValue converts what a client sent and how sameValue compares two values: dates
 * by the moment they name, the others by their text. A column with an option set never gets as far
 * as its type, because its options are tried first.
 */
export type ColumnType = 'text' | 'date' | 'boolean' | 'integer' | 'number';

/**
 * The letters that may follow a column name after a colon in the column texts below.
 * `kvt_duration:i` is an integer, while a name without a mark, such as `kvt_scheduletype`, is
 * text.
 */
const TYPE_MARKS: Record<string, ColumnType> = { d: 'date', b: 'boolean', i: 'integer', n: 'number' };

/** The tables that a pull answers, in the order in which it sends them. */
const PULLED_COLUMNS = {
  msemr_encounter: `
    kvt_location_id msemr_periodstart:d kvtemr_periodend:d kvtemr_duration:i kvt_form_service_id
    kvt_scheduletype kvt_utcoffset:i msemr_encounterparentencounter_id`,
  kvt_encounterassignment: `
    kvt_encounter_id kvt_servicetype kvt_periodstart:d kvt_periodend:d kvt_scheduledperiodstart:d
    kvt_scheduledperiodend:d kvt_actualperiodstart:d kvt_actualperiodend:d kvt_duration:i
    kvt_startlatitude:n kvt_startlongitude:n kvt_endlatitude:n kvt_endlongitude:n kvt_validationstatus
    kvt_encounterpractitioner_id kvt_careplanactivity_id kvt_authorizationservice_id
    kvt_cancellationreason kvt_form_reasondenied kvt_submittedon:d kvt_bcbasupervisionviatelehealth:b
    statuscode kvt_location_id kvt_endlocation_id kvt_mileage:n kvt_mileagesource:i`,
  kvtemr_authorizationservice: `
    kvt_servicecode_id kvtemr_authorization_id kvtemr_activitystartdate:d kvtemr_activityenddate:d
    kvt_telehealthallowed:b`,
  kvtemr_authorization: `
    kvtemr_episodeofcare_id kvt_coverage_id createdon:d kvtemr_periodstartdate:d kvtemr_periodenddate:d
    owningbusinessunit_id`,
  msemr_episodeofcare: 'msemr_status msemr_patient_id msemr_patient_name',
  contact: `
    firstname middlename lastname fullname nickname birthdate:d gendercode address1_city
    address1_composite address1_line1 address1_line2 address1_postalcode address1_stateorprovince
    telephone1 telephone2 mobilephone emailaddress1 kvt_schoolname enc_school_id`,
  msemr_careplanactivity: `
    msemr_careplan_id kvtemr_scheduledtiming_id kvt_authorizationservice_id msemr_activitystartdate:d
    msemr_activityenddate:d kvt_amountofhours:n kvt_frequency kvtemr_practitioner_id`,
  msemr_careplan: `
    msemr_title msemr_subjecttype msemr_planstatus msemr_patientidentifier_id msemr_planintent
    msemr_groupidentifier_id msemr_episodeofcare_id msemr_planstartdate:d msemr_planenddate:d
    kvt_topography kvt_antecedentintervention kvt_consequentialintervention kvt_goaldefinition_id`,
  msemr_location: `
    msemr_description kvt_locationtype kvt_addresstype kvt_patient_id msemr_addressline1
    msemr_addressline2 msemr_addresscity msemr_addressstate msemr_addresspostalcode
    kvt_additionaldirections`,
  kvt_insuranceplanbenefit: `
    kvt_service_id kvt_requirespatientpresent:b kvt_requiresassignment:b kvt_procedurecode_id`,
  msemr_healthcareservice: 'msemr_name msemr_notavailabledescription kvt_servicetype',
  msemr_practitionerrole: 'msemr_practitioner_id',
  msemr_practitionerrolecode: 'msemr_practitionerrole_id msemr_code_id',
  msemr_codeableconcept: `
    msemr_text msemr_name msemr_code kvtemr_system msemr_type kvtemr_userselected:b kvt_sequence:i`,
  msemr_careteam: 'msemr_episodeofcare_id',
  msemr_careteamparticipant: `
    msemr_careteam_id msemr_memberpractioner_id kvtemr_memberpractitionerrole_id msemr_periodstart:d
    msemr_periodend:d`,
  msemr_goal: `
    msemr_name kvt_discriminativestimulus msemr_goaldescription_id kvtemr_descriptiontype
    kvt_instructions kvt_requiredmaterial kvt_baselinetrialscount:i kvt_minimumtrials:i
    kvt_expectedtrials:i msemr_goalpriority_id msemr_goalpriority_name kvtemr_lifecyclestatus
    kvtemr_achievementstatus_id kvt_careteam_id kvt_targetmasterydate:d kvt_instantiatescanonical_id
    kvt_activeprompt_id`,
  kvtemr_goaltarget: `
    kvtemr_name kvtemr_detailtext kvtemr_detailinteger:i kvtemr_detailboolean:b kvtemr_detailrangehigh:n
    kvtemr_detailrangelow:n kvtemr_detailquantity:n kvtemr_detailcode_id kvtemr_detailtype
    kvtemr_goalid_id kvtemr_goalid_name kvtemr_goalid_logical_name kvtemr_measure_id kvtemr_measure_name
    kvtemr_measure_logical_name kvtemr_duetype kvtemr_dueduration:i kvt_sequence:i`,
  kvt_goaltargetobservation: `
    kvt_observationcomponent_id kvt_goaltarget_id kvt_valuecodeableconcept_id kvt_datetime:d
    kvt_promptlevel_id`,
  msemr_observation: `
    msemr_code_id kvt_performer_id kvt_target_id kvt_category_id msemr_subjecttypepatient_id
    msemr_valueboolean:b msemr_valuecodeableconcept_id msemr_valuedatetype:d msemr_valueperiodenddate:d
    msemr_valueperiodstartdate:d msemr_valuequantitycode_id msemr_valuequantitysystem
    msemr_valuequantityunit msemr_valuerationumeratorvalue:n msemr_valueratiodenominatorvalue:n
    msemr_effectivetype msemr_effectivetypedatetime:d msemr_valuerangehighlimit:i
    msemr_valuerangelowlimit:i msemr_valuestring kvtemr_valuetext kvt_valuejson kvtemr_valueinteger:i
    msemr_valuetype msemr_valuetypequantityvalue:n kvt_encounterservice_id msemr_status msemr_comment`,
  msemr_observationcomponent: `
    msemr_observation_id msemr_obscomponentcode_id kvt_componentresponse_id msemr_valuerationumerator:i
    msemr_valueratiodenominator:i msemr_valuequantityvalue:n msemr_valuedatetime:d statuscode
    kvt_addedaftersession:b kvt_sequence:i msemr_valuestring`,
  kvt_promptleveldefinition: `
    kvt_author_id kvt_derivesfrom_id kvt_name kvt_description kvt_scoreascorrect:b`,
  kvt_promptlevel: `
    kvt_name kvt_description kvt_scoreascorrect:b kvt_sequence:i kvt_target_id kvt_response_id
    kvt_targetdefinition_id`,
  kvt_observationresponse: 'kvt_name kvt_responsetype_id',
  msemr_careplangoal: 'msemr_careplan_id kvtemr_goal_id',
  msemr_careplancategory: 'msemr_careplan_id msemr_plancategoryidentifier_id',
  msemr_careplanactivityperformer: `
    msemr_activity_id msemr_performertypepractitioner_id kvtemr_activityperformerpractitionerrole_id`,
  kvt_goallifecycleactivity: `
    kvt_goal_id kvt_phasechangecriteria_id kvt_changedby_id kvt_changedon:d kvt_lifecyclestatus
    kvt_achievementstatus_id kvt_stepstaught:i`,
  kvt_promptlifecycleactivity: 'kvt_target_id kvt_promptlevel_id kvt_changedby_id kvt_changedon:d',
  kvt_phasechangecriteria: `
    kvt_target_id kvt_phasechangecriteriadefinition_id kvt_phase_id kvt_score:n
    kvt_consecutivesessions:i kvt_changeto_id kvt_author_id kvt_conditionname kvt_plandefinitiongoal_id
    kvt_comparison:i kvt_basis:i kvt_minimumproviders:i kvt_scoreused:i kvt_promptreset:i`,
  kvt_phasechangecriteriadefinition: `
    kvt_template_id kvt_phase_id kvt_score:n kvt_consecutivesessions:i kvt_changeto_id`,
  kvt_phasechangetemplate: 'kvt_name kvt_formofmeasure_id kvt_author_id',
  msemr_plandefinitiongoal: `
    msemr_name kvt_instructions kvt_requiredmaterial kvt_minimumtrials:i kvt_expectedtrials:i
    kvt_discriminativestimulus kvt_sequence:i kvt_author_id kvt_derivesfrom_id
    kvt_careplandefinitionconcept_id kvt_promptingprocedure statuscode`,
  msemr_plandefinitiongoaltarget: `
    kvtemr_name kvtemr_detailtype kvtemr_detailtext kvtemr_detailinteger:i kvtemr_detailboolean:b
    kvt_detailcode_id kvtemr_goalid_id msemr_goalmeasure_id kvtemr_duetype msemr_duration:i
    kvtemr_duedate:d kvt_sequence:i`,
  kvtemr_codesystem: `
    kvtemr_name kvtemr_version kvtemr_versionneeded:b kvtemr_publisher kvtemr_experimental:b kvtemr_url
    kvtemr_title kvtemr_status kvtemr_date:d`,
  kvtemr_codesystemconcept: `
    kvtemr_display kvtemr_name kvtemr_code kvtemr_codesystem_id kvtemr_parentcodesystemconcept_id
    kvtemr_parentcodesystemconcept_name kvt_codeableconcept_id`,
  environmentvariabledefinition: 'schemaname defaultvalue description displayname type',
  environmentvariablevalue: 'environmentvariabledefinitionid_id value',
  account: 'name',
  organization: 'weekstartdaycode',
  msemr_coverage: 'kvt_insuranceplan_id msemr_subscriberid',
  kvtemr_insuranceplan: 'kvtemr_ownedby_id',
  kvt_insuranceplanbillingrequirement: 'kvt_insuranceplan_id kvt_rule_id',
  msemr_relatedperson: 'msemr_relatedperson_id msemr_relationship_id msemr_patient_id',
  kvt_sessionnotetemplate: `
    kvt_name kvt_templatecategory kvt_templatetype kvt_servicecode kvt_headerfields kvt_summaryinputs
    kvt_summarysequence:i kvt_publishedon:d kvt_issystem:b kvt_signaturerequirements statuscode`,
  kvt_templateservicetype: 'kvt_name kvt_template_id kvt_servicetype kvt_islocked:b',
  kvt_section: `
    kvt_name kvt_regardingtype kvt_regarding_id kvt_systemkey kvt_sequence:i kvt_candelete:b
    kvt_canrename:b kvt_canreorder:b kvt_hidefieldlabelwhensinglefield:b kvt_sectionprompt`,
  kvt_sectionfield: `
    kvt_section_id kvt_name kvt_sectionfieldtype kvt_fieldoptions kvt_sequence:i kvt_isrequired:b
    kvt_candelete:b kvt_canrename:b kvt_dataparts kvt_fieldprompt kvt_sentence kvt_detailoptions`,
  kvt_templateassignment: `
    kvt_name kvt_template_id kvt_payer_id kvt_procedurecode_id kvt_healthcareservice_id`,
  annotation: 'objectid_id notetext createdby_id',
  kvt_careteamnote: 'kvt_patient_id kvt_authorcontact_id kvt_title',
  kvt_clientfieldsection: 'kvt_name kvt_systemkey kvt_sortorder:i',
  kvt_clientfielddefinition: `
    kvt_section_id kvt_name kvt_systemkey kvt_description kvt_fieldtype kvt_notevisibility
    kvt_sortorder:i`,
  kvt_clientfieldvalue: `
    kvt_patient_id kvt_definition_id kvt_systemkey kvt_option_id kvt_valuetext kvt_valuenumber:n
    kvt_valuedate:d kvt_valuebool:b kvt_displaytext kvt_items`,
};

/**
 * These tables are part of TABLES, so an organisation keeps rows for them and their values are
 * converted and checked like others, but they are left out of PULLED_TABLES. A table belongs in
 * just one of the two lists: if it stood in both, the columns given here would replace the pulled
 * ones in TABLES.
 */
const PUSHED_ONLY_COLUMNS = {
  kvt_attestation: `
    kvt_name kvt_regardingobjectid kvt_actorid kvt_actiontype_id kvt_method_id kvt_occurredon:d
    kvt_recordversion kvt_payload kvt_status kvt_revokedon:d kvt_revokedby`,
};

/** Columns of every table that are no columns of a row's own values. */
export const BOOKKEEPING_COLUMNS: ReadonlySet<string> = new Set([
  'id',
  'version',
  'createdat',
  'updatedat',
  'deleted',
]);

/**
 * With a named table, missingLookup searches that table alone and reports it when the row is
 * absent. With 'any table' it searches all tables of the organisation and reports the column name
 * instead, since there is no single table to name.
 */
export type LookupTarget = { table: string } | 'any table';

/**
 * All that is needed to convert, compare and check one value without knowing its table. It is
 * worked out once, when TABLES is built, so option sets and lookup targets that differ by table
 * are already settled here.
 */
export interface Column {
  name: string;
  type: ColumnType;
  /**
   * Takes precedence over `type` when it is not null. `statecode` has the type 'text', for
   * example, yet the label 'Inactive' is stored as the number 1, because its option set answers
   * first.
   */
  options: OptionSet | null;
  /** What the column refers to, or null when it holds a plain value. */
  lookup: LookupTarget | null;
}

/**
 * The definition of a table, not its rows; those are kept by each Organisation under the same
 * name. One definition is shared by all organisations, hence the read-only members.
 */
export interface Table {
  readonly name: string;
  /** Own columns and `statecode`, by name, in the order of the pull's header. */
  readonly columns: ReadonlyMap<string, Column>;
}

/**
 * Has to stand above LOOKUP_TABLES, which reads it while the module loads; a const that is used
 * before its line has run throws.
 */
const CONCEPT = 'msemr_codeableconcept';

/** Table that a lookup column refers to. Lookups that are missing here may refer to any table. */
const LOOKUP_TABLES: Record<string, string> = {
  kvt_location_id: 'msemr_location',
  kvt_endlocation_id: 'msemr_location',
  kvt_form_service_id: 'msemr_healthcareservice',
  msemr_encounterparentencounter_id: 'msemr_encounter',
  kvt_encounter_id: 'msemr_encounter',
  kvt_encounterpractitioner_id: 'contact',
  kvt_careplanactivity_id: 'msemr_careplanactivity',
  kvt_authorizationservice_id: 'kvtemr_authorizationservice',
  kvt_servicecode_id: 'kvt_insuranceplanbenefit',
  kvtemr_authorization_id: 'kvtemr_authorization',
  kvtemr_episodeofcare_id: 'msemr_episodeofcare',
  kvt_coverage_id: 'msemr_coverage',
  msemr_patient_id: 'contact',
  msemr_careplan_id: 'msemr_careplan',
  kvtemr_practitioner_id: 'contact',
  msemr_patientidentifier_id: 'contact',
  msemr_episodeofcare_id: 'msemr_episodeofcare',
  kvt_patient_id: 'contact',
  kvt_service_id: 'msemr_healthcareservice',
  kvt_procedurecode_id: CONCEPT,
  msemr_practitioner_id: 'contact',
  msemr_practitionerrole_id: 'msemr_practitionerrole',
  msemr_code_id: CONCEPT,
  msemr_careteam_id: 'msemr_careteam',
  msemr_memberpractioner_id: 'contact',
  kvtemr_memberpractitionerrole_id: 'msemr_practitionerrole',
  msemr_goalpriority_id: CONCEPT,
  kvtemr_achievementstatus_id: CONCEPT,
  kvt_careteam_id: 'msemr_careteam',
  kvt_activeprompt_id: 'kvt_promptlevel',
  kvtemr_detailcode_id: CONCEPT,
  kvtemr_goalid_id: 'msemr_goal',
  kvtemr_measure_id: CONCEPT,
  kvt_observationcomponent_id: 'msemr_observationcomponent',
  kvt_goaltarget_id: 'kvtemr_goaltarget',
  kvt_valuecodeableconcept_id: CONCEPT,
  kvt_promptlevel_id: 'kvt_promptlevel',
  kvt_performer_id: 'contact',
  kvt_target_id: 'msemr_goal',
  kvt_category_id: CONCEPT,
  msemr_subjecttypepatient_id: 'contact',
  msemr_valuecodeableconcept_id: CONCEPT,
  msemr_valuequantitycode_id: CONCEPT,
  kvt_encounterservice_id: 'kvt_encounterassignment',
  msemr_observation_id: 'msemr_observation',
  msemr_obscomponentcode_id: CONCEPT,
  kvt_componentresponse_id: 'kvt_observationresponse',
  kvt_author_id: 'contact',
  kvt_response_id: 'kvt_observationresponse',
  kvt_targetdefinition_id: 'msemr_plandefinitiongoal',
  kvt_responsetype_id: CONCEPT,
  kvtemr_goal_id: 'msemr_goal',
  msemr_plancategoryidentifier_id: CONCEPT,
  msemr_activity_id: 'msemr_careplanactivity',
  msemr_performertypepractitioner_id: 'contact',
  kvtemr_activityperformerpractitionerrole_id: 'msemr_practitionerrole',
  kvt_goal_id: 'msemr_goal',
  kvt_phasechangecriteria_id: 'kvt_phasechangecriteria',
  kvt_changedby_id: 'contact',
  kvt_achievementstatus_id: CONCEPT,
  kvt_phasechangecriteriadefinition_id: 'kvt_phasechangecriteriadefinition',
  kvt_phase_id: CONCEPT,
  kvt_changeto_id: CONCEPT,
  kvt_plandefinitiongoal_id: 'msemr_plandefinitiongoal',
  kvt_formofmeasure_id: CONCEPT,
  kvt_careplandefinitionconcept_id: CONCEPT,
  kvt_detailcode_id: CONCEPT,
  msemr_goalmeasure_id: CONCEPT,
  kvtemr_codesystem_id: 'kvtemr_codesystem',
  kvtemr_parentcodesystemconcept_id: 'kvtemr_codesystemconcept',
  kvt_codeableconcept_id: CONCEPT,
  environmentvariabledefinitionid_id: 'environmentvariabledefinition',
  kvt_insuranceplan_id: 'kvtemr_insuranceplan',
  kvtemr_ownedby_id: 'account',
  msemr_relatedperson_id: 'contact',
  msemr_relationship_id: CONCEPT,
  kvt_payer_id: 'account',
  kvt_healthcareservice_id: 'msemr_healthcareservice',
  createdby_id: 'contact',
  kvt_authorcontact_id: 'contact',
  kvt_definition_id: 'kvt_clientfielddefinition',
  kvt_regardingobjectid: 'kvt_encounterassignment',
  kvt_actorid: 'contact',
  kvt_actiontype_id: CONCEPT,
  kvt_method_id: CONCEPT,
};

/**
 * Exceptions for column names whose meaning depends on the table. `kvtemr_goalid_id` normally
 * refers to msemr_goal, but in msemr_plandefinitiongoaltarget it refers to
 * msemr_plandefinitiongoal. `kvt_template_id` and `kvt_section_id` have no common target at all,
 * so a new table with one of these columns needs an entry here, or its lookup accepts a row of any
 * table.
 */
const LOOKUP_TABLES_BY_TABLE: Record<string, Record<string, string>> = {
  msemr_plandefinitiongoaltarget: { kvtemr_goalid_id: 'msemr_plandefinitiongoal' },
  kvt_phasechangecriteriadefinition: { kvt_template_id: 'kvt_phasechangetemplate' },
  kvt_templateservicetype: { kvt_template_id: 'kvt_sessionnotetemplate' },
  kvt_templateassignment: { kvt_template_id: 'kvt_sessionnotetemplate' },
  kvt_sectionfield: { kvt_section_id: 'kvt_section' },
  kvt_clientfielddefinition: { kvt_section_id: 'kvt_clientfieldsection' },
};

/** Lookups whose rows belong to parts of the record that no device sees. */
const UNCHECKED_LOOKUPS: ReadonlySet<string> = new Set([
  'owningbusinessunit_id',
  'kvtemr_scheduledtiming_id',
  'enc_school_id',
  'msemr_groupidentifier_id',
  'kvt_rule_id',
  'kvt_option_id',
]);

/**
 * Settles the target in three steps: the table's own exception, then the common list, then the
 * ending of the name. Null means that missingLookup passes over the column, so a value in it is
 * stored even when no such row exists.
 */
function lookupTargetOf(table: string, column: string): LookupTarget | null {
  // The exception has to be asked first, because `kvtemr_goalid_id` is in both lists. A listed
  // column needs no `_id` ending: `kvt_regardingobjectid` and `kvt_actorid` count as lookups only
  // because LOOKUP_TABLES names them, and storedValue puts their ids in lower case for the same
  // reason.
  const named = LOOKUP_TABLES_BY_TABLE[table]?.[column] ?? LOOKUP_TABLES[column];
  if (named) return { table: named };
  // `objectid_id` is in no list and ends in `_id`, so it may refer to any table. `kvt_option_id`
  // has the same ending but is exempt and gives null, as does a plain column such as `kvt_name`.
  // An exempt column still has its text put in lower case by storedValue, which goes by the name
  // as well.
  return column.endsWith('_id') && !UNCHECKED_LOOKUPS.has(column) ? 'any table' : null;
}

/**
 * Parses one column text into a definition. For 'msemr_episodeofcare_id' in msemr_careteam the
 * result has two columns: that one, a text lookup to msemr_episodeofcare, and `statecode` with its
 * option set.
 */
function defineTable(table: string, columnText: string): Table {
  // A Map keeps the order of insertion, and wireColumnsOf relies on that: moving a word in a
  // column text moves the column in what clients receive.
  const columns = new Map<string, Column>();
  // The longer texts begin with a line break and indentation. Without the trim, the split would
  // yield an empty first word and with it a column without a name. `statecode` is added here for
  // each table, so it must not be written in the texts; it comes last among the own columns, and
  // Organisation.put gives it 0 in a new row.
  for (const word of [...columnText.trim().split(/\s+/), 'statecode']) {
    // 'msemr_periodstart:d' gives the name 'msemr_periodstart' and the mark 'd'; a word without a
    // colon leaves the mark empty. The name is taken as written, so the texts have to spell it in
    // lower case.
    const [name = '', mark = ''] = word.split(':');
    // A mark that TYPE_MARKS does not know raises no error: the column becomes text, and its
    // values are then stored without being checked as a date or number.
    const type = TYPE_MARKS[mark] ?? 'text';
    // The table name goes into both calls because options and lookup targets can depend on it. A
    // name that occurs twice in a text keeps its first position but takes the type of its last
    // mention.
    columns.set(name, { name, type, options: optionSetOf(table, name), lookup: lookupTargetOf(table, name) });
  }
  return { name: table, columns };
}

/**
 * Names come in the order in which PULLED_COLUMNS is written, since object keys that are not whole
 * numbers keep their order. A new table therefore takes its place in the pull from where it is
 * inserted there.
 */
export const PULLED_TABLES: readonly string[] = Object.keys(PULLED_COLUMNS);

/**
 * Built once while the module loads, so the constants and lookup lists that defineTable reads must
 * stand above this line. Organisation.clear makes an empty set of rows for each name in here; a
 * table that is added to one of the two column lists thus gets its storage without further code.
 * Pulled tables come first, followed by the pushed-only ones.
 */
export const TABLES: ReadonlyMap<string, Table> = new Map(
  Object.entries({ ...PULLED_COLUMNS, ...PUSHED_ONLY_COLUMNS }).map(([name, text]) => [
    name,
    defineTable(name, text),
  ]),
);

/**
 * For callers that cannot go on without a definition, such as wireRow and missingLookup: an
 * unknown name throws instead of giving undefined. The name has to match exactly, in lower case,
 * as nothing is converted here. Code that expects unknown names can ask TABLES itself.
 */
export function tableNamed(name: string): Table {
  const table = TABLES.get(name);
  if (!table) throw new Error(`There is no table ${name}`);
  return table;
}

/** The columns of a pull's header and of a single row. */
export function wireColumnsOf(table: Table): string[] {
  // For `account` this gives id, name, statecode, version, createdat, updatedat, deleted. The five
  // names around the own columns are those of BOOKKEEPING_COLUMNS, and wireValue answers them from
  // the row itself rather than from its values. A table must therefore not have an own column with
  // one of these names: it would be listed twice and its stored value would never be sent. A name
  // that is added here needs a case in wireValue, or it is read from the values and usually comes
  // out as null.
  return ['id', ...[...table.columns.keys()], 'version', 'createdat', 'updatedat', 'deleted'];
}
