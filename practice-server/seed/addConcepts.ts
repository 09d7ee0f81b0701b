// Code systems and concepts: the fixed ones, and those that the application finds by code or by the
// address of their system.

import { FIXED_CONCEPTS } from './fixedIds';
import type { SeedBuilder } from './SeedBuilder';

/**
 * One entry as addSystem takes it: the whole entry goes on to addConcept, and the picked fields
 * fill the entry's own row in the system.
 */
interface SystemConcept {
  /** Name of the row; also the code, unless `code` says otherwise. */
  name: string;
  code?: string;
  /**
   * Falls back to the code, which itself falls back to the name, so { name: 'Count' } reads
   * 'Count' in all three.
   */
  display?: string;
  /** Name of the parent concept. */
  parent?: string;
  /**
   * Stored on the codeable concept only; addSystem does not write it to the system's entry.
   */
  sequence?: number;
}

/** A published code system; its address is not the organisation's. */
const GOAL_PRIORITY_SYSTEM = 'http://terminology.hl7.org/CodeSystem/goal-priority';

/** Shown to technicians, as the supervisor chose them. */
const PROMPTING_TEXTS: Readonly<Record<string, string>> = {
  'Fading-Across-Sessions': 'Across Sessions',
  'Fading-Within-Trials': 'Within Trials',
  'Most-To-Least': 'Most to Least',
  'Least-To-Most': 'Least to Most',
};

/** The system's own entry of a concept, beside its codeable concept. */
export const entryOf = (concept: string) => `${concept}/entry`;

export function addConcepts(seed: SeedBuilder): void {
  const { codeSystemDomain } = seed;
  const codes = `https://${codeSystemDomain}`;
  const abc = `http://${codeSystemDomain}/abc`;
  // Names without an entry in PROMPTING_TEXTS pass an undefined display, and addConcept then shows
  // the code. So 'Most-To-Least' reads 'Most to Least', while other fixed concepts read as their
  // name.
  for (const name of Object.keys(FIXED_CONCEPTS)) addConcept(seed, name, { display: PROMPTING_TEXTS[name] });
  for (const name of [
    'BCBA',
    'RBT',
    'Mother',
    'Other-Individuals-Present',
    'Attestation-Action-Signed',
    'Attestation-Method-HandDrawn',
    'Consecutive-Sessions',
    'STEP',
  ]) {
    addConcept(seed, name);
  }

  addSystem(seed, 'Domains', `${codes}/ABA/Domains`, [{ name: 'Communication' }, { name: 'Daily Living' }]);
  addSystem(seed, 'Sub-Domains', `${codes}/ABA/Sub-Domains`, [
    { name: 'Labeling', parent: 'Communication' },
    { name: 'Requesting', parent: 'Communication' },
    { name: 'Self-Care', parent: 'Daily Living' },
  ]);
  addSystem(seed, 'Behaviors', `${codes}/ABA/Behaviors`, [{ name: 'Safety' }, { name: 'Disruption' }]);
  // The parents make a chain of three levels across systems: goal-naming is under Labeling, which
  // is under Communication.
  addSystem(seed, 'Care Plan Goals', `${codes}/ABA/CarePlanGoals`, [
    { name: 'goal-naming', display: 'Names and asks for things', parent: 'Labeling' },
    { name: 'goal-asking', display: 'Asks for help', parent: 'Requesting' },
    { name: 'goal-washing', display: 'Takes care of daily needs', parent: 'Self-Care' },
  ]);
  addSystem(seed, 'Forms of Measure', `${codes}/ABA/Forms-Of-Measure`, [
    { name: 'DTT', display: 'Discrete trials' },
    { name: 'TaskAnalysis', display: 'Task analysis' },
    { name: 'SkillAcquisitionCount', display: 'Count' },
    { name: 'SkillAcquisitionDuration', display: 'Duration' },
    { name: 'SkillAcquisitionRate', display: 'Rate' },
  ]);
  // Concept names share one namespace in the builder, whatever their system. 'Count' is taken
  // here, so the skill form above is named SkillAcquisitionCount and only its display is 'Count';
  // with equal names the later row would replace the earlier one.
  addSystem(seed, 'Behavior Forms of Measure', `${codes}/ABA/Behavior-Forms-Of-Measure`, [
    { name: 'Count' },
    { name: 'Duration' },
    { name: 'Rate' },
    { name: 'Abc', display: 'ABC Observation' },
  ]);
  addSystem(seed, 'Intervention Techniques', `${codes}/ABA/Skill-Target-Intervention-Techniques`, [
    { name: 'Modeling' },
    { name: 'Reinforcement' },
  ]);
  addSystem(seed, 'Goal Priority', GOAL_PRIORITY_SYSTEM, [
    { name: 'high-priority', display: 'High' },
    { name: 'low-priority', display: 'Low' },
  ]);

  // The section in the name keeps equal labels apart: 'Other' becomes abc-antecedent-Other and
  // abc-consequence-Other, while the code stays 'Other' in both. The sequence starts at 1, so
  // 'Transition' gets 2.
  const options = (section: string, labels: string[]) =>
    labels.map((display, index) => ({
      name: `abc-${section}-${display}`,
      code: display,
      display,
      sequence: index + 1,
    }));
  addSystem(
    seed,
    'Antecedent',
    `${abc}/antecedent`,
    options('antecedent', ['Demand', 'Transition', 'Other']),
  );
  addSystem(
    seed,
    'Consequence',
    `${abc}/consequence`,
    options('consequence', ['Redirected', 'Item removed', 'Other']),
  );
  addSystem(seed, 'Setting', `${abc}/setting`, options('setting', ['Home', 'Classroom']));
}

/**
 * Fields left out of `more` stay undefined, and addWithId skips undefined values, so a concept
 * without a system or sequence simply lacks those columns.
 */
export function addConcept(
  seed: SeedBuilder,
  name: string,
  more: Partial<SystemConcept> & { system?: string } = {},
): void {
  const code = more.code ?? name;
  seed.add('msemr_codeableconcept', name, {
    msemr_code: code,
    msemr_name: more.display ?? code,
    msemr_text: more.display ?? code,
    kvtemr_system: more.system,
    kvt_sequence: more.sequence,
  });
}

function addSystem(seed: SeedBuilder, title: string, url: string, concepts: SystemConcept[]): void {
  // The prefix keeps a system's row name apart from those of concepts, which go through the same
  // name lookup.
  const system = `system-${title}`;
  seed.add('kvtemr_codesystem', system, {
    kvtemr_name: title,
    kvtemr_title: title,
    kvtemr_url: url,
    kvtemr_status: 'Active',
  });
  for (const concept of concepts) {
    // The order matters: display defaults to code, so code must have its own default first.
    const { name, code = name, display = code, parent } = concept;
    addConcept(seed, name, { ...concept, system: url });
    // An entry without a parent gives undefined for both parent columns, which are then left out.
    // With one, 'Labeling' points at 'Communication/entry', the parent's entry in its system and
    // not its codeable concept.
    seed.add('kvtemr_codesystemconcept', entryOf(name), {
      kvtemr_code: code,
      kvtemr_name: display,
      kvtemr_display: display,
      kvtemr_codesystem_id: `@${system}`,
      kvtemr_parentcodesystemconcept_id: parent && `@${entryOf(parent)}`,
      kvtemr_parentcodesystemconcept_name: parent,
      kvt_codeableconcept_id: `@${name}`,
    });
  }
}
