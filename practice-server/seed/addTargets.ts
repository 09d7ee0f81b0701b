// What learners work on: targets of every form of measure in goals, and objectives of behaviours,
// each with the people who may record data, its phases and its configuration.

import { careTeamMembers } from './addLearner';
import { combineGuids } from './guids';
import type { SeedBuilder, SeedValues } from './SeedBuilder';

export type Phase = 'active' | 'baseline' | 'maintenance' | 'mastered' | 'onHold' | 'future';

/** How data of a target are recorded. */
export type Recording =
  | 'count'
  | 'totalDuration'
  | 'averageDuration'
  | 'ratePerMinute'
  | 'sessionRate'
  | 'trials'
  | 'promptedTrials'
  | 'taskAnalysis'
  | 'abc';

/**
 * Pairs of a measure and its values. The measure's name becomes part of the row name and the id in
 * addTarget, so a target can hold each measure once.
 */
type Details = readonly (readonly [measure: string, detail: SeedValues])[];

interface TargetForm {
  recording: Recording;
  details: Details;
  steps?: readonly string[];
}

/**
 * What addObservation needs to know of a target after its rows are written. Here steps is a
 * number, 0 for forms without steps.
 */
export interface Target {
  row: string;
  recording: Recording;
  phase: Phase;
  steps: number;
}

/**
 * The parameter has the column's name so that the shorthand builds the object: whole(5) gives {
 * kvtemr_detailinteger: 5 }.
 */
const whole = (kvtemr_detailinteger: number): SeedValues => ({ kvtemr_detailinteger });
const yes: SeedValues = { kvtemr_detailboolean: true };
const concept = (name: string): SeedValues => ({ kvtemr_detailcode_id: `@${name}` });

const HAND_WASHING = ['Turn on the water', 'Use soap', 'Rinse and dry'];

/**
 * The satisfies check tests the shape but keeps the keys, from which TargetFormName is derived.
 * The details have to agree with what recordedData produces: the rate form's Observation-Period of
 * 300 matches the 300 in both of its entries, and Duration-Type is 1 for the total and 0 for the
 * average.
 */
const TARGET_FORMS = {
  count: { recording: 'count', details: [['SkillAcquisitionCount', whole(5)]] },
  totalDuration: {
    recording: 'totalDuration',
    details: [
      ['SkillAcquisitionDuration', whole(60)],
      ['Duration-Type', whole(1)],
    ],
  },
  averageDuration: {
    recording: 'averageDuration',
    details: [
      ['SkillAcquisitionDuration', whole(30)],
      ['Duration-Type', whole(0)],
    ],
  },
  rate: {
    recording: 'ratePerMinute',
    details: [
      ['SkillAcquisitionRate', whole(2)],
      ['Rate-Period', whole(0)],
      ['Observation-Period', whole(300)],
    ],
  },
  sessionRate: {
    recording: 'sessionRate',
    details: [
      ['SkillAcquisitionRate', whole(2)],
      ['Rate-Period', whole(1)],
      ['Session-Duration', yes],
    ],
  },
  trials: { recording: 'trials', details: [['DTT', whole(80)]] },
  promptedTrials: {
    recording: 'promptedTrials',
    details: [
      ['DTT', whole(80)],
      ['Prompt-Fading', concept('Fading-Within-Trials')],
      ['Prompt-Strategy', concept('Most-To-Least')],
      ['Prompt-Delay', whole(3)],
    ],
  },
  taskAnalysis: {
    recording: 'taskAnalysis',
    details: [
      ['TaskAnalysis', whole(80)],
      ['TA-Chaining', whole(0)],
    ],
    steps: HAND_WASHING,
  },
  chainedTaskAnalysis: {
    recording: 'taskAnalysis',
    details: [
      ['TaskAnalysis', whole(80)],
      ['TA-Chaining', { ...whole(2), kvtemr_detailquantity: 1 }],
    ],
    steps: ['Open the drawer', 'Take a shirt', 'Put it on'],
  },
} satisfies Record<string, TargetForm>;

