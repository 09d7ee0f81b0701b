// The token by which an organisation's checklist labels name the learner.
import { UNKNOWN_PATIENT_NAME } from '../../../config/constants';
import { givenNameFromDisplayName } from '../../../shared/text/personNames';

export const LEARNER_TOKEN = '{learner}';

export interface NamedLearnerSession {
  readonly patientName?: string | null;
  readonly patientFirstName?: string | null;
}

/**
 * A first name containing a comma is passed over, since it may hold a whole "Reed, Mia"; the
 * display name then supplies the given name.
 */
export function learnerFirstNameForNote({ patientName, patientFirstName }: NamedLearnerSession): string {
  const firstName = patientFirstName?.trim() ?? '';
  if (firstName && !firstName.includes(',')) return firstName;
  const displayName = patientName === UNKNOWN_PATIENT_NAME ? '' : patientName;
  return givenNameFromDisplayName(displayName) || 'the learner';
}

/**
 * The replacement is a function so that "$&" in a name goes in literally.
 */
export const fillLearnerToken = (text: string, name: string): string =>
  text.replaceAll(LEARNER_TOKEN, () => name);

/** Where the name stands as a word of its own. */
export function tokenizeLearnerName(text: string, name: string): string {
  // An empty pattern would match between characters and scatter tokens.
  if (!name) return text;
  const escaped = name.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&');
  // Letter and digit lookarounds spare "Miami" when the name is "Mia", and still match a name
  // ending in ")", where \b would fail.
  return text.replace(new RegExp(`(?<![\\p{L}\\p{N}])${escaped}(?![\\p{L}\\p{N}])`, 'gu'), LEARNER_TOKEN);
}
