// Who the learner is, and who works with and pays for him or her, section by section. A section that has nothing to show is
// left out.
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Spinner } from '../../../components/display/Spinner';
import { usePalette } from '../../../components/hooks/usePalette';
import { ReadFailure } from '../../../components/lists/ReadFailure';
import { formatBirthDate } from '../../../ground/dates/formatDates';
import type { AuthorizationSummary } from '../../../queries/learners/authorizations';
import { formatNamedCalendarDay } from '../../../services/sessions/editing/serviceUtilization';
import type { StudentRecord } from '../../../stores/useStudentsStore';
import { CareTeamList } from './CareTeamList';
import { ContactList } from './ContactList';
import { mergeCareTeam } from './careTeamEntries';
import { SECTION_GAP } from './deviceClass';
import { ProfileFieldGrid } from './ProfileFieldGrid';
import { ProfileSectionCard } from './ProfileSectionCard';
import {
  type ExtraSection,
  type ProfileField,
  profileField,
  type ServedProfileFields,
} from './servedProfile';
import type { ProfileData } from './useProfileData';

/**
 * Takes the names `contacts`, `careTeam` and `authorization` from the hook's own result type, so a
 * changed type there shows up here when compiling.
 */
export interface ClientProfileOverviewProps
  extends Pick<ProfileData, 'contacts' | 'careTeam' | 'authorization'> {
  /** Null until it is read. */
  readonly patient: StudentRecord | null;
  /**
   * Shown as "Full name", but only once `patient` is there, as the general fields are built from
   * both together.
   */
  readonly learnerName: string;
  /**
   * While null, the insurance section falls back to the payer and member ID of the authorization,
   * and the care team to the members on this device.
   */
  readonly servedFields: ServedProfileFields | null;
  /** Something could not be read: what is missing may exist. */
  readonly hasFailed: boolean;
  /**
   * Handed to the failure notice, which stands above the sections only while `hasFailed` is true.
   */
  readonly onRetry: () => Promise<unknown>;
  /**
   * Comes after the last section, whichever sections were left out.
   */
  readonly footer?: ReactNode;
}

/**
 * Names allergies because a missing allergy line could be taken to mean that the learner has none.
 * The notice is added above what was read and doesn't replace it.
 */
const INCOMPLETE =
  'Parts of this profile could not be loaded. Allergies or other information may be missing here.';

/**
 * Keeps no state: everything is worked out from the props at each render. A section's condition
 * looks at the same data that its body draws, so both must be changed together, or a title will
 * stand over an empty card.
 */
export function ClientProfileOverview(props: ClientProfileOverviewProps) {
  const { patient, contacts, authorization, servedFields, footer } = props;
  const { primary } = usePalette();
  // An empty list stands in for missing fields, so the sections below can spread and test the
  // result without a null check.
  const extra = (section: ExtraSection) => servedFields?.extra[section] ?? [];
  const careTeam = mergeCareTeam(props.careTeam, servedFields);
  // Worked out before the markup since both the condition and the grid of the insurance card need
  // the same list.
  const insurance = insuranceFields(authorization, servedFields);
  // Null for an authorization that is still being read as well as for one without dates. The card
  // therefore tests `undefined` by itself: that shows the spinner, while null with no further
  // fields leaves the card out.
  const period = authorizationPeriod(authorization);
  return (
    <View testID="client-profile-overview-sections" style={styles.sections}>
      {props.hasFailed ? <ReadFailure text={INCOMPLETE} onRetry={props.onRetry} /> : null}
      <ProfileSectionCard title="General Information">
        <ProfileFieldGrid
          fields={[...(patient ? generalFields(patient, props.learnerName) : []), ...extra('demographics')]}
        />
      </ProfileSectionCard>
      {contacts.length > 0 || hasValue(extra('parentGuardian')) ? (
        <ProfileSectionCard title="Parent / Guardian">
          <ContactList contacts={contacts} primaryContactName={servedFields?.primaryContactName ?? null} />
          <ProfileFieldGrid fields={extra('parentGuardian')} />
        </ProfileSectionCard>
      ) : null}
      {servedFields && hasValue(servedFields.clinical) ? (
        <ProfileSectionCard title="Clinical">
          <ProfileFieldGrid fields={servedFields.clinical} />
        </ProfileSectionCard>
      ) : null}
      {careTeam.length > 0 || hasValue(extra('careTeam')) ? (
        <ProfileSectionCard title="Care Team">
          <CareTeamList entries={careTeam} />
          <ProfileFieldGrid fields={extra('careTeam')} />
        </ProfileSectionCard>
      ) : null}
      {hasValue(insurance) ? (
        <ProfileSectionCard title="Insurance Coverage">
          <ProfileFieldGrid fields={insurance} />
        </ProfileSectionCard>
      ) : null}
      {authorization === undefined || period || hasValue(extra('authorization')) ? (
        <ProfileSectionCard title="Authorization">
          {authorization === undefined ? (
            <Spinner size="small" color={primary} />
          ) : (
            <ProfileFieldGrid
              fields={[profileField('Authorization period', period, true), ...extra('authorization')]}
            />
          )}
        </ProfileSectionCard>
      ) : null}
      {servedFields?.otherSections.map(({ key, title, fields }) => (
        <ProfileSectionCard key={key} title={title}>
          <ProfileFieldGrid fields={fields} />
        </ProfileSectionCard>
      ))}
      {footer}
    </View>
  );
}

