// The first screens of a person who is signed out, or in: fetched before they are asked for.
import { lazyScreen } from './lazyScreen';

const loadLogin = () => import('../../screens/signIn/login/LoginScreen');
const loadHome = () => import('../../screens/home/HomeDashboardScreen');

export const landingScreens = {
  Login: lazyScreen(loadLogin, 'LoginScreen'),
  HomeDashboard: lazyScreen(loadHome, 'HomeDashboardScreen'),
};