/**
 * Objectives share the Recording values of the skill targets, so recordedData serves both. The
 * first measure of a form has no value of its own; where there is a limit, it stands in the
 * Maximum measure.
 */
const OBJECTIVE_FORMS = {
  frequency: {
    recording: 'count',
    details: [
      ['Count', {}],
      ['Consecutive-Weeks', whole(2)],
      ['Maximum-Count', whole(3)],
    ],
  },
  duration: {
    recording: 'totalDuration',
    details: [
      ['Duration', {}],
      ['Consecutive-Weeks', whole(2)],
      ['Maximum-Duration', whole(60)],
      ['Duration-Type', whole(1)],
    ],
  },
  rate: {
    recording: 'sessionRate',
    details: [
      ['Rate', {}],
      ['Consecutive-Weeks', whole(2)],
      ['Maximum-Rate', whole(2)],
      ['Rate-Period', whole(1)],
      ['Session-Duration', yes],
    ],
  },
  abc: { recording: 'abc', details: [['Abc', {}]] },
} satisfies Record<string, TargetForm>;

/** The changes that lead to a phase: days from today, status and achievement. */
const PHASE_CHANGES: Record<
  Phase,
  readonly (readonly [day: number, status: string, achievement?: string])[]
> = {
  future: [[-120, 'Proposed']],
  baseline: [
    [-120, 'Proposed'],
    [-100, 'Accepted'],
  ],
  active: [
    [-120, 'Proposed'],
    [-100, 'Active'],
  ],
  maintenance: [
    [-120, 'Proposed'],
    [-100, 'Active'],
    [-30, 'Completed', 'Sustaining'],
  ],
  mastered: [
    [-120, 'Proposed'],
    [-100, 'Active'],
    [-10, 'Completed', 'Achieved'],
  ],
  onHold: [
    [-120, 'Proposed'],
    [-100, 'Active'],
    [-20, 'OnHold'],
  ],
};

/** Goals of the library that the learners' goals come from. */
const LIBRARY_GOALS: Record<string, string> = { communication: '@goal-naming', living: '@goal-washing' };

type TargetFormName = keyof typeof TARGET_FORMS;
/**
 * The key is joined to the learner to name the goal's row, so it must be unique across the three
 * lists below and differ from "communication" and "living", which name the care plans. Without a
 * phase the target is active.
 */
type TargetPlan = readonly [key: string, name: string, form: TargetFormName, phase?: Phase];

/**
 * Order matters here: the first entry is what a learner gets who is not complete, and the second
 * gets high priority.
 */
const COMMUNICATION: readonly TargetPlan[] = [
  ['count', 'Greets others', 'count'],
  ['trials', 'Names colors', 'trials'],
  ['prompted', 'Names animals', 'promptedTrials'],
  ['rate', 'Asks questions', 'rate'],
  ['session-rate', 'Answers questions', 'sessionRate'],
];
const DAILY_LIVING: readonly TargetPlan[] = [
  ['total-duration', 'Plays with others', 'totalDuration'],
  ['average-duration', 'Stays at the table', 'averageDuration'],
  ['steps', 'Washes hands', 'taskAnalysis'],
  ['chain', 'Puts on a shirt', 'chainedTaskAnalysis'],
];
const OTHER_PHASES: readonly TargetPlan[] = [
  ['baseline', 'Names shapes', 'trials', 'baseline'],
  ['maintenance', 'Names foods', 'trials', 'maintenance'],
  ['mastered', 'Waves goodbye', 'count', 'mastered'],
  ['on-hold', 'Names letters', 'trials', 'onHold'],
  ['future', 'Names numbers', 'trials', 'future'],
];

