// How a learner is named in lists.
import type { StudentListItem } from '../../stores/useStudentsStore';

type LearnerNames = Pick<StudentListItem, 'firstName' | 'lastName' | 'fullName'>;

export const learnerDisplayName = ({ fullName, firstName, lastName }: LearnerNames): string =>
  fullName || `${firstName ?? ''} ${lastName ?? ''}`.trim();

export const learnerInitials = ({ firstName, lastName }: LearnerNames): string =>
  [firstName, lastName]
    .map((name) => [...(name ?? '')][0] ?? '')
    .join('')
    .toUpperCase() || '?';
