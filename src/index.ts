// Entry of the interface: the parts are connected, then these steps run once, in this order.
import { Alert, AppRegistry } from 'react-native';
import { App } from './App';
import { registerIconFont } from './components/icons/iconFont';
import { queueAlert } from './components/modals/WebAlertDialog';
import { followKeyboardUse } from './components/page/lostFocus';
import { keepFocusRingInSight } from './ground/theme/focusRing';
import { startPhaseProgressionTriggers } from './services/targets/phaseProgressionTriggers';
import { startRestoringPhases } from './services/targets/phases/startRestoringPhases';
import { cleanPastedText } from './startup/cleanPastedText';
import { connectHost } from './startup/connectHost';
import { connectParts } from './startup/connectParts';
import { copyWordsAlone } from './startup/copyWordsAlone';
import { hearEveryFinger } from './startup/hearEveryFinger';
import { initErrorReporting } from './startup/initErrorReporting';
import { givenLaunchProperties } from './startup/launchProperties';
import { measureQuickly } from './startup/measureQuickly';
import { takePressesAsMeant } from './startup/takePressesAsMeant';
import { startAppearanceSync } from './stores/AppearanceSync';

/**
 * Registering and running have to use the same key: runApplication looks the component up by it.
 */
const APP_KEY = 'BrevanVima';

connectParts();
startPhaseProgressionTriggers();
startRestoringPhases();
initErrorReporting();
startAppearanceSync();
// Replaces the method on the shared Alert object, so later calls of Alert.alert anywhere in the
// interface reach queueAlert. Code that took a reference to the method earlier would keep the old
// one.
Alert.alert = queueAlert as typeof Alert.alert;
measureQuickly();
registerIconFont();
// Adds a listener to the document, so it needs no rendered screen; a second call would handle each
// focus twice.
keepFocusRingInSight();
followKeyboardUse();
takePressesAsMeant();
hearEveryFinger();
cleanPastedText();
copyWordsAlone();
connectHost();

AppRegistry.registerComponent(APP_KEY, () => App);
// Comes after the registration, which it depends on. The launch properties are read here, once
// connectHost has returned, and reach App as its first props.
AppRegistry.runApplication(APP_KEY, {
  rootTag: document.getElementById('root'),
  initialProps: givenLaunchProperties(),
});
