// The data of a session: one observation for each target, with its trials or entries, and the note.

import type { Phase, Recording, Target } from './addTargets';
import { combineGuids, guidFromName } from './guids';
import type { SeedBuilder, SeedValues } from './SeedBuilder';

export interface RecordedSession {
  row: string;
  learner: string;
  provider: string;
  start: string;
  /** From 0 to 1: how well the learner did, so that charts show a course. */
  success: number;
}

const PHASE_CATEGORIES: Partial<Record<Phase, string>> = {
  baseline: 'Phase-Baseline',
  active: 'Phase-Active',
  maintenance: 'Phase-Maintenance',
};

const TRIALS = 5;

const NOTE =
  'The learner worked on communication and daily living. Praise followed every attempt, and breaks were offered when asked for.';

export function addNote(seed: SeedBuilder, session: RecordedSession): void {
  seed.add('msemr_observation', `${session.row}-note`, {
    ...commonValues(session),
    msemr_code_id: '@Obs-SessionNarrative',
    kvtemr_valuetext: NOTE,
  });
}

/**
 * Writes a tree of up to three levels: the observation, its components and, for a task analysis,
 * the steps under the component. Ids are derived downwards, the observation's from target and
 * session, the component's from the observation and the step's from the component, so a parent's
 * id must be known first.
 */
export function addObservation(seed: SeedBuilder, session: RecordedSession, target: Target): void {
  const data = recordedData(target.recording, session.success, target.steps);
  if (!data) return;
  const observationId = combineGuids(seed.id(target.row), seed.id(session.row));
  seed.addWithId('msemr_observation', observationId, {
    ...commonValues(session),
    kvt_target_id: `@${target.row}`,
    kvt_category_id: `@${PHASE_CATEGORIES[target.phase]}`,
    ...data.observation,
  });
  for (const [index, entry] of data.entries.entries()) {
    const componentId = guidFromName(`${observationId}/${index + 1}`);
    seed.addWithId('msemr_observationcomponent', componentId, {
      msemr_observation_id: observationId,
      kvt_sequence: index + 1,
      msemr_valuedatetime: session.start,
      statuscode: 'Completed',
      kvt_addedaftersession: false,
      ...entry,
    });
    // The test of the recording sits in the loop condition, so other forms of measure run no step.
    // Steps count from 1 to match the "-step-1" rows that addTarget creates. With success 0.8 and
    // 3 steps, round(2.4) = 2, so steps 1 and 2 get Yes and step 3 gets No.
    for (let step = 1; target.recording === 'taskAnalysis' && step <= target.steps; step += 1) {
      seed.addWithId('kvt_goaltargetobservation', guidFromName(`${componentId}/${step}`), {
        kvt_observationcomponent_id: componentId,
        kvt_goaltarget_id: `@${target.row}-step-${step}`,
        kvt_valuecodeableconcept_id:
          step <= independentSteps(session.success, target.steps) ? '@TA-Yes' : '@TA-No',
        kvt_datetime: session.start,
      });
    }
  }
}

const commonValues = ({ row, learner, provider, start }: RecordedSession): SeedValues => ({
  kvt_encounterservice_id: `@${row}`,
  msemr_subjecttypepatient_id: `@${learner}`,
  kvt_performer_id: `@${provider}`,
  msemr_status: 'final',
  msemr_effectivetypedatetime: start,
});

/**
 * Used for the ratio as well as for the single steps, so that both agree.
 */
const independentSteps = (success: number, steps: number) => Math.round(success * steps);

interface RecordedData {
  observation: SeedValues;
  entries: SeedValues[];
}

/**
 * Turns one success figure into data that fit together, so that the sums on the observation match
 * its entries where it has them. For success 0.8, correct is 4 of 5 and count is 2 + round(4.8) =
 * 7. Null means that nothing is recorded.
 */
function recordedData(recording: Recording, success: number, steps: number): RecordedData | null {
  const times = (count: number, entry: (index: number) => SeedValues) =>
    Array.from({ length: count }, (_, i) => entry(i));
  const correct = Math.round(success * TRIALS);
  // Lies between 2 and 8 for a success from 0 to 1, so a ratio with it as denominator never has
  // zero there.
  const count = 2 + Math.round(success * 6);
  const ratio = (numerator: number, denominator: number): SeedValues => ({
    msemr_valuerationumeratorvalue: numerator,
    msemr_valueratiodenominatorvalue: denominator,
  });
  switch (recording) {
    case 'count':
      return {
        observation: { msemr_code_id: '@Obs-Count', msemr_valuetypequantityvalue: count },
        entries: times(count, () => ({})),
      };
    case 'totalDuration':
    case 'averageDuration': {
      const code = recording === 'totalDuration' ? '@Obs-TotalDuration' : '@Obs-AverageDuration';
      // With correct at 4 the three durations are 26, 31 and 36 seconds, which gives a total of 93
      // or an average of 31.
      const seconds = [0, 1, 2].map((index) => 10 + index * 5 + correct * 4);
      const total = seconds.reduce((sum, each) => sum + each, 0);
      return {
        observation: {
          msemr_code_id: code,
          msemr_valuetypequantityvalue: recording === 'totalDuration' ? total : total / seconds.length,
        },
        entries: seconds.map((each) => ({ msemr_valuequantityvalue: each })),
      };
    }
    case 'trials':
      return {
        observation: { msemr_code_id: '@Obs-DTTGoal', ...ratio(correct, TRIALS) },
        entries: times(TRIALS, (index) => ({
          msemr_obscomponentcode_id: index < correct ? '@DTT-Yes' : '@DTT-No',
        })),
      };
    case 'promptedTrials':
      return {
        observation: { msemr_code_id: '@Obs-Prompt', ...ratio(correct, TRIALS) },
        entries: times(TRIALS, (index) => ({
          kvt_componentresponse_id: index < correct ? '@prompt-independent' : '@prompt-gesture',
          msemr_valuequantityvalue: index < correct ? 1 : 0,
        })),
      };
    case 'ratePerMinute': {
      // Two periods of 300 seconds hold count and count + 1 events. With count at 7 that makes 15
      // in 600 seconds, or 1.5 a minute, which is why the sum is divided by 10.
      const counted = count + (count + 1);
      return {
        observation: {
          msemr_code_id: '@Obs-RatePerMinute',
          ...ratio(600, counted),
          msemr_valuetypequantityvalue: counted / 10,
          msemr_valueboolean: false,
        },
        entries: times(2, (index) => ({
          msemr_valuerationumerator: 300,
          msemr_valuequantityvalue: count + index,
        })),
      };
    }
    // The 3,600 seconds fit because the recorded sessions in addSessions last one hour, so the
    // count is also the rate per hour.
    case 'sessionRate':
      return {
        observation: {
          msemr_code_id: '@Obs-RatePerHour',
          ...ratio(3_600, count),
          msemr_valuetypequantityvalue: count,
          msemr_valueboolean: true,
        },
        entries: [],
      };
    // The single empty entry is needed: addObservation hangs the step results on the component
    // made from it.
    case 'taskAnalysis':
      return {
        observation: {
          msemr_code_id: '@Obs-TaskAnalysis',
          ...ratio(independentSteps(success, steps), steps),
        },
        entries: [{}],
      };
    case 'abc':
      return null;
  }
}
