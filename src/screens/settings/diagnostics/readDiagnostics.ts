// The facts that support asks for. Secrets show no more than their last characters.
import { DB_NAME } from '../../../config/constants';
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { DB_SCHEMA_VERSION } from '../../../database/migrations/MIGRATIONS';
import { getEnvironmentName } from '../../../ground/environment/environments';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { useSyncStore } from '../../../stores/useSyncStore';

export interface DiagnosticFact {
  readonly label: string;
  readonly value: string;
  /** Can be handed to another app. */
  readonly isShareable?: boolean;
}

/**
 * These appear at the end of the list in this order, with the raw storage key as their label and
 * the stored value unmasked.
 */
const PREFERENCES = [
  STORAGE_KEYS.USER_EMAIL,
  STORAGE_KEYS.PRACTITIONER_ROLE_ID,
  STORAGE_KEYS.ORGANIZATION_ID,
  STORAGE_KEYS.HAS_COMPLETED_INITIAL_SYNC,
  STORAGE_KEYS.APP_VERSION,
];
const SHOWN_CHARACTERS = 4;
/**
 * A token has to be longer than this before any of it is shown, so at least five characters stay
 * hidden.
 */
const LONGEST_HIDDEN = 8;

export async function readDiagnostics(): Promise<DiagnosticFact[]> {
  // Reads the store once, without subscribing. The sync state and the preferences are taken before
  // the wait for the token, so they describe the moment the read began.
  const { status, lastSyncTimestamp, pendingChanges } = useSyncStore.getState();
  // An unset key gets an empty value here and is filtered out at the end, so it leaves no blank
  // row.
  const preferences = PREFERENCES.map((key) => ({
    label: key,
    value: preferencesStorage.getString(key) ?? '',
  }));
  return [
    { label: 'Environment', value: getEnvironmentName() },
    { label: 'Database', value: DB_NAME },
    { label: 'Schema Version', value: String(DB_SCHEMA_VERSION) },
    { label: 'Sync Status', value: status },
    { label: 'Last Sync', value: lastSyncTimestamp ?? 'Never' },
    { label: 'Pending Changes', value: String(pendingChanges) },
    {
      label: 'Auth Token',
      value: maskToken(await secureStorage.get(STORAGE_KEYS.AUTH_TOKEN)),
      isShareable: true,
    },
    ...preferences.filter(({ value }) => value !== ''),
  ];
}

/**
 * A token of 12 characters gives four dots and its last 4 characters; one of 8 gives the dots
 * alone. The number of dots is fixed, so it does not tell the length.
 */
function maskToken(token: string | null): string {
  if (token === null) return '(none)';
  return `••••${token.length > LONGEST_HIDDEN ? token.slice(-SHOWN_CHARACTERS) : ''}`;
}