/**
 * Must agree with the filter in `ProfileFieldGrid`, which also drops null and empty text. A payer
 * and a member ID that are both null make a list of two fields, yet the answer is false and the
 * card is left out.
 */
const hasValue = (fields: readonly ProfileField[]): boolean => fields.some(({ value }) => value);

/**
 * Missing values are passed on as they are, as the grid drops them. The address always gets a
 * whole row; the other fields get one only when their text is long.
 */
const generalFields = (patient: StudentRecord, learnerName: string): ProfileField[] => [
  profileField('Full name', learnerName),
  profileField('Known as', patient.nickname),
  profileField('Date of birth', patient.birthdate && formatBirthDate(patient.birthdate, 'MMM d, yyyy')),
  profileField('Gender', genderText(patient.gender)),
  profileField('School', patient.school),
  profileField('Home', patient.address, true),
];

/** A number is a code that nobody can read. */
function genderText(gender: string | null): string | null {
  // Null becomes empty text here; without `??` it would turn into the word "null" and be shown.
  const text = String(gender ?? '').trim();
  // "Female" gives NaN and is shown; "2" gives a number and becomes null, so the field disappears.
  return text && Number.isNaN(Number(text)) ? text : null;
}

/**
 * The payer that the agency's fields name goes before the one on the authorization. The
 * authorization's member ID is used only when there are no served fields at all; otherwise the
 * further insurance fields take its place, even if there are none.
 */
function insuranceFields(
  authorization: AuthorizationSummary | null | undefined,
  served: ServedProfileFields | null,
): readonly ProfileField[] {
  const payer = profileField('Primary payer', served?.primaryPayer ?? authorization?.payerName ?? null);
  return served
    ? [payer, ...served.extra.insuranceCoverage]
    : [payer, profileField('Member ID', authorization?.memberId ?? null)];
}

/**
 * A null or undefined authorization gives two missing dates and so null. With one date the text
 * says which end is open: "From" for a start alone, "Through" for an end alone.
 */
function authorizationPeriod(authorization: AuthorizationSummary | null | undefined): string | null {
  // A missing date stays in its position unformatted, so the pair still unpacks as start and end.
  const [start, end] = [authorization?.startDate, authorization?.endDate].map(
    (date) => date && formatNamedCalendarDay(date, 'MMM d, yyyy'),
  );
  if (start && end) return `${start} – ${end}`;
  if (start) return `From ${start}`;
  return end ? `Through ${end}` : null;
}

/**
 * `gap` counts only children that are rendered, so a section left out leaves no double space
 * behind.
 */
const styles = StyleSheet.create({ sections: { gap: SECTION_GAP } });
