/*
 * Shows a learner's name, birth date with age, and contact details in three cards. The id comes
 * from the route, and `useStudent` turns it into the learner together with the state of the read.
 * Until there is a learner to show, the whole page is the placeholder, whose retry calls `reload`;
 * after that the cards are filled from that one object. Missing contact details are spelled out,
 * while a missing nickname or birth date leaves its field out.
 */
import { type RouteProp, useNavigation, useRoute } from '@react-navigation/native';
import { usePalette } from '../../../components/hooks/usePalette';
import { formatBirthDate, getAgeFromBirthDate } from '../../../ground/dates/formatDates';
import type { StudentsParams } from '../../../routes/routes';
import { useStudent } from '../useStudent';
import { InfoField } from './InfoField';
import { LearnerInfoCard, LearnerInfoPage } from './LearnerInfoPage';
import { LearnerInfoPlaceholder } from './LearnerInfoPlaceholder';

/**
 * Shared by the placeholder and the page, so the header keeps its title when loading ends.
 */
const TITLE = 'Personal Info';

/** For callers outside this program: here `ClientProfileOverview` shows it. */
export function PersonalInfoScreen() {
  const { patientId } = useRoute<RouteProp<StudentsParams, 'PersonalInfo'>>().params;
  const navigation = useNavigation();
  const palette = usePalette();
  const { patient, isLoading, hasFailed, reload } = useStudent(patientId);
  // Below this return `patient` is known to be set, which the destructuring relies on. A learner
  // already at hand is hidden too while `isLoading` is true.
  if (isLoading || !patient) {
    return (
      <LearnerInfoPlaceholder
        title={TITLE}
        theme={palette}
        onBack={navigation.goBack}
        onRetry={reload}
        variant={isLoading ? 'loading' : hasFailed ? 'failed' : 'notFound'}
      />
    );
  }
  // The parts of the name are the fallback for an empty `fullName`; filtering them first keeps a
  // lone last name free of a leading space. The nickname gets a field just when it differs from
  // the first name.
  const { firstName, lastName, nickname, birthdate } = patient;
  return (
    <LearnerInfoPage title={TITLE}>
      <LearnerInfoCard title="Name">
        <InfoField
          label="Full Name"
          value={patient.fullName || [firstName, lastName].filter(Boolean).join(' ')}
        />
        {nickname && nickname !== firstName ? <InfoField label="Preferred Name" value={nickname} /> : null}
      </LearnerInfoCard>
      <LearnerInfoCard title="Demographics">
        {birthdate ? <InfoField label="Date of Birth" value={birthDateText(birthdate)} /> : null}
      </LearnerInfoCard>
      <LearnerInfoCard title="Contact">
        <ContactField label="Address" value={patient.address} />
        <ContactField label="Phone" value={patient.phone} />
        <ContactField label="Email" value={patient.email} />
      </LearnerInfoCard>
    </LearnerInfoPage>
  );
}

/**
 * An empty string counts as missing, just like null: both give the dimmed "Not provided".
 */
function ContactField({ label, value }: { readonly label: string; readonly value: string | null }) {
  return <InfoField label={label} value={value || 'Not provided'} dimValue={!value} />;
}

/**
 * Compares with null instead of testing for truth, so an age of 0 is still shown. An age of 7 adds
 * "  (7 years old)" to the date; without an age the date stands alone.
 */
function birthDateText(birthdate: string): string {
  const age = getAgeFromBirthDate(birthdate);
  return `${formatBirthDate(birthdate)}${age === null ? '' : `  (${age} years old)`}`;
}
