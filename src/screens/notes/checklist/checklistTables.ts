// The activities that a clinician ticks off in a note that is not about direct treatment, as they are built in.
// "{learner}" stands for the learner, "{trainee}" for whoever is trained.
import type { AutoPopulatedSection } from '../../../services/notes/NdtAutoPopulationService';
import type { NoteTemplateType } from '../../../services/notes/template/noteTemplateType';

export interface BuiltInItem {
  /**
   * Must be unique within a checklist at all levels: edits find an item by it, and
   * AUTO_POPULATED_ITEM_KEYS ties the day's activity to it. Renaming one means changing that table
   * too.
   */
  readonly id: string;
  /**
   * May hold both tokens, which buildChecklist fills in.
   */
  readonly label: string;
  /**
   * Filled like the label and carried beside it on the checklist item, for wording that differs
   * from what is ticked.
   */
  readonly narrativeLabel?: string;
  /**
   * What a configured template calls the item, where its options would not match the label. Needed
   * for labels with "{trainee}", since the options are not compared by that token. It is matched
   * as written here, apart from the learner's name.
   */
  readonly configLabel?: string;
  /** Placeholder of the row in which others are added. */
  readonly other?: string;
  /** Placeholder of the text box under the item. */
  readonly detail?: string;
  /**
   * Becomes `childrenNarrativeStyle: 'sentence'` on the checklist item.
   */
  readonly childrenInSentence?: true;
  readonly preserveChildCase?: true;
  /**
   * Built by the same function as the item itself, so the nesting may go to any depth.
   */
  readonly children?: readonly BuiltInItem[];
}

const IN_SENTENCES = 'Describe in complete sentences.';
const MORE_DETAIL = 'More detail? Add it here.';

/**
 * Pairs of a label and, where it differs, a narrative label. The order counts, because the letter
 * in a step's id comes from its position: putting a new step first would shift the ids of the
 * others.
 */
const TRAINING_STEPS = [
  ['Modeled intervention techniques'],
  ['Retrained data collection procedures'],
  ['Reviewed instructions and interventions', 'Reviewed target instructions and interventions'],
  ['Provided reinforcing and constructive feedback'],
] as const;

/** "sup-10a" to "sup-10d" */
const trainingSteps = (parentId: string, hasNarrativeLabels: boolean): BuiltInItem[] =>
  TRAINING_STEPS.map(([label, narrativeLabel], index) => ({
    id: letteredId(parentId, index),
    label,
    ...(hasNarrativeLabels && narrativeLabel && { narrativeLabel }),
    detail: MORE_DETAIL,
  }));

/**
 * For children that are a mere tick, without a text box. 'Graphs', third under 'sup-11', gets the
 * id 'sup-11c'.
 */
const plainChildren = (parentId: string, labels: readonly string[]): BuiltInItem[] =>
  labels.map((label, index) => ({ id: letteredId(parentId, index), label }));

/**
 * Holds for up to eight children, index 0 to 7. Past the end `charAt` gives an empty string, so a
 * ninth child would get the very id of its parent, and an edit meant for it would change the
 * parent.
 */
function letteredId(parentId: string, index: number): string {
  return parentId + 'abcdefgh'.charAt(index);
}

/**
 * Numbers run on through the levels: 'sup-4' and 'sup-5' are children of 'sup-3', and the next top
 * item is 'sup-6'. Placeholders such as "No targets were added…" are true just for an empty list,
 * which works because the text box gives way once there are entries. If the list could not be
 * read, attachDayActivity replaces the text.
 */
const SUPERVISION: readonly BuiltInItem[] = [
  {
    id: 'sup-1',
    label: "Created targets in {learner}'s care plan",
    narrativeLabel: "Created new targets in {learner}'s care plan",
    other: 'List other targets.',
    detail: 'No targets were added to the care plan on the day of this session. List targets.',
  },
  {
    id: 'sup-2',
    label: "Created behaviors in {learner}'s care plan",
    narrativeLabel: "Created new behavior reduction objectives in {learner}'s care plan",
    other: 'List other behaviors.',
    detail: 'No behaviors were added to the care plan on the day of this session. List behaviors.',
  },
  {
    id: 'sup-3',
    label: "Analyzed data in {learner}'s care plan",
    other: IN_SENTENCES,
    children: [
      {
        id: 'sup-4',
        label: "Made updates to {learner}'s care plan",
        other: 'List other updates.',
        detail:
          'No condition changes or phase updates were created on the day of this session. Describe updates and rationale.',
      },
      {
        id: 'sup-5',
        label: "Evaluated {learner}'s current progress",
        detail: 'Describe analysis and insights.',
      },
    ],
  },
  {
    id: 'sup-6',
    label: 'Observed and supported {learner} directly',
    other: IN_SENTENCES,
    children: [
      { id: 'sup-7', label: 'Probed skills', detail: 'Describe skills that were probed.' },
      {
        id: 'sup-8',
        label: 'Observed and supported skill acquisition',
        other: 'List other skills.',
        detail:
          'No data was collected on skill acquisition targets data on the day of this session. Describe skill levels.',
      },
      {
        id: 'sup-9',
        label: 'Observed and supported behavior reduction',
        other: 'List other behaviors.',
        detail:
          'No data was collected on behavior reduction objectives on the day of this session. Describe behavior levels.',
      },
    ],
  },
  {
    id: 'sup-10',
    label: 'Trained {trainee}',
    configLabel: 'Trained behavior technician',
    other: IN_SENTENCES,
    childrenInSentence: true,
    children: trainingSteps('sup-10', true),
  },
  {
    id: 'sup-11',
    label: 'Evaluated {trainee} documentation',
    configLabel: 'Evaluated behavior technician documentation',
    other: 'List other documentation.',
    childrenInSentence: true,
    children: plainChildren('sup-11', ['Session Notes', 'Data Collection', 'Graphs']),
  },
];