/** Adds the learner's goals, behaviours and what belongs to them; gives the targets that take data. */
export function addTargets(seed: SeedBuilder, learner: string, isComplete: boolean): Target[] {
  // A complete learner gets 10 communication targets, 4 of daily living and 4 objectives, 18 in
  // all. Another learner gets one of each, where slice(2, 3) picks "Washes hands".
  const communication = isComplete ? [...COMMUNICATION, ...OTHER_PHASES] : COMMUNICATION.slice(0, 1);
  const dailyLiving = isComplete ? DAILY_LIVING : DAILY_LIVING.slice(2, 3);
  const targets = [
    ...addGoal(seed, learner, 'communication', 'Names and asks for things', 'Labeling', communication),
    ...addGoal(seed, learner, 'living', 'Takes care of daily needs', 'Self-Care', dailyLiving),
    ...addBehaviour(seed, learner, isComplete ? ['frequency', 'duration', 'rate', 'abc'] : ['frequency']),
  ];
  // Filters the result, not the rows: mastered, on-hold and future targets are already written,
  // but get no observations. Of a complete learner's 18 targets 15 remain, with abc among them,
  // for which addObservation writes nothing.
  return targets.filter(({ phase }) => ['active', 'baseline', 'maintenance'].includes(phase));
}

function addGoal(
  seed: SeedBuilder,
  learner: string,
  key: string,
  title: string,
  category: string,
  plans: readonly TargetPlan[],
): Target[] {
  const goal = `${learner}-${key}`;
  addCarePlan(seed, learner, goal, category, {
    msemr_title: title,
    kvt_goaldefinition_id: LIBRARY_GOALS[key],
  });
  return plans.map(([targetKey, name, formName, phase = 'active'], index) => {
    const form: TargetForm = TARGET_FORMS[formName];
    // Builds a new list, so the shared form stays unchanged. The techniques are stored as text, so
    // their ids are written out and joined by a comma instead of being given as "@" references.
    const details: Details = [
      ...form.details,
      ['Consecutive-Sessions', whole(3)],
      [
        'Intervention-Techniques',
        { kvtemr_detailtext: `${seed.id('Modeling')},${seed.id('Reinforcement')}` },
      ],
    ];
    // In the full lists this picks "Names colors" and "Stays at the table". A goal with a single
    // plan has no target of high priority.
    const priority = index === 1 ? 'high-priority' : 'low-priority';
    return addTarget(seed, goal, {
      row: `${learner}-${targetKey}`,
      name,
      phase,
      priority,
      form: { ...form, details },
    });
  });
}

/**
 * Rows carry the behaviour's name, as in "mia-throwing-rate", so the objective does not collide
 * with the skill target "mia-rate". The forms go to addTarget as they are, without the sessions
 * and techniques that addGoal appends.
 */
function addBehaviour(seed: SeedBuilder, learner: string, forms: (keyof typeof OBJECTIVE_FORMS)[]): Target[] {
  const names = {
    frequency: 'Reduce Frequency',
    duration: 'Reduce Duration',
    rate: 'Reduce Rate',
    abc: 'ABC Observation',
  };
  const behaviour = `${learner}-throwing`;
  addCarePlan(seed, learner, behaviour, 'Disruption', {
    msemr_title: 'Throwing things',
    kvt_topography: 'Throws an object that is not meant to be thrown.',
    kvt_antecedentintervention: 'Announce changes two minutes before.',
    kvt_consequentialintervention: 'Offer a choice and praise it.',
  });
  return forms.map((form) =>
    addTarget(seed, behaviour, {
      row: `${behaviour}-${form}`,
      name: names[form],
      phase: 'active',
      priority: 'low-priority',
      form: OBJECTIVE_FORMS[form],
    }),
  );
}

