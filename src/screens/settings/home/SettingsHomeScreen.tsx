// The first screen of the Settings tab: how the sync stands, the accounts, how the app is unlocked, its look, and the way to
// every other setting.
import { useFocusEffect } from '@react-navigation/native';
import { useCallback } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { SafeAreaView } from 'react-native-safe-area-context';
import { ScreenHeader } from '../../../components/headers/ScreenHeader';
import { useFeatureFlagRevision } from '../../../components/hooks/useFeatureFlagRevision';
import { usePalette } from '../../../components/hooks/usePalette';
import { useReadableColumnStyle } from '../../../components/page/layoutHooks';
import { EDGE_TO_EDGE } from '../../../ground/theme/edgeToEdge';
import { spacing } from '../../../ground/theme/themeTokens';
import { useSyncStore } from '../../../stores/useSyncStore';
import { AboutSections } from './AboutSections';
import { AccountSection } from './AccountSection';
import { AppearanceSection } from './AppearanceSection';
import { BuildFooter } from './BuildFooter';
import { Greeting } from './Greeting';
import { SecuritySection } from './SecuritySection';
import { StaleBanner } from './StaleBanner';
import { SyncSection } from './SyncSection';

export function SettingsHomeScreen() {
  // No value is taken from this hook. The dropped-data notice further down reads its flag plainly
  // while rendering, so it notices a changed flag only when something renders it again.
  useFeatureFlagRevision();
  // Runs each time the screen gains focus, not just on mount, since a tab can stay mounted while
  // the user is elsewhere. useFocusEffect needs a stable callback: a new function on each render
  // would start both refreshes again after every render.
  useFocusEffect(useCallback(refreshSyncState, []));
  const palette = usePalette();
  const readableColumn = useReadableColumnStyle();
  return (
    <SafeAreaView
      testID="settings-home-screen"
      style={[styles.screen, { backgroundColor: palette.background }]}
    >
      <ScreenHeader flat title="Settings" />
      <ScrollView dataSet={EDGE_TO_EDGE}>
        <View style={[styles.column, readableColumn]}>
          <Greeting />
          <StaleBanner />
          <SyncSection />
          <AccountSection />
          <SecuritySection />
          <AppearanceSection />
          <AboutSections />
          <BuildFooter />
        </View>
      </ScrollView>
    </SafeAreaView>
  );
}

/**
 * Reads the actions through getState, so the screen doesn't subscribe to the sync store. The two
 * refreshes start side by side, neither waiting for the other, and the rows pick up the results
 * from the store.
 */
function refreshSyncState(): void {
  const { refreshPendingChanges, refreshDroppedClinicalData } = useSyncStore.getState();
  void refreshPendingChanges();
  void refreshDroppedClinicalData();
}

const styles = StyleSheet.create({
  screen: { flex: 1 },
  column: { paddingBottom: spacing.xl },
});
