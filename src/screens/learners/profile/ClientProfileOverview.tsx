// Who the learner is, and who works with and pays for him or her, section by section. A section that has nothing to show is
// left out.
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Spinner } from '../../../components/display/Spinner';
import { usePalette } from '../../../components/hooks/usePalette';
import { ReadFailure } from '../../../components/lists/ReadFailure';
import type { AuthorizationSummary } from '../../../queries/learners/authorizations';
import { formatNamedCalendarDay } from '../../../services/sessions/editing/serviceUtilization';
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

export interface ProfileDetails {
  readonly fullName: string;
  readonly nickname: string | null;
  readonly formattedBirthDate: string | null;
  readonly gender: string | null;
  readonly school: string | null;
  readonly address: string | null;
}

export interface ClientProfileOverviewProps
  extends Pick<ProfileData, 'contacts' | 'careTeam' | 'authorization'> {
  readonly details: ProfileDetails;
  readonly servedFields: ServedProfileFields | null;
  /** Something could not be read: what is missing may exist. */
  readonly hasFailed: boolean;
  readonly onRetry: () => Promise<unknown>;
  readonly footer?: ReactNode;
}

const INCOMPLETE =
  'Parts of this profile could not be loaded. Allergies or other information may be missing here.';

export function ClientProfileOverview(props: ClientProfileOverviewProps) {
  const { details, contacts, authorization, servedFields, footer } = props;
  const { primary } = usePalette();
  const extra = (section: ExtraSection) => servedFields?.extra[section] ?? [];
  const careTeam = mergeCareTeam(props.careTeam, servedFields);
  const insurance = insuranceFields(authorization, servedFields);
  const period = authorizationPeriod(authorization);
  return (
    <View testID="client-profile-overview-sections" style={styles.sections}>
      {props.hasFailed ? <ReadFailure text={INCOMPLETE} onRetry={props.onRetry} /> : null}
      <ProfileSectionCard title="General Information">
        <ProfileFieldGrid fields={[...generalFields(details), ...extra('demographics')]} />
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

const hasValue = (fields: readonly ProfileField[]): boolean => fields.some(({ value }) => value);

const generalFields = (details: ProfileDetails): ProfileField[] => [
  profileField('Full name', details.fullName),
  profileField('Known as', details.nickname),
  profileField('Date of birth', details.formattedBirthDate),
  profileField('Gender', details.gender),
  profileField('School', details.school),
  profileField('Home', details.address, true),
];

function insuranceFields(
  authorization: AuthorizationSummary | null | undefined,
  served: ServedProfileFields | null,
): readonly ProfileField[] {
  const payer = profileField('Primary payer', served?.primaryPayer ?? authorization?.payerName ?? null);
  return served
    ? [payer, ...served.extra.insuranceCoverage]
    : [payer, profileField('Member ID', authorization?.memberId ?? null)];
}

function authorizationPeriod(authorization: AuthorizationSummary | null | undefined): string | null {
  const [start, end] = [authorization?.startDate, authorization?.endDate].map(
    (date) => date && formatNamedCalendarDay(date, 'MMM d, yyyy'),
  );
  if (start && end) return `${start} – ${end}`;
  if (start) return `From ${start}`;
  return end ? `Through ${end}` : null;
}

const styles = StyleSheet.create({ sections: { gap: SECTION_GAP } });
