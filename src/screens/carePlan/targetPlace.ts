import type { StudentsParams } from '../../routes/routes';

type PlaceParams = Pick<StudentsParams['Targets'], 'goalId' | 'carePlanId' | 'comingFrom'>;

/** Where new targets go, as an id: the goal from whose details they are added, else the learner. */
export const targetPlace = ({ goalId, carePlanId, comingFrom }: PlaceParams): string =>
  (comingFrom === 'GoalDetails' && goalId) || carePlanId;
