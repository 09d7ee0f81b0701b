// The synthetic people who can sign in. Each has a contact row with the same e-mail address in
// every organisation that is listed.

export interface PracticeUser {
  key: string;
  sub: string;
  email: string;
  name: string;
  /** Shown on the sign-in page. */
  description: string;
  organisations: readonly string[];
  persona: 'Practitioner' | 'ClinicalAdmin';
  /** False for somebody who has to choose a PIN first. */
  hasDatabaseKey: boolean;
}

/** The four digits at the end of the database keys that exist from the start. */
export const PRACTICE_PIN = '1234';

export function practiceUsers(staffEmailDomain: string): PracticeUser[] {
  const user = (
    key: string,
    name: string,
    description: string,
    organisations: string[],
    more: Partial<PracticeUser> = {},
  ): PracticeUser => ({
    key,
    sub: `auth0|practice-${key}`,
    email: `${key}@practice.example`,
    name,
    description,
    organisations,
    persona: 'Practitioner',
    hasDatabaseKey: true,
    ...more,
  });
  return [
    user('clinician', 'Ada Moss', 'Behavior technician at North Practice', ['north']),
    user('supervisor', 'Sam Reyes', 'Supervisor (BCBA) at North Practice', ['north'], {
      persona: 'ClinicalAdmin',
    }),
    user('traveler', 'Dana Fox', 'Behavior technician at North Practice and South Practice', [
      'north',
      'south',
    ]),
    user('newcomer', 'Nia Cole', 'New at North Practice, without a database key yet', ['north'], {
      hasDatabaseKey: false,
    }),
    user('staff', 'Kit Doyle', 'Member of the support staff', ['north'], {
      email: `kit@${staffEmailDomain}`,
    }),
    user('visitor', 'Val Stone', 'Belongs to no organization', []),
  ];
}