function addCarePlan(
  seed: SeedBuilder,
  learner: string,
  row: string,
  category: string,
  values: SeedValues,
): void {
  seed.add('msemr_careplan', row, {
    msemr_planintent: 'Plan',
    msemr_patientidentifier_id: `@${learner}`,
    msemr_episodeofcare_id: `@${learner}-episode`,
    ...values,
  });
  seed.add('msemr_careplancategory', `${row}-category`, {
    msemr_careplan_id: `@${row}`,
    msemr_plancategoryidentifier_id: `@${category}`,
  });
}

interface TargetRow {
  row: string;
  name: string;
  phase: Phase;
  priority: string;
  form: TargetForm;
}

/**
 * Writes a target with what hangs on it: the care team, the goal, its link to the care plan, its
 * history, measures and steps. Skill targets and objectives of behaviours both come through here.
 * The "role-…" rows that the participants refer to come from addPractice.
 */
export function addTarget(
  seed: SeedBuilder,
  carePlan: string,
  { row, name, phase, priority, form }: TargetRow,
): Target {
  seed.add('msemr_careteam', `${row}-team`, {});
  for (const member of careTeamMembers(seed)) {
    seed.add('msemr_careteamparticipant', `${row}-team-${member}`, {
      msemr_careteam_id: `@${row}-team`,
      msemr_memberpractioner_id: `@${member}`,
      kvtemr_memberpractitionerrole_id: `@role-${member}`,
    });
  }
  const changes = PHASE_CHANGES[phase];
  // The last change is the present state, so the goal and its history cannot disagree: for
  // maintenance that is Completed with Sustaining. The ?? [] covers an empty list, which would
  // leave status undefined.
  const [, status, achievement] = changes[changes.length - 1] ?? [];
  seed.add('msemr_goal', row, {
    msemr_name: name,
    kvt_instructions: 'Keep the pace calm and praise every attempt.',
    kvt_discriminativestimulus: name === 'Names colors' ? 'What color is it?' : undefined,
    kvt_minimumtrials: 3,
    kvt_expectedtrials: 5,
    kvt_careteam_id: `@${row}-team`,
    kvtemr_lifecyclestatus: status,
    kvtemr_achievementstatus_id: achievement && `@${achievement}`,
    msemr_goalpriority_id: `@${priority}`,
    msemr_goalpriority_name: priority === 'high-priority' ? 'High' : undefined,
  });
  seed.add('msemr_careplangoal', `${row}-link`, {
    msemr_careplan_id: `@${carePlan}`,
    kvtemr_goal_id: `@${row}`,
  });
  for (const [index, [day, changedTo, reached]] of changes.entries()) {
    seed.add('kvt_goallifecycleactivity', `${row}-phase-${index + 1}`, {
      kvt_goal_id: `@${row}`,
      kvt_lifecyclestatus: changedTo,
      kvt_achievementstatus_id: reached && `@${reached}`,
      kvt_changedon: seed.at(day, '08:00'),
      kvt_changedby_id: '@supervisor',
    });
  }
  for (const [measure, detail] of form.details) {
    // The id combines goal and measure, so it has to be tied to the row name before the row is
    // added under that name.
    seed.reserve(`${row}-${measure}`, combineGuids(seed.id(row), seed.id(measure)));
    seed.add('kvtemr_goaltarget', `${row}-${measure}`, {
      kvtemr_goalid_id: `@${row}`,
      kvtemr_measure_id: `@${measure}`,
      ...detail,
    });
  }
  // Steps go into the same table as the measures but share the one measure STEP, so an id combined
  // from goal and measure would be the same for all steps of a target. Their row names differ by a
  // number from 1, which addObservation counts on.
  const steps = form.steps ?? [];
  for (const [index, text] of steps.entries()) {
    seed.add('kvtemr_goaltarget', `${row}-step-${index + 1}`, {
      kvtemr_goalid_id: `@${row}`,
      kvtemr_measure_id: '@STEP',
      kvtemr_detailtext: text,
      kvt_sequence: index + 1,
    });
  }
  return { row, recording: form.recording, phase, steps: steps.length };
}