/**
 * Shares the training steps with supervision but without their narrative labels, so 'ft-1c' has
 * its label alone. None of these ids is in AUTO_POPULATED_ITEM_KEYS: the clinician writes the
 * details, and no activity of the day is filled in.
 */
const FAMILY_TRAINING: readonly BuiltInItem[] = [
  {
    id: 'ft-1',
    label: "Trained {learner}'s stakeholder",
    other: IN_SENTENCES,
    childrenInSentence: true,
    children: trainingSteps('ft-1', false),
  },
  {
    id: 'ft-2',
    label: "Reviewed targets in {learner}'s care plan",
    detail: 'List targets that were reviewed.',
  },
  {
    id: 'ft-3',
    label: 'Reviewed behavior intervention plans',
    detail: 'Describe intervention plans that were reviewed.',
  },
];

/**
 * The eight tools under 'asmt-1' use up the letters that letteredId has, from 'asmt-1a' to
 * 'asmt-1h'. They are names and abbreviations, hence `preserveChildCase`. 'asmt-3' and 'asmt-4'
 * take in the day's activity but have no `other`, so once they hold entries they show neither a
 * text box nor a row to add more. The ids under 'asmt-2' are written out by hand, since its
 * children have details and plainChildren gives none.
 */
const ASSESSMENT: readonly BuiltInItem[] = [
  {
    id: 'asmt-1',
    label: 'Administered assessment',
    other: 'List assessment tool.',
    childrenInSentence: true,
    preserveChildCase: true,
    children: plainChildren('asmt-1', [
      'VB-MAPP',
      'ABLLS',
      'AFLS',
      'Vineland',
      'EFL',
      'ATEC',
      'FAST',
      'QABF',
    ]),
  },
  {
    id: 'asmt-2',
    label: 'Observed {learner} to measure skill performance',
    other: IN_SENTENCES,
    childrenInSentence: true,
    children: [
      { id: 'asmt-2a', label: 'Probed skills', detail: 'Describe skills that were probed.' },
      {
        id: 'asmt-2b',
        label: 'Measured skill performance',
        detail:
          'You did not collect data on skill acquisition targets data on the day of this session. Describe skill levels.',
      },
      {
        id: 'asmt-2c',
        label: 'Collected data on maladaptive behaviors',
        detail: 'You did not collect data on behaviors on the day of this session. Describe behavior levels.',
      },
    ],
  },
  {
    id: 'asmt-3',
    label: 'Created targets based on assessment results',
    detail: 'No targets were added to the care plan on the day of this session. List targets.',
  },
  {
    id: 'asmt-4',
    label: 'Created behaviors based on assessment results',
    detail: 'No behaviors were added to the care plan on the day of this session. List behaviors.',
  },
  {
    id: 'asmt-5',
    label: 'Developed behavior intervention plans',
    detail: 'Describe behavior intervention plans.',
  },
  {
    id: 'asmt-6',
    label: 'Modified behavior intervention plans',
    detail: 'Describe modifications and rationale.',
  },
  { id: 'asmt-7', label: "Updated {learner}'s assessment report", detail: 'Describe updates.' },
  {
    id: 'asmt-8',
    label: 'Reviewed relevant records',
    other: 'List other records.',
    childrenInSentence: true,
    children: plainChildren('asmt-8', ['Diagnostic evaluations', 'IEPs', 'Previous assessment reports']),
  },
  {
    id: 'asmt-9',
    label: "Coordinated care with {learner}'s stakeholders",
    other: 'List other stakeholders.',
    childrenInSentence: true,
    children: plainChildren('asmt-9', ['Caregiver/parent', 'External providers']),
  },
];

/**
 * Partial, because not every template type needs a checklist. For a type without an entry
 * buildChecklist falls back to an empty list, and the options of a template are then left aside.
 */
export const BUILT_IN_ITEMS: Readonly<Partial<Record<NoteTemplateType, readonly BuiltInItem[]>>> = {
  supervision: SUPERVISION,
  familyTraining: FAMILY_TRAINING,
  assessment: ASSESSMENT,
};

/** The items under which the day's activity is listed. */
export const AUTO_POPULATED_ITEM_KEYS: Readonly<Record<string, AutoPopulatedSection>> = {
  'sup-1': 'createdSkillTargets',
  'sup-2': 'createdBehaviors',
  'sup-4': 'carePlanUpdates',
  'sup-8': 'observedTargets',
  'sup-9': 'observedBehaviors',
  'asmt-2b': 'observedTargets',
  'asmt-2c': 'observedBehaviors',
  'asmt-3': 'createdSkillTargets',
  'asmt-4': 'createdBehaviors',
};
