// The learner's profile and the BCBAs' guidance: side by side where there is room, else one at a time.
import { type ReactNode, useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { CaretFollowingScrollView } from '../../../components/fields/CaretFollowingScrollView';
import { SegmentedControl } from '../../../components/fields/SegmentedControl';
import { useContentWidth, useReadableColumnStyle } from '../../../components/page/layoutHooks';
import { DESKTOP_CONTENT_MAX_WIDTH, HEADER_MAX_FONT_SCALE } from '../../../ground/theme/layoutConstants';
import { spacing } from '../../../ground/theme/themeTokens';
import { useAppColorScheme } from '../../../stores/useAppearanceStore';
import { BcbaGuidanceCard, type BcbaGuidanceCardProps } from '../guidance/BcbaGuidanceCard';
import { ClientProfileOverview, type ClientProfileOverviewProps } from './ClientProfileOverview';
import { DEVICE_CLASS } from './deviceClass';

/**
 * Everything except `guidance` is passed on to the overview unchanged.
 */
export interface ClientProfileTabProps extends ClientProfileOverviewProps {
  readonly guidance: BcbaGuidanceCardProps;
}

/**
 * Compared with the measured width of the tab: 1024 gives columns, 1023 gives the switch.
 */
const COLUMNS_FROM_WIDTH = 1024;

/**
 * The keys must be those of `ProfileParts`, since `Switched` uses the chosen key to pick the part.
 * `as const` keeps them as literal types, so a segment without a part doesn't compile.
 */
const SEGMENTS = [
  { key: 'overview', label: 'Overview', accessibilityLabel: 'Overview tab' },
  { key: 'guidance', label: 'BCBA Guidance', accessibilityLabel: 'BCBA Guidance tab' },
] as const;

/**
 * Measures itself, then gives the same two parts to one of two layouts. `Columns` and `Switched`
 * are different components, so crossing the width limit mounts the parts anew, and what they hold
 * in their own state starts over.
 */
export function ClientProfileTab({ guidance, ...overview }: ClientProfileTabProps) {
  // Null until the first layout event.
  const [width, setWidth] = useState<number | null>(null);
  // Serves only as a forecast before the first measurement. At 1200 nothing is drawn until the
  // width is known; at 400 the switched layout can appear at once, as columns aren't expected.
  const contentWidth = useContentWidth();
  // The narrow layout must not flash up before the wide one.
  const isWaiting = width === null && contentWidth >= COLUMNS_FROM_WIDTH;
  // Both conditions count: a tablet wider than the limit still gets the switch.
  const hasColumns = DEVICE_CLASS === 'desktop' && width !== null && width >= COLUMNS_FROM_WIDTH;
  const parts = {
    overview: <ClientProfileOverview {...overview} />,
    guidance: <BcbaGuidanceCard {...guidance} />,
  };
  // The outer view is rendered even while waiting, because its layout event supplies the width
  // that ends the wait.
  return (
    <View
      testID="client-profile-tab"
      onLayout={({ nativeEvent }) => setWidth(nativeEvent.layout.width)}
      style={styles.tab}
    >
      {isWaiting ? null : hasColumns ? <Columns {...parts} /> : <Switched {...parts} />}
    </View>
  );
}

interface ProfileParts {
  readonly overview: ReactNode;
  readonly guidance: ReactNode;
}

/**
 * Each column scrolls by itself, so reading on in the guidance leaves the overview where it was.
 * `tabIndex` lets the keyboard reach the overview's scroller, which may hold nothing else to
 * focus.
 */
function Columns({ overview, guidance }: ProfileParts) {
  return (
    <View testID="client-profile-columns" style={styles.columns}>
      <ScrollView
        tabIndex={0}
        testID="client-profile-overview-scroll"
        style={styles.column}
        contentContainerStyle={styles.columnContent}
      >
        {overview}
      </ScrollView>
      <CaretFollowingScrollView
        testID="client-profile-guidance-scroll"
        style={styles.column}
        contentContainerStyle={styles.columnContent}
      >
        {guidance}
      </CaretFollowingScrollView>
    </View>
  );
}

/**
 * Mounts only the chosen part. Whatever the other one must keep while hidden, such as unsaved
 * text, has to live above this component.
 */
function Switched(parts: ProfileParts) {
  // Begins with the overview again whenever this layout is mounted anew, for instance after a
  // window was wide enough for columns.
  const [shown, setShown] = useState<keyof ProfileParts>('overview');
  const readableColumn = useReadableColumnStyle();
  const scheme = useAppColorScheme();
  return (
    <>
      <View style={[styles.switch, DEVICE_CLASS !== 'phone' && styles.limitedSwitch]}>
        <SegmentedControl
          accessibilityRole="tab"
          dark={scheme === 'dark'}
          segments={SEGMENTS}
          value={shown}
          onChange={setShown}
          maxFontSizeMultiplier={HEADER_MAX_FONT_SCALE}
        />
      </View>
      <CaretFollowingScrollView testID="client-profile-scroll" contentContainerStyle={styles.content}>
        <View style={readableColumn}>{parts[shown]}</View>
      </CaretFollowingScrollView>
    </>
  );
}

/**
 * `minWidth: 0` lets a column become narrower than its content, so both stay equally wide even if
 * one holds a very long word. `limitedSwitch` caps the switch off the phone, where full width
 * would stretch two segments too far.
 */
const styles = StyleSheet.create({
  tab: { flex: 1 },
  columns: {
    flex: 1,
    flexDirection: 'row',
    gap: spacing.lg,
    paddingHorizontal: spacing.md,
    width: '100%',
    maxWidth: DESKTOP_CONTENT_MAX_WIDTH,
    alignSelf: 'center',
  },
  column: { flex: 1, minWidth: 0 },
  columnContent: { paddingVertical: spacing.md },
  content: { padding: spacing.md },
  switch: { width: '100%', alignSelf: 'center' },
  limitedSwitch: { maxWidth: 440 },
});
