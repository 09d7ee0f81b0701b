// The server tables that this device mirrors: which are pulled and in which order, which a feature flag gates,
// and in which order local changes go back, parents before their children.

import type { PendingOperation } from '../base/types';

/** Consumers walk the tables in this order, and send and record the list in it. */
export const SYNCED_TABLES: readonly string[] = [
  'msemr_encounter',
  'kvt_encounterassignment',
  'kvtemr_authorizationservice',
  'kvtemr_authorization',
  'msemr_episodeofcare',
  'contact',
  'msemr_careplanactivity',
  'msemr_careplan',
  'msemr_location',
  'kvt_insuranceplanbenefit',
  'msemr_healthcareservice',
  'msemr_practitionerrole',
  'msemr_practitionerrolecode',
  'msemr_codeableconcept',
  'msemr_careteam',
  'msemr_careteamparticipant',
  'msemr_goal',
  'kvtemr_goaltarget',
  'kvt_goaltargetobservation',
  'msemr_observation',
  'msemr_observationcomponent',
  'kvt_promptleveldefinition',
  'kvt_promptlevel',
  'kvt_observationresponse',
  'msemr_careplangoal',
  'msemr_careplancategory',
  'msemr_careplanactivityperformer',
  'kvt_goallifecycleactivity',
  'kvt_promptlifecycleactivity',
  'kvt_phasechangecriteria',
  'kvt_phasechangecriteriadefinition',
  'kvt_phasechangetemplate',
  'msemr_plandefinitiongoal',
  'msemr_plandefinitiongoaltarget',
  'kvtemr_codesystem',
  'kvtemr_codesystemconcept',
  'environmentvariabledefinition',
  'environmentvariablevalue',
  'account',
  'organization',
  'msemr_coverage',
  'kvtemr_insuranceplan',
  'kvt_insuranceplanbillingrequirement',
  'msemr_relatedperson',
  'kvt_sessionnotetemplate',
  'kvt_templateservicetype',
  'kvt_section',
  'kvt_sectionfield',
  'kvt_templateassignment',
  'annotation',
  'kvt_careteamnote',
  'kvt_clientfieldsection',
  'kvt_clientfielddefinition',
  'kvt_clientfieldvalue',
];

/** A table without an entry is always on. */
export const TABLE_FEATURE_FLAGS: Readonly<Record<string, string>> = {
  kvt_templateassignment: 'enableTemplateAssignmentByPayerCode',
  kvt_careteamnote: 'enableCareTeamNoteComposer',
  kvt_clientfieldsection: 'enableClientProfileFields',
  kvt_clientfielddefinition: 'enableClientProfileFields',
  kvt_clientfieldvalue: 'enableClientProfileFields',
};

/** Tables that a server may not offer: a pull never waits for them. */
export const OPTIONAL_SYNC_TABLES: ReadonlySet<string> = new Set([
  'kvt_templateassignment',
  'annotation',
  'kvt_careteamnote',
  'kvt_clientfieldsection',
  'kvt_clientfielddefinition',
  'kvt_clientfieldvalue',
]);

/** Lower tiers are pushed first. */
export const PUSH_TABLE_PRIORITY: Readonly<Record<string, number>> = {
  kvtemr_codesystem: 0,
  msemr_codeableconcept: 0,
  kvtemr_codesystemconcept: 1,
  msemr_plandefinitiongoal: 2,
  msemr_plandefinitiongoaltarget: 3,
  msemr_careplan: 4,
  msemr_encounter: 5,
  kvt_encounterassignment: 6,
  msemr_observation: 7,
  kvt_attestation: 7,
  msemr_observationcomponent: 8,
  msemr_careteam: 10,
  kvt_promptleveldefinition: 10,
  kvt_observationresponse: 10,
  msemr_goal: 11,
  kvt_promptlevel: 12,
  msemr_careplangoal: 13,
  kvt_goallifecycleactivity: 13,
  kvt_phasechangecriteria: 13,
  kvt_promptlifecycleactivity: 13,
  msemr_careteamparticipant: 13,
  msemr_careplancategory: 13,
  kvtemr_goaltarget: 13,
  kvt_goaltargetobservation: 13,
};

export const PUSH_ORDERED_TABLES: ReadonlySet<string> = new Set(Object.keys(PUSH_TABLE_PRIORITY));

/** The tables whose rows a table's rows refer to and must follow. */
export const PUSH_PARENT_TABLES: Readonly<Record<string, readonly string[]>> = {
  kvtemr_codesystem: [],
  msemr_codeableconcept: [],
  msemr_encounter: [],
  msemr_careteam: [],
  kvt_promptleveldefinition: [],
  kvtemr_codesystemconcept: ['kvtemr_codesystem', 'msemr_codeableconcept'],
  msemr_plandefinitiongoal: ['msemr_codeableconcept'],
  msemr_plandefinitiongoaltarget: ['msemr_plandefinitiongoal'],
  msemr_careplan: ['msemr_plandefinitiongoal'],
  kvt_encounterassignment: ['msemr_encounter'],
  msemr_observation: ['kvt_encounterassignment', 'msemr_codeableconcept'],
  kvt_attestation: ['kvt_encounterassignment', 'msemr_codeableconcept'],
  msemr_observationcomponent: ['msemr_observation', 'msemr_codeableconcept'],
  kvt_goaltargetobservation: ['msemr_observationcomponent'],
  kvt_observationresponse: ['msemr_codeableconcept'],
  msemr_goal: ['msemr_careteam', 'msemr_plandefinitiongoal'],
  kvt_promptlevel: ['msemr_goal', 'kvt_promptleveldefinition', 'kvt_observationresponse'],
  msemr_careplangoal: ['msemr_careplan', 'msemr_goal'],
  kvt_goallifecycleactivity: ['msemr_goal'],
  kvt_phasechangecriteria: ['msemr_goal', 'msemr_plandefinitiongoal'],
  kvtemr_goaltarget: ['msemr_goal'],
  kvt_promptlifecycleactivity: ['kvt_promptlevel', 'msemr_goal'],
  msemr_careteamparticipant: ['msemr_careteam'],
  msemr_careplancategory: ['msemr_careplan', 'msemr_codeableconcept'],
};

export const SESSION_DATA_TABLES: readonly string[] = [
  'msemr_encounter',
  'msemr_observation',
  'msemr_observationcomponent',
];

/** Every table that depends on one of the given tables, directly or through others. */
export function dependentTablesOf(tables: Iterable<string>): Set<string> {
  const dependents = new Set<string>();
  const work = [...tables];
  // The list grows while it is walked.
  for (const parent of work) {
    for (const [table, parents] of Object.entries(PUSH_PARENT_TABLES)) {
      if (!parents.includes(parent) || dependents.has(table)) continue;
      dependents.add(table);
      work.push(table);
    }
  }
  return dependents;
}

/** A parked update of session data is not retried on schedule. */
export function isParkedRetryWithheld(
  table: string | null | undefined,
  operation: PendingOperation,
): boolean {
  return operation === 'update' && table != null && SESSION_DATA_TABLES.includes(table);
}
