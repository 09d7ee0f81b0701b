import type { AuthParams } from '../routes';
import { defineStack, RouteStack } from './RouteStack';
import { ChangePasswordScreen, ForceUpdateScreen, LoginScreen, SetupSecurityScreen } from './signInScreens';

const stack = defineStack<AuthParams>({
  Login: { screen: LoginScreen },
  SetupSecurity: { screen: SetupSecurityScreen },
  ChangePassword: { screen: ChangePasswordScreen },
  ForceUpdate: { screen: ForceUpdateScreen },
});

/** What a signed-out user without accounts on the device sees. */
export function AuthStack() {
  return <RouteStack stack={stack} />;
}
