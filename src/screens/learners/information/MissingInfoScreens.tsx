// The pages for information that the organization's records don't hold.
import { type RouteProp, useNavigation, useRoute } from '@react-navigation/native';
import { usePalette } from '../../../components/hooks/usePalette';
import type { StudentsParams } from '../../../routes/routes';
import { useStudent } from '../useStudent';
import { LearnerInfoPlaceholder } from './LearnerInfoPlaceholder';

/** For callers outside this program. */
export function AcademicInfoScreen() {
  // `usePalette` is a hook though it is called inside the JSX. It runs at each render without a
  // condition, so the order of hooks holds; putting the element behind a condition would break
  // that.
  return (
    <MissingInfo
      title="Academic Info"
      emptyIcon="school-outline"
      emptyTint={usePalette().primary}
      emptyTitle="No Academic Information"
      emptyText="No academic information is available for this student."
    />
  );
}

/** For callers outside this program. */
export function MedicalInfoScreen() {
  return (
    <MissingInfo
      title="Medical Info"
      emptyIcon="medkit-outline"
      emptyTint={usePalette().error}
      emptyTitle="No Medical Information"
      emptyText="No medical information is available for this student."
    />
  );
}

interface MissingInfoProps {
  readonly title: string;
  readonly emptyIcon: string;
  readonly emptyTint: string;
  readonly emptyTitle: string;
  readonly emptyText: string;
}

/**
 * Reads the learner although nothing about them is shown, so that "no information" is said just of
 * a learner who was found, and not after a failed read or for an unknown id.
 */
function MissingInfo(props: MissingInfoProps) {
  // One component serves both routes, whose parameters both carry `patientId`.
  const { patientId } = useRoute<RouteProp<StudentsParams, 'AcademicInfo' | 'MedicalInfo'>>().params;
  const navigation = useNavigation();
  const palette = usePalette();
  const { patient, isLoading, hasFailed, reload } = useStudent(patientId);
  // A learner at hand comes first: with one, the answer is 'empty' even if `hasFailed` is set.
  // Without one, `hasFailed` tells 'failed' from 'notFound'. `isLoading` overrides all of this
  // below.
  const answer = patient ? 'empty' : hasFailed ? 'failed' : 'notFound';
  return (
    <LearnerInfoPlaceholder
      {...props}
      theme={palette}
      onBack={navigation.goBack}
      onRetry={reload}
      variant={isLoading ? 'loading' : answer}
    />
  );
}
