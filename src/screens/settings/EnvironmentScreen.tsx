// Lets staff choose which deployment of the platform the app talks to. A switch signs out of everything first, and doesn't
// happen while unsynced work can't be uploaded.
import { Alert, StyleSheet, Text } from 'react-native';
import { usePalette } from '../../components/hooks/usePalette';
import { settings } from '../../config/settings';
import { STORAGE_KEYS } from '../../config/storageKeys';
import {
  type BrevanApiEnvironment,
  getBrevanApiOrigin,
  IS_BREVAN_API_BASE_URL_FROM_ENV,
  isStaffEmail,
  setBrevanApiEnvironment,
} from '../../ground/environment/brevanApi';
import { errorMessage } from '../../ground/logger/errorMessage';
import { logger } from '../../ground/logger/logger';
import { preferencesStorage } from '../../ground/storage/preferencesStorage';
import { spacing, typography } from '../../ground/theme/themeTokens';
import { saveDesktopApiChoice } from '../../services/accounts/records/desktopApiChoice';
import { useAuthStore } from '../../stores/auth/useAuthStore';
import {
  BREVAN_API_ENVIRONMENT_LABELS,
  useBrevanApiEnvironment,
} from '../shell/banners/useBrevanApiEnvironment';
import { CardRow } from './CardRow';
import { SettingsCard } from './SettingsCard';
import { SettingsPage } from './SettingsPage';

/**
 * The rows appear in this order. "as const" keeps each key a literal, which lets it pass as a
 * BrevanApiEnvironment.
 */
const CHOICES = [
  { key: 'production', description: `${settings.webAppHosts.production}. Live customer data.` },
  { key: 'staging', description: `${settings.webAppHosts.staging}. Test data only.` },
] as const;

const log = logger.child('EnvironmentScreen');

export function EnvironmentScreen() {
  // The selector gives a plain boolean, so the screen renders again only when that answer changes,
  // not at every change in the auth store. Others than staff see the warning without the choice.
  const isStaff = useAuthStore((state) => isStaffEmail(state.userEmail));
  const palette = usePalette();
  return (
    <SettingsPage title="Environment">
      {isStaff ? <EnvironmentChoice /> : null}
      <SettingsCard>
        <Text style={[styles.note, { color: palette.text }]}>
          {
            '\u26A0\uFE0F Switching environments will clear all local data and require you to log in again and perform a full sync.'
          }
        </Text>
      </SettingsCard>
    </SettingsPage>
  );
}

/**
 * When the build's own configuration names an address, the rows stay visible but disabled, and a
 * line below says which address is in use.
 */
function EnvironmentChoice() {
  const active = useBrevanApiEnvironment();
  const palette = usePalette();
  return (
    <SettingsCard title="BREVAN ENVIRONMENT" role="radiogroup">
      {CHOICES.map(({ key, description }) => (
        <EnvironmentRow key={key} choice={key} description={description} isActive={key === active} />
      ))}
      {IS_BREVAN_API_BASE_URL_FROM_ENV ? (
        <Text style={[styles.note, { color: palette.textSecondary }]}>
          {`BREVAN_API_BASE_URL in .env points this build at ${getBrevanApiOrigin()} and overrides this setting.`}
        </Text>
      ) : null}
    </SettingsCard>
  );
}

interface EnvironmentRowProps {
  readonly choice: BrevanApiEnvironment;
  readonly description: string;
  readonly isActive: boolean;
}

/**
 * The active row shows a tick and the other passes null, not undefined: with undefined, CardRow
 * would draw a chevron, as it does for a pressable row that leads somewhere.
 */
function EnvironmentRow({ choice, description, isActive }: EnvironmentRowProps) {
  const palette = usePalette();
  const label = BREVAN_API_ENVIRONMENT_LABELS[choice];
  return (
    <CardRow
      icon="server-outline"
      accessibilityRole="radio"
      accessibilityLabel={label}
      accessibilityHint={isActive ? 'Currently selected' : 'Double tap to switch environment'}
      accessibilityState={{ selected: isActive, disabled: IS_BREVAN_API_BASE_URL_FROM_ENV }}
      disabled={IS_BREVAN_API_BASE_URL_FROM_ENV}
      trailing={
        isActive ? <Text style={[typography.headline, { color: palette.primaryTextStrong }]}>✓</Text> : null
      }
      onPress={() => {
        // The active row can still be pressed, but a press on it asks nothing, so nobody is signed
        // out for a switch to where they already are.
        if (!isActive) askToSwitch(choice);
      }}
    >
      <Text style={[typography.body, { color: isActive ? palette.primaryTextStrong : palette.text }]}>
        {label}
      </Text>
      <Text style={[typography.caption1, { color: palette.textSecondary }]}>{description}</Text>
    </CardRow>
  );
}

/**
 * Only the "Switch" button leads on to the switch; "Cancel" has no handler and leaves everything
 * as it was.
 */
function askToSwitch(choice: BrevanApiEnvironment): void {
  Alert.alert(
    'Switch Environment',
    `Switching to Brevan ${BREVAN_API_ENVIRONMENT_LABELS[choice]} will upload your unsynced changes first, then clear local data and require you to sign in again. If they cannot be uploaded, nothing changes. Are you sure?`,
    [
      { text: 'Cancel', style: 'cancel' },
      { text: 'Switch', style: 'destructive', onPress: () => void switchTo(choice) },
    ],
  );
}

/**
 * Signs out first and changes the environment last. Any end of the logout other than true returns
 * before the choice is set or stored, so the app stays with its present deployment.
 */
async function switchTo(choice: BrevanApiEnvironment): Promise<void> {
  const { logout, clearError } = useAuthStore.getState();
  // Declared outside the try, so that the catch covers the logout alone and its message is never
  // shown for a failure while storing the choice.
  let isSignedOut: boolean;
  try {
    // With refuseDiscard, unsynced work that can't be uploaded makes the logout throw, and the
    // catch below turns that into a refusal.
    isSignedOut = await logout({ refuseDiscard: true });
  } catch (error) {
    log.info('environment switch refused: unsynced work could not be uploaded');
    Alert.alert('Environment not changed', errorMessage(error));
    // The alert has already told the user, so the error doesn't have to stay in the auth store as
    // well.
    clearError();
    return;
  }
  // A logout can also end without an error and without signing out. Nothing is said then, and
  // nothing changes.
  if (!isSignedOut) return;
  // Takes effect first, then is stored: once in the preferences and, after that, as the desktop's
  // choice. Each write waits for the one before.
  setBrevanApiEnvironment(choice);
  await preferencesStorage.setStringAsync(STORAGE_KEYS.BREVAN_API_ENVIRONMENT, choice);
  await saveDesktopApiChoice(choice);
}

const styles = StyleSheet.create({
  note: { ...typography.subhead, textAlign: 'center', padding: spacing.md },
});
