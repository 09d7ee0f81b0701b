// Sorts the fields that an agency configured into the places where the profile shows them: a new one appears by itself, to be
// read only. What the learner's own record (`getStudentById`) already shows is left out.
import type {
  ClientProfileFieldValue,
  ClientProfileItem,
  ClientProfileSection,
} from '../../../queries/learners/clientProfileFields';

export interface ProfileField {
  readonly label: string;
  /**
   * Null or empty for a field with nothing to show, which the grid then drops.
   */
  readonly value: string | null;
  /** Takes a whole row. */
  readonly fullWidth: boolean;
}

/** The sections of the profile that take further fields. */
const EXTRA_SECTIONS = [
  'demographics',
  'parentGuardian',
  'careTeam',
  'insuranceCoverage',
  'authorization',
] as const;
/**
 * Derived from the list, so a key added there also becomes required in `extra` below.
 */
export type ExtraSection = (typeof EXTRA_SECTIONS)[number];

export interface ServedTeamMember {
  readonly name: string;
  readonly role: string | null;
}

export interface ServedProfileFields {
  readonly clinical: readonly ProfileField[];
  /**
   * The same text that the clinical fields show, given separately so that it can be had without
   * searching them by label.
   */
  readonly allergies: string | null;
  readonly supervisingBcba: string | null;
  /** Null unless a guardian is marked as the primary one. */
  readonly primaryContactName: string | null;
  /**
   * Null without a field for the team, empty when that field names nobody.
   */
  readonly team: readonly ServedTeamMember[] | null;
  readonly primaryPayer: string | null;
  readonly extra: Readonly<Record<ExtraSection, readonly ProfileField[]>>;
  readonly otherSections: readonly {
    readonly key: string;
    readonly title: string;
    readonly fields: readonly ProfileField[];
  }[];
}

/**
 * Applies to fields in whatever section they lie. A field without a system key is never in the set
 * and is therefore shown.
 */
const SHOWN_ELSEWHERE: ReadonlySet<string | null> = new Set([
  'firstName',
  'lastName',
  'knownAs',
  'dateOfBirth',
  'gender',
  'address',
  'guardianName',
  'guardianRelationship',
  'guardianPhone',
  'guardianEmail',
  'clinicalTeam',
  'supervisingBcba',
  'primaryCoverage',
  'authorizationDates',
]);

/**
 * Used only within the clinical section; elsewhere the agency's own name for a field stands.
 */
const CLINICAL_LABELS: Readonly<Record<string, string>> = {
  primaryDiagnosis: 'Primary diagnosis',
  additionalDiagnoses: 'Additional diagnoses',
  allergies: 'Allergies',
};
const DIAGNOSES: ReadonlySet<string | null> = new Set(['primaryDiagnosis', 'additionalDiagnoses']);

/**
 * A value of 28 characters still fits half a row, one of 29 gets a whole one.
 */
const HALF_WIDTH_MAX_LENGTH = 28;

/**
 * A `fullWidth` that is given decides, even when false. Only when it is left out do a line break
 * or the length of the value count.
 */
export function profileField(label: string, value: string | null, fullWidth?: boolean): ProfileField {
  const isLong = value !== null && (value.includes('\n') || value.length > HALF_WIDTH_MAX_LENGTH);
  return { label, value, fullWidth: fullWidth ?? isLong };
}

/**
 * Looks at the fields in two ways: by system key across all sections for single facts such as the
 * payer, and section by section for the lists to show.
 */
export function groupProfileFields(sections: readonly ClientProfileSection[]): ServedProfileFields {
  // If a key occurs twice, the last field wins. Fields without a key all fall on the same entry,
  // so look up only real keys here.
  const known = new Map(
    sections.flatMap(({ fields }) => fields.map((field) => [field.systemKey, field] as const)),
  );
  // Without a relationship field this is undefined, which counts as no primary guardian.
  const hasPrimaryGuardian = known.get('guardianRelationship')?.items.some(({ primary }) => primary === true);
  const shownFields = (section: ClientProfileSection, isClinical = false): ProfileField[] =>
    section.fields
      .filter(({ systemKey }) => !SHOWN_ELSEWHERE.has(systemKey))
      .flatMap((field) => {
        const value = shownValue(field);
        const label = (isClinical && CLINICAL_LABELS[field.systemKey ?? '']) || field.name;
        // `undefined` and not `false`: false would force half a row on long texts outside the
        // clinical section, while undefined leaves it to their length.
        return value ? [profileField(label, value, isClinical || undefined)] : [];
      });
  // Several sections with the same key are joined into one list, in their given order.
  const fieldsOf = (key: string) =>
    sections
      .filter(({ systemKey }) => systemKey === key)
      .flatMap((section) => shownFields(section, key === 'clinical'));
  // Sections for which this is false, those without a system key included, appear under their own
  // titles in `otherSections`, unless no field of theirs has a value.
  const hasOwnPlace = ({ systemKey }: ClientProfileSection) =>
    systemKey === 'clinical' || EXTRA_SECTIONS.some((key) => key === systemKey);
  return {
    clinical: fieldsOf('clinical'),
    allergies: shownValue(known.get('allergies')),
    supervisingBcba: shownValue(known.get('supervisingBcba')),
    primaryContactName: hasPrimaryGuardian ? (known.get('guardianName')?.displayText ?? null) : null,
    team: teamOf(known.get('clinicalTeam')),
    primaryPayer: known.get('primaryCoverage')?.displayText ?? null,
    extra: {
      demographics: fieldsOf('demographics'),
      parentGuardian: fieldsOf('parentGuardian'),
      careTeam: fieldsOf('careTeam'),
      insuranceCoverage: fieldsOf('insuranceCoverage'),
      authorization: fieldsOf('authorization'),
    },
    otherSections: sections
      .filter((section) => !hasOwnPlace(section))
      .map((section) => ({ key: section.id, title: section.name, fields: shownFields(section) }))
      .filter(({ fields }) => fields.length > 0),
  };
}

/**
 * The items go before the display text, one to a line. If none of them has text, the join gives an
 * empty string and `||` falls back to the display text, which may be null.
 */
function shownValue(field: ClientProfileFieldValue | undefined): string | null {
  if (!field) return null;
  const format = DIAGNOSES.has(field.systemKey)
    ? formatDiagnosis
    : ({ text }: ClientProfileItem) => textOf(text);
  return field.items.map(format).filter(Boolean).join('\n') || field.displayText;
}

/**
 * Name and code give "Autism (F84.0)"; one alone is shown as it is, and neither gives null, which
 * the caller filters out.
 */
function formatDiagnosis({ text, code }: ClientProfileItem): string | null {
  const [name, number] = [textOf(text), textOf(code)];
  return name && number ? `${name} (${number})` : (name ?? number);
}

/**
 * Reads the items only, as roles are found there. An item without a name is dropped; one without a
 * role is kept with null.
 */
function teamOf(field: ClientProfileFieldValue | undefined): ServedTeamMember[] | null {
  if (!field) return null;
  return field.items.flatMap(({ text, role }) => {
    const name = textOf(text);
    return name ? [{ name, role: textOf(role) }] : [];
  });
}

/**
 * Blank text and anything that isn't a string become null, so callers need to test for one kind of
 * nothing only.
 */
const textOf = (value: unknown): string | null => (typeof value === 'string' ? value.trim() || null : null);
