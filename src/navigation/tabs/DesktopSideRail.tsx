// The navigation at the left edge of the desktop layout: the tabs, a downloaded update, and who is signed in. In an enlarged
// window it is narrow and takes the place of the bar below, which would leave too little height.
import type { BottomTabBarProps } from '@react-navigation/bottom-tabs';
import { CommonActions } from '@react-navigation/native';
import { useEffect } from 'react';
import { ScrollView, StyleSheet, Text, View, type ViewStyle } from 'react-native';
import type { EdgeInsets } from 'react-native-safe-area-context';
import { useFeedbackHost } from '../../components/modals/feedbackHost';
import { animateNextLayout } from '../../components/page/animateNextLayout';
import { useIsDesktop } from '../../components/page/layoutHooks';
import { useDesktopEditLockStore } from '../../ground/platform/useDesktopEditLockStore';
import { SIDE_RAIL_COLLAPSED_WIDTH, SIDE_RAIL_WIDTH } from '../../ground/theme/layoutConstants';
import { spacing } from '../../ground/theme/themeTokens';
import {
  useDownloadedUpdateVersion,
  useRestartToUpdate,
} from '../../services/desktopUpdate/useDesktopUpdate';
import { useChromeScheme } from '../../stores/useAppearanceStore';
import { useDesktopRailCollapsed, useDesktopRailStore } from '../../stores/useDesktopRailStore';
import { RailButton } from './RailButton';
import { RailItem } from './RailItem';
import { RailUser } from './RailUser';
import { SIDE_RAIL_PALETTES, type SideRailPalette } from './sideRailPalettes';

export interface DesktopSideRailProps
  extends Pick<BottomTabBarProps, 'state' | 'descriptors' | 'navigation'> {
  /** What stands before the number of a tab's shortcut. */
  readonly shortcutLabel: string | null;
  /**
   * Added to the rail's own padding: an inset of 24 at the top gives 24 + 14 = 38.
   */
  readonly safeArea: EdgeInsets;
}

/**
 * Decides once whether the rail is narrow and hands that to all its parts. The tabs scroll in the
 * space that is left, so the update button and the user stay in view at the bottom.
 */
export function DesktopSideRail(props: DesktopSideRailProps) {
  const { safeArea } = props;
  const isDesktop = useIsDesktop();
  // The hook stands first on purpose. With the operands swapped, "||" would skip it outside the
  // desktop layout, and React needs the same hooks in the same order on each render.
  const isCollapsed = useDesktopRailCollapsed() || !isDesktop;
  const palette = SIDE_RAIL_PALETTES[useChromeScheme()];
  const hasUpdate = useDownloadedUpdateVersion() !== null;
  const { registerFeedbackHost, unregisterFeedbackHost } = useFeedbackHost();

  // Runs once on mount. "void" discards what the call returns, because React takes anything an
  // effect returns for its cleanup.
  useEffect(() => void useDesktopRailStore.getState().hydrateCollapsed(), []);
  // The rail counts as a feedback host only while it is mounted: the returned function takes it
  // off again on unmount, or before registering anew if either function changes.
  useEffect(() => {
    registerFeedbackHost();
    return unregisterFeedbackHost;
  }, [registerFeedbackHost, unregisterFeedbackHost]);

  return (
    <View
      testID="desktop-side-rail"
      role="navigation"
      style={[
        styles.rail,
        {
          width: isCollapsed ? SIDE_RAIL_COLLAPSED_WIDTH : SIDE_RAIL_WIDTH,
          paddingTop: safeArea.top + 14,
          paddingBottom: safeArea.bottom + 14,
          backgroundColor: palette.background,
          borderRightColor: palette.separator,
        },
      ]}
    >
      {isDesktop ? <Brand isCollapsed={isCollapsed} palette={palette} /> : null}
      <ScrollView style={styles.scroll} contentContainerStyle={styles.scrolled}>
        <Items {...props} isCollapsed={isCollapsed} palette={palette} />
      </ScrollView>
      {hasUpdate ? <UpdateButton isCollapsed={isCollapsed} palette={palette} /> : null}
      <RailUser isCollapsed={isCollapsed} palette={palette} />
    </View>
  );
}

/**
 * The parts get the final isCollapsed rather than reading the store, so they also turn narrow
 * where the layout forces it and the stored choice says otherwise.
 */
interface RailPartProps {
  readonly isCollapsed: boolean;
  readonly palette: SideRailPalette;
}

