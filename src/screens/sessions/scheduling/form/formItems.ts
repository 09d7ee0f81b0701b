// What can be chosen in the form. A stored session gives these too, with less in them than the lists have.
import type { ScheduledLearner } from '../../../../queries/learners/learners';
import type { SessionLocation } from '../../../../queries/learners/locations';
import type { LearnerService } from '../../../../queries/learners/services';

export type FormLearner = Pick<ScheduledLearner, 'id' | 'name'> &
  Partial<Pick<ScheduledLearner, 'firstName' | 'lastName' | 'namesakeBirthdate'>> & {
    readonly episodeOfCareId?: string | null;
  };

/** `id` is the planned activity. */
export type ServicePickerItem = Pick<LearnerService, 'id' | 'name'> &
  Partial<Omit<LearnerService, 'id' | 'name'>>;

export type FormLocation = Pick<SessionLocation, 'id' | 'name'> & Partial<SessionLocation>;
