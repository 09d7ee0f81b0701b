import type { AuthParams } from '../routes';
import { defineStack, RouteStack } from './RouteStack';

const stack = defineStack<AuthParams>({
  Login: { soon: 'Sign in' },
  SetupSecurity: { soon: 'Security setup' },
  ChangePassword: { soon: 'Change password' },
  ForceUpdate: { soon: 'Update required' },
});

/** What a signed-out user without accounts on the device sees. */
export function AuthStack() {
  return <RouteStack stack={stack} />;
}
