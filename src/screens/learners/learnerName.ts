// How a learner is named in lists.
import { formatBirthDate } from '../../ground/dates/formatDates';
import type { StudentListItem } from '../../stores/useStudentsStore';

type LearnerNames = Pick<StudentListItem, 'firstName' | 'lastName' | 'fullName'>;

export const learnerDisplayName = ({ fullName, firstName, lastName }: LearnerNames): string =>
  fullName || `${firstName ?? ''} ${lastName ?? ''}`.trim();

/** Where two learners have the same name; null where the name is enough. */
export const namesakeText = ({
  namesakeBirthdate,
}: Pick<StudentListItem, 'namesakeBirthdate'>): string | null =>
  namesakeBirthdate ? `Born ${formatBirthDate(namesakeBirthdate)}` : null;

export const learnerInitials = ({ firstName, lastName }: LearnerNames): string =>
  [firstName, lastName]
    .map((name) => [...(name ?? '')][0] ?? '')
    .join('')
    .toUpperCase() || '?';
