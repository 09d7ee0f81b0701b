// The screens between the start of the app and the main tabs; some are roots and part of the sign-in stack as well.
import { lazyScreen } from './lazyScreen';

const loadLogin = () => import('../../screens/signIn/login/LoginScreen');
const loadSecurity = () => import('../../screens/signIn/security/SetupSecurityScreen');
const loadPassword = () => import('../../screens/signIn/password/ChangePasswordScreen');
const loadUpdate = () => import('../../screens/signIn/ForceUpdateScreen');
const loadPicker = () => import('../../screens/environments/EnvPickerScreen');

export const LoginScreen = lazyScreen(loadLogin, 'LoginScreen');
export const SetupSecurityScreen = lazyScreen(loadSecurity, 'SetupSecurityScreen');
export const ChangePasswordScreen = lazyScreen(loadPassword, 'ChangePasswordScreen');
export const ForceUpdateScreen = lazyScreen(loadUpdate, 'ForceUpdateScreen');
export const EnvPickerScreen = lazyScreen(loadPicker, 'EnvPickerScreen');
