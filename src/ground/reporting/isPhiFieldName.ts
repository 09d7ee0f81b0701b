// Recognises the names of fields that hold patient data, so that lists of fields are forwarded without them.

/** In normalized form. Every normalized name that begins with "patient" counts as well. */
export const PHI_FIELD_NAMES: ReadonlySet<string> = new Set([
  'patientid',
  'patientname',
  'careplanid',
  'contactid',
  'firstname',
  'lastname',
  'fullname',
  'displayname',
  'learnername',
  'studentname',
  'clientname',
  'dob',
  'dateofbirth',
  'birthdate',
  'address',
  'email',
  'phone',
  'phonenumber',
  'ssn',
  'mrn',
]);

export function normalizeFieldName(name: string): string {
  return name.toLowerCase().replace(/[_\-\s.]/g, '');
}

export function isPhiFieldName(name: string): boolean {
  const normalized = normalizeFieldName(name);
  return PHI_FIELD_NAMES.has(normalized) || normalized.startsWith('patient');
}

/** The fields less those that hold patient data. */
export function withoutPhiFields<T>(fields: Readonly<Record<string, T>>): Record<string, T> {
  return Object.fromEntries(Object.entries(fields).filter(([name]) => !isPhiFieldName(name)));
}
