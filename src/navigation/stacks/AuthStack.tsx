/*
 * Puts together the signed-out stack, taking three of its screens from shared tables and loading
 * the password screen on demand; the navigator is built once as the module loads, and the
 * component draws it.
 */
import type { AuthParams } from '../../routes/routes';
import { accountScreens } from './accountScreens';
import { landingScreens } from './landingScreens';
import { lazyScreen } from './lazyScreen';
import { defineStack, RouteStack } from './RouteStack';

const loadChangePassword = () => import('../../screens/signIn/password/ChangePasswordScreen');

const stack = defineStack<AuthParams>({
  Login: { screen: landingScreens.Login },
  SetupSecurity: { screen: accountScreens.SetupSecurity },
  ChangePassword: { screen: lazyScreen(loadChangePassword, 'ChangePasswordScreen') },
  ForceUpdate: { screen: accountScreens.ForceUpdate },
});

/** What a signed-out user without accounts on the device sees. */
export function AuthStack() {
  return <RouteStack stack={stack} />;
}
