import type { SettingsParams } from '../routes';
import { defineStack, RouteStack } from './RouteStack';

const COLUMN = { width: 'column' } as const;

const stack = defineStack<SettingsParams>({
  SettingsHome: { soon: 'Settings', ...COLUMN },
  PrivacyPolicy: { soon: 'Privacy Policy', ...COLUMN },
  TermsAndConditions: { soon: 'Terms & Conditions', ...COLUMN },
  Diagnostics: { soon: 'Diagnostics', ...COLUMN },
  Environment: { soon: 'Environment', ...COLUMN },
  ModifyPin: { soon: 'Change PIN', ...COLUMN },
  SetupPin: { soon: 'Set up PIN', ...COLUMN },
  FeatureFlags: { soon: 'Feature flags', ...COLUMN },
  FeatureValues: { soon: 'Feature values', ...COLUMN },
  SignInFailureTest: { soon: 'Sign-in failure test', ...COLUMN },
});

export function SettingsStack() {
  return <RouteStack stack={stack} />;
}
