/*
 * Builds the settings stack, in which every screen has the column width and is loaded on demand.
 * Each loader is paired with the name of the component to take from its module. The table made of
 * these pairs becomes a navigator once, as the module loads, and the component at the end draws
 * it.
 */
import type { SettingsParams } from '../../routes/routes';
import { lazyScreen } from './lazyScreen';
import { defineStack, RouteStack } from './RouteStack';

/**
 * The const assertion keeps 'column' a literal type; as a plain string it would not fit the widths
 * that a route allows.
 */
const COLUMN = { width: 'column' } as const;

const loadHome = () => import('../../screens/settings/home/SettingsHomeScreen');
/**
 * Serves two routes: the privacy policy and the terms are components of the same module, told
 * apart by the name given to lazyScreen.
 */
const loadDocuments = () => import('../../screens/settings/WebDocumentScreen');
const loadDiagnostics = () => import('../../screens/settings/diagnostics/DiagnosticsScreen');
const loadEnvironment = () => import('../../screens/settings/EnvironmentScreen');
const loadModifyPin = () => import('../../screens/settings/pin/ModifyPinScreen');
const loadSetupPin = () => import('../../screens/settings/pin/SetupPinScreen');
const loadFeatureFlags = () => import('../../screens/settings/features/FeatureFlagsScreen');
const loadFeatureValues = () => import('../../screens/settings/features/FeatureValuesScreen');
const loadSignInTest = () => import('../../screens/settings/signInFailure/SignInFailureTestScreen');

const stack = defineStack<SettingsParams>({
  SettingsHome: { screen: lazyScreen(loadHome, 'SettingsHomeScreen'), ...COLUMN },
  PrivacyPolicy: { screen: lazyScreen(loadDocuments, 'PrivacyPolicyScreen'), ...COLUMN },
  TermsAndConditions: { screen: lazyScreen(loadDocuments, 'TermsScreen'), ...COLUMN },
  Diagnostics: { screen: lazyScreen(loadDiagnostics, 'DiagnosticsScreen'), ...COLUMN },
  Environment: { screen: lazyScreen(loadEnvironment, 'EnvironmentScreen'), ...COLUMN },
  ModifyPin: { screen: lazyScreen(loadModifyPin, 'ModifyPinScreen'), ...COLUMN },
  SetupPin: { screen: lazyScreen(loadSetupPin, 'SetupPinScreen'), ...COLUMN },
  FeatureFlags: { screen: lazyScreen(loadFeatureFlags, 'FeatureFlagsScreen'), ...COLUMN },
  FeatureValues: { screen: lazyScreen(loadFeatureValues, 'FeatureValuesScreen'), ...COLUMN },
  SignInFailureTest: { screen: lazyScreen(loadSignInTest, 'SignInFailureTestScreen'), ...COLUMN },
});

export function SettingsStack() {
  return <RouteStack stack={stack} />;
}
