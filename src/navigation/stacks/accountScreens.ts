// The screens around accounts that stand at the root, some of them in the signed-out stack too.
import { lazyScreen } from './lazyScreen';

const loadEnvironments = () => import('../../screens/accounts/EnvPickerScreen');
const loadSecuritySetup = () => import('../../screens/signIn/security/SetupSecurityScreen');
const loadForceUpdate = () => import('../../screens/signIn/ForceUpdateScreen');

export const accountScreens = {
  Environments: lazyScreen(loadEnvironments, 'EnvPickerScreen'),
  SetupSecurity: lazyScreen(loadSecuritySetup, 'SetupSecurityScreen'),
  ForceUpdate: lazyScreen(loadForceUpdate, 'ForceUpdateScreen'),
};