/**
 * Drawn only in the desktop layout, where isCollapsed equals the stored choice. Negating it
 * therefore flips that choice; elsewhere the rail is always narrow and has no toggle.
 */
function Brand({ isCollapsed, palette }: RailPartProps) {
  const toggle = () => {
    // Has to come before the store changes, since it applies to the layout that follows.
    animateNextLayout();
    useDesktopRailStore.getState().setCollapsed(!isCollapsed);
  };
  return (
    <View style={[styles.brand, isCollapsed && styles.centred]}>
      {isCollapsed ? null : (
        <Text accessibilityRole="header" style={[styles.wordmark, { color: palette.title }]}>
          Vima
        </Text>
      )}
      <RailButton
        testID="desktop-side-rail-toggle"
        icon={isCollapsed ? 'chevron-forward' : 'chevron-back'}
        accessibilityLabel={isCollapsed ? 'Expand navigation' : 'Collapse navigation'}
        expanded={!isCollapsed}
        palette={palette}
        onPress={toggle}
      />
    </View>
  );
}

/**
 * One item for each route of the tab navigator, in its order. That order also gives the shortcut
 * numbers: index 2 shows as 3 behind the prefix, the same counting that DesktopTabBar uses for its
 * keys. A null prefix shows no shortcut.
 */
function Items({
  state,
  descriptors,
  navigation,
  shortcutLabel,
  isCollapsed,
  palette,
}: DesktopSideRailProps & RailPartProps) {
  // Yields a yes or no instead of the set itself, so what the items show depends only on whether
  // anyone holds the lock, not on how many do.
  const isEditing = useDesktopEditLockStore(({ lockedBy }) => lockedBy.size > 0);
  return (
    <View role="tablist" aria-orientation="vertical" style={styles.items}>
      {state.routes.map((route, index) => {
        const isSelected = index === state.index;
        const press = () => {
          // Sent for the selected tab too, before the check below, so that listeners hear a
          // repeated press. A listener can also keep the tab from changing by preventing the
          // default.
          const event = navigation.emit({ type: 'tabPress', target: route.key, canPreventDefault: true });
          if (isSelected || event.defaultPrevented) return;
          // The target addresses this tab navigator by its key; without it, the action would start
          // from whichever navigator is focused.
          navigation.dispatch({ ...CommonActions.navigate(route.name, route.params), target: state.key });
        };
        return (
          <RailItem
            key={route.key}
            name={route.name}
            options={descriptors[route.key]?.options ?? {}}
            isSelected={isSelected}
            isDisabled={isEditing}
            isCollapsed={isCollapsed}
            shortcut={shortcutLabel === null ? null : `${shortcutLabel}${index + 1}`}
            palette={palette}
            onPress={press}
          />
        );
      })}
    </View>
  );
}

/**
 * Narrow, the button shows its icon alone, but the label stays as its accessible name. While the
 * restart is under way it is marked busy and shows an hourglass.
 */
function UpdateButton({ isCollapsed, palette }: RailPartProps) {
  const { restarting, label, restart } = useRestartToUpdate();
  return (
    <RailButton
      icon={restarting ? 'hourglass-outline' : 'refresh-outline'}
      text={isCollapsed ? undefined : label}
      accessibilityLabel={label}
      busy={restarting}
      palette={palette}
      onPress={restart}
    />
  );
}

/** A style of the page that the framework's types don't know. */
const BEFORE_SCREENS = { order: -1 } as ViewStyle;

/**
 * The rail's order of -1 places it ahead of siblings with the default order of 0, wherever it is
 * rendered among them. The scroll area's negative margin cancels the rail's horizontal padding,
 * and its content puts the same padding back, so items stay aligned with the parts outside it.
 */
const styles = StyleSheet.create({
  rail: {
    ...BEFORE_SCREENS,
    height: '100%',
    paddingHorizontal: spacing.smd,
    borderRightWidth: StyleSheet.hairlineWidth,
  },
  brand: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    minHeight: 32,
    paddingLeft: spacing.sm,
    marginBottom: spacing.smd,
  },
  centred: { justifyContent: 'center', paddingLeft: 0 },
  wordmark: { fontSize: 17, lineHeight: 22, fontWeight: '700' },
  /** As wide as the rail, so that it cuts no badge off. */
  scroll: { flex: 1, marginHorizontal: -spacing.smd },
  scrolled: { paddingHorizontal: spacing.smd },
  items: { gap: 2 },
});
