// Every component of the interface kit in its states, so that people see what exists before they write another.
import { ScrollView, StyleSheet, View } from 'react-native';
import { useAppColorScheme, useAppearanceStore } from '../../stores/useAppearanceStore';
import { SegmentedControl } from '../fields/SegmentedControl';
import { DesktopPageToolbar } from '../headers/DesktopPageToolbar';
import { usePalette } from '../hooks/usePalette';
import { ButtonSection } from './ButtonSection';
import { ChartSection } from './ChartSection';
import { ChipSection } from './ChipSection';
import { FieldSection } from './FieldSection';
import { HeaderSection } from './HeaderSection';
import { IconSection } from './IconSection';
import { ListSection } from './ListSection';
import { OverlaySection } from './OverlaySection';
import { PickerSection } from './PickerSection';
import { ThemeSection } from './ThemeSection';

/**
 * With "as const" the keys keep the types 'light' and 'dark' instead of widening to string, so
 * they still fit where a scheme is expected.
 */
const SCHEMES = [
  { key: 'light', label: 'Light' },
  { key: 'dark', label: 'Dark' },
] as const;

/**
 * Lays out a fixed toolbar above one long scrolling column of sections. The toolbar stands outside
 * the ScrollView, so the scheme can be switched at any scroll position and its effect seen on the
 * section in view.
 */
export function Gallery() {
  const palette = usePalette();
  // The control shows the scheme in force and keeps no copy of its own. A choice goes to the
  // appearance store, which the sections read as well, so it reaches beyond this page's toolbar.
  const scheme = useAppColorScheme();
  return (
    <View style={[styles.page, { backgroundColor: palette.background }]}>
      <DesktopPageToolbar
        title="Interface kit"
        actions={
          <SegmentedControl
            accessibilityRole="radio"
            dark={scheme === 'dark'}
            segments={SCHEMES}
            value={scheme}
            onChange={(chosen) => useAppearanceStore.setState({ chosen })}
            trackStyle={styles.schemeTrack}
          />
        }
      />
      <ScrollView contentContainerStyle={styles.sections}>
        <ButtonSection />
        <ChipSection />
        <HeaderSection />
        <ListSection />
        <FieldSection />
        <PickerSection />
        <ChartSection />
        <OverlaySection />
        <IconSection />
        <ThemeSection />
      </ScrollView>
    </View>
  );
}

/**
 * The column fills a narrow window and stays centred at 1240 in a wider one.
 */
const styles = StyleSheet.create({
  page: { flex: 1 },
  schemeTrack: {
    flexDirection: 'row',
    width: 160,
    padding: 2,
    borderRadius: 10,
    backgroundColor: 'rgba(118,118,128,0.12)',
  },
  sections: { width: '100%', maxWidth: 1240, alignSelf: 'center', padding: 24, gap: 40 },
});
