// Turns features on and off for this device: for staff, and for everybody on a device where staff share their toggles.
import { useState } from 'react';
import { StyleSheet, Text } from 'react-native';
import { SegmentedControl } from '../../../components/fields/SegmentedControl';
import { usePalette } from '../../../components/hooks/usePalette';
import { settings } from '../../../config/settings';
import { isStaffEmail } from '../../../ground/environment/brevanApi';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { typography } from '../../../ground/theme/themeTokens';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { useAppColorScheme } from '../../../stores/useAppearanceStore';
import { SettingsCard } from '../SettingsCard';
import { SettingsNote } from '../SettingsNote';
import { SettingsPage } from '../SettingsPage';
import { FeatureFlagRow } from './FeatureFlagRow';
import { useFeatureToggles } from './useFeatureToggles';

/**
 * Used in the wording only; who counts as staff is decided by isStaffEmail.
 */
const STAFF_DOMAIN = settings.staffEmailDomain;

/**
 * There are three cases. Staff get the sharing switch and the toggles; others on a device with
 * sharing on get a note and the same toggles; others without sharing get only the note that the
 * toggles are unavailable.
 */
export function FeatureFlagsScreen() {
  // The selector returns a boolean, so other changes in the auth store do not render the screen
  // again.
  const isStaff = useAuthStore((state) => isStaffEmail(state.userEmail));
  // Read once on mount into local state, which is what makes the screen render again when the
  // sharing switch is used.
  const [isShared, setIsShared] = useState(() => featureFlagService.isSharedWithOtherAccounts());
  const changeSharing = (isOn: boolean) => {
    featureFlagService.setSharedWithOtherAccounts(isOn);
    // Reads the setting back from the service instead of storing isOn, so the switch shows what
    // the service really holds even if it did not take the change.
    setIsShared(featureFlagService.isSharedWithOtherAccounts());
  };
  return (
    <SettingsPage title="Features" testID="feature-flags-screen">
      {!isStaff && !isShared ? (
        <SettingsNote
          testID="feature-flags-unavailable"
          text={`Feature toggles are only available to ${STAFF_DOMAIN} accounts.`}
        />
      ) : (
        <>
          {isStaff ? (
            <SettingsCard>
              <FeatureFlagRow
                testID="feature-flags-share-toggle"
                title="Share with other accounts on this device"
                description={`Anyone who signs in here gets these features. Only ${STAFF_DOMAIN} accounts can change this.`}
                value={isShared}
                onChange={changeSharing}
              />
            </SettingsCard>
          ) : (
            <SettingsNote
              testID="feature-flags-shared-note"
              text={`Shared by a ${STAFF_DOMAIN} account on this device.`}
            />
          )}
          <FeatureToggles />
        </>
      )}
    </SettingsPage>
  );
}

/**
 * The switches write straight to the flag service and nothing is copied into state here. The new
 * values come back through useFeatureToggles, which reads all flags afresh on each render.
 */
function FeatureToggles() {
  const features = useFeatureToggles();
  // toggles is the whole catalogue and listed is what the filter leaves of it. The count and the
  // switch for all features work on toggles, so they also cover rows that are filtered out. With 7
  // of 10 features on, that switch is off and reads "7 of 10 on"; turning it on overrides all ten,
  // whichever filter is chosen.
  const { toggles, listed, onCount, filter } = features;
  const palette = usePalette();
  return (
    <>
      <SettingsNote text="These features are still in development. They are all on by default for Brevan accounts — turn one off to hide it on this device." />
      {features.isComparable ? <ServerFilter features={features} /> : null}
      <SettingsCard title="FEATURES">
        <FeatureFlagRow
          testID="feature-flags-toggle-all"
          title="Turn on all"
          description={`${onCount} of ${toggles.length} on`}
          value={onCount === toggles.length}
          onChange={(isOn) =>
            featureFlagService.overrideAll(
              toggles.map(({ flag }) => flag),
              isOn,
            )
          }
        />
        {listed.map(({ flag, title, description, isOn, serverLine, customersSee }) => (
          <FeatureFlagRow
            key={flag}
            testID={`feature-flag-toggle-${flag}`}
            title={title}
            description={description}
            value={isOn}
            onChange={(value) => featureFlagService.override(flag, value)}
          >
            {serverLine ? (
              <Text
                testID={`feature-flag-brevan30-${flag}`}
                style={[typography.caption1, { color: palette.textSecondary }]}
              >
                {serverLine}
              </Text>
            ) : null}
            {customersSee ? (
              <Text
                testID={`feature-flag-customers-see-${flag}`}
                style={[styles.customersSee, { color: palette.text }]}
              >
                {customersSee}
              </Text>
            ) : null}
          </FeatureFlagRow>
        ))}
      </SettingsCard>
      {filter === 'differs' && listed.length === 0 ? (
        <SettingsNote
          testID="feature-flags-none-differ"
          text="Every flag on this device matches Brevan 3.0."
        />
      ) : null}
    </>
  );
}

/**
 * Shown only when there are server values to compare with. The props take their type from the
 * hook's return value, so a change there reaches this component through the type checker.
 */
function ServerFilter({ features }: { readonly features: ReturnType<typeof useFeatureToggles> }) {
  // The counts are taken over the whole catalogue and do not depend on the chosen filter. The
  // differing count can be smaller than the number of rows listed under that filter, because a
  // flag that was just made to agree stays in view while it no longer counts. With 3 differing
  // flags, setting one to match shows a count of 2 above 3 rows.
  const { toggles, serverCount, differingCount, filter, selectFilter } = features;
  const isDark = useAppColorScheme() === 'dark';
  return (
    <SegmentedControl
      accessibilityRole="button"
      dark={isDark}
      segmentStyle={styles.segment}
      segmentLabelStyle={() => styles.segmentLabel}
      value={filter}
      onChange={selectFilter}
      segments={[
        {
          key: 'all',
          label: `All ${toggles.length}`,
          accessibilityLabel: `All features, ${toggles.length}`,
        },
        {
          key: 'inBrevan30',
          label: `In Brevan 3.0 (${serverCount})`,
          accessibilityLabel: `In Brevan 3.0, ${serverCount}`,
          numberOfLines: 2,
        },
        {
          key: 'differs',
          label: `Differs from Brevan 3.0 (${differingCount})`,
          accessibilityLabel: `Differs from Brevan 3.0, ${differingCount}`,
          numberOfLines: 2,
        },
      ]}
    />
  );
}

const styles = StyleSheet.create({
  /** Room for two lines. */
  segment: {
    flex: 1,
    minHeight: 32,
    padding: 4,
    borderRadius: 6,
    alignItems: 'center',
    justifyContent: 'center',
  },
  segmentLabel: { textAlign: 'center' },
  customersSee: { ...typography.caption1, fontWeight: '600' },
});
