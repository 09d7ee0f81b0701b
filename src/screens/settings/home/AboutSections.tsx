// The way to the documents, the features, and the tools of the maker's own staff.
import { type NavigationProp, useNavigation } from '@react-navigation/native';
import { settings } from '../../../config/settings';
import { isStaffEmail } from '../../../ground/environment/brevanApi';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { openExternalUrl } from '../../../ground/platform/openExternalUrl';
import type { SettingsParams } from '../../../routes/routes';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import {
  BREVAN_API_ENVIRONMENT_LABELS,
  useBrevanApiEnvironment,
} from '../../shell/banners/useBrevanApiEnvironment';
import { SettingsCard } from '../SettingsCard';
import { SettingsRow } from '../SettingsRow';

/**
 * Each user gets one way to the features, never two: those who may toggle them get a card of their
 * own leading to 'FeatureFlags', the others a row under ABOUT leading to 'FeatureValues'. The
 * TESTING card depends on the staff check alone, so a person who may toggle features without being
 * staff does not see it.
 */
export function AboutSections() {
  // The selector returns a boolean instead of the email, so a change of address that leaves the
  // answer the same gives the component no new value.
  const isStaff = useAuthStore((state) => isStaffEmail(state.userEmail));
  // Only the TESTING card uses this, but it is read for everyone because a hook may not depend on
  // a condition.
  const apiEnvironment = useBrevanApiEnvironment();
  const { navigate } = useNavigation<NavigationProp<SettingsParams>>();
  // Being staff is enough. For anyone else the flag service decides, and it is asked anew on each
  // render, without a subscription here.
  const togglesFeatures = isStaff || featureFlagService.isSharedWithOtherAccounts();
  return (
    <>
      <SettingsCard title="ABOUT">
        <SettingsRow icon="help-circle-outline" label="Help Center" onPress={openHelpCenter} />
        <SettingsRow
          icon="shield-checkmark-outline"
          label="Privacy Policy"
          onPress={() => navigate('PrivacyPolicy')}
        />
        <SettingsRow
          icon="document-text-outline"
          label="Terms & Conditions"
          onPress={() => navigate('TermsAndConditions')}
        />
        {togglesFeatures ? null : (
          <SettingsRow
            testID="settings-feature-values"
            icon="options-outline"
            label="Features"
            onPress={() => navigate('FeatureValues')}
          />
        )}
      </SettingsCard>
      {togglesFeatures ? (
        <SettingsCard title="FEATURES">
          <SettingsRow icon="flask-outline" label="Features" onPress={() => navigate('FeatureFlags')} />
        </SettingsCard>
      ) : null}
      {isStaff ? (
        <SettingsCard title="TESTING">
          <SettingsRow
            testID="settings-test-sign-in-failures"
            icon="key-outline"
            label="Test sign-in failures"
            sublabel="Break this device's session on purpose"
            onPress={() => navigate('SignInFailureTest')}
          />
          <SettingsRow
            testID="settings-brevan-environment"
            icon="server-outline"
            label="Brevan environment"
            sublabel={BREVAN_API_ENVIRONMENT_LABELS[apiEnvironment]}
            onPress={() => navigate('Environment')}
          />
        </SettingsCard>
      ) : null}
    </>
  );
}

/**
 * Needs nothing from the component, so it stands outside and stays the same function across
 * renders. The promise is not awaited, and the title is handed over for the case that the page
 * cannot be opened.
 */
function openHelpCenter(): void {
  void openExternalUrl(settings.helpCenterUrl, { failureTitle: 'Unable to Open Help Center' });
}
