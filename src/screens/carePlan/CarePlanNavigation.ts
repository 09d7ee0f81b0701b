import type { StackNavigationProp } from '@react-navigation/stack';
import type { StudentsParams } from '../../routes/routes';

/** Every screen of a care plan stands in the learners' stack. */
export type CarePlanNavigation = StackNavigationProp<StudentsParams>;
