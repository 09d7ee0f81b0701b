// Opens the gallery of the interface kit: a page of its own in development builds, outside the product's navigation.
// `?scheme=dark` opens it dark, `#Name` at a section.
import { createRoot } from 'react-dom/client';
import { Alert } from 'react-native';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { settings } from '../../config/settings';
import { featureFlagService } from '../../ground/flags/featureFlagService';
import { keepFocusRingInSight } from '../../ground/theme/focusRing';
import { isAppearanceOption, useAppearanceStore } from '../../stores/useAppearanceStore';
import { registerIconFont } from '../icons/iconFont';
import { queueAlert } from '../modals/WebAlertDialog';
import '../../ground/theme/page.css';
import { CopyMenuProvider } from '../toasts/CopyMenuProvider';
import { ToastProvider } from '../toasts/ToastProvider';
import { Gallery } from './Gallery';

registerIconFont();
keepFocusRingInSight();
Alert.alert = queueAlert as typeof Alert.alert;

// Markers of local feature flags show only to staff.
featureFlagService.setUserEmail(`gallery@${settings.staffEmailDomain}`);
featureFlagService.override('enableLocalFlagMarkers', true);
featureFlagService.override('enableAddRowCommitCircle', true);

const scheme = new URLSearchParams(location.search).get('scheme');
useAppearanceStore.setState({ darkModeEnabled: true, chosen: isAppearanceOption(scheme) ? scheme : 'light' });

const root = document.getElementById('root');
if (root) {
  createRoot(root).render(
    <SafeAreaProvider>
      <ToastProvider>
        <CopyMenuProvider>
          <Gallery />
        </CopyMenuProvider>
      </ToastProvider>
    </SafeAreaProvider>,
  );
}
