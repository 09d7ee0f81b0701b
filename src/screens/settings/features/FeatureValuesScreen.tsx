// Shows what the organisation has switched on for its people. Nothing can be changed here.
import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../../components/hooks/usePalette';
import { FEATURE_FLAG_CATALOGUE } from '../../../ground/flags/featureFlagCatalogue';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { borderRadius, spacing, typography } from '../../../ground/theme/themeTokens';
import { SettingsCard } from '../SettingsCard';
import { SettingsNote } from '../SettingsNote';
import { SettingsPage } from '../SettingsPage';
import { isServerControlledFlag, onOff } from './serverComparison';

/**
 * The wording for the sources the service can name. A flag without a source is labelled as an app
 * default in readFeatures.
 */
const SOURCE_LABELS = { member: 'You, in this org', org: 'Organization' } as const;

export function FeatureValuesScreen() {
  // The function is passed as the initializer, so it runs once on mount. Values that change while
  // the screen is open show up only when it is opened again.
  const [features] = useState(readFeatures);
  const palette = usePalette();
  return (
    <SettingsPage title="Features" testID="feature-values-screen" hasControls={false}>
      <SettingsCard>
        {features.map(({ flag, title, value, source }) => (
          <View
            key={flag}
            accessible
            role="group"
            testID={`feature-value-${flag}`}
            accessibilityLabel={`${title}, ${value}, ${source}`}
            style={styles.row}
          >
            <Text style={[styles.title, { color: palette.text }]}>{title}</Text>
            <Pill label={value} isStrong={value === 'On'} />
            <Pill label={source} />
          </View>
        ))}
      </SettingsCard>
      <SettingsNote text="Ask your administrator to change these. Values refresh when you sign in, unlock, or finish a sync." />
    </SettingsPage>
  );
}

/**
 * Joins the catalogue, which gives order and titles, with the current values and the source of
 * each. Flags without a server key are left out, as the organisation has no say in them. A flag
 * that is true with the source "org" becomes "On" and "Organization"; one with neither value nor
 * source becomes "Off" and "App default".
 */
function readFeatures() {
  const values = featureFlagService.getAll();
  const { sources } = featureFlagService.getServerDetails();
  return FEATURE_FLAG_CATALOGUE.filter(({ flag }) => isServerControlledFlag(flag)).map(({ flag, title }) => {
    const source = sources[flag];
    // The value is already display text here, and the screen compares it with "On" to highlight
    // the pill, so a change of that wording in onOff has to be made there too.
    return {
      flag,
      title,
      value: onOff(values[flag] ?? false),
      source: source ? SOURCE_LABELS[source] : 'App default',
    };
  });
}

/**
 * Has a strong look and a quiet one. The screen uses the strong look for a value that is on; the
 * source pill keeps the quiet default.
 */
function Pill({ label, isStrong = false }: { readonly label: string; readonly isStrong?: boolean }) {
  const palette = usePalette();
  return (
    <View
      style={[styles.pill, { backgroundColor: isStrong ? palette.surfaceHighlight : palette.controlFill }]}
    >
      <Text
        style={[typography.caption1, { color: isStrong ? palette.primaryTextStrong : palette.textSecondary }]}
      >
        {label}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    minHeight: 48,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.sm,
  },
  title: { ...typography.body, flex: 1 },
  pill: { paddingHorizontal: spacing.sm, paddingVertical: 2, borderRadius: borderRadius.round },
});
