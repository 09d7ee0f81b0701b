// The header of a session's details: the way back, the tabs, and what can be done on the present tab. A phone-sized window
// has a band of its own, a wide one the page toolbar with the session's status and its next action.
import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../../components/buttons/Touchable';
import { LinearGradient } from '../../../../components/display/LinearGradient';
import { StatusChip } from '../../../../components/display/StatusChip';
import { DesktopPageToolbar } from '../../../../components/headers/DesktopPageToolbar';
import { ToolbarTab } from '../../../../components/headers/ToolbarTab';
import { usePalette } from '../../../../components/hooks/usePalette';
import { Icon } from '../../../../components/icons/Icon';
import { getSessionStatusColor } from '../../../../components/icons/sessionStatusDisplay';
import { useTitleFocus } from '../../../../components/page/useTitleFocus';
import { useTopInset } from '../../../../components/page/windowControlsInset';
import { spacing, typography } from '../../../../ground/theme/themeTokens';
import type { SessionStatus } from '../../../../shared/sessions/sessionStatusTypes';
import { EvvLocationIndicator, type EvvLocationIndicatorProps } from '../location/EvvLocationIndicator';
import type { SessionTabs } from '../useSessionTabs';

/**
 * Takes in the tabs, the active one and the way to change it. Status, its text and the busy mark
 * are shown in the wide header only; both headers show location, help and actions.
 */
export interface SessionHeaderProps extends SessionTabs {
  readonly isDesktop: boolean;
  readonly status: SessionStatus;
  /**
   * The words on the chip. `status` decides only its colour, so the two have to be kept in step by
   * whoever renders the header.
   */
  readonly statusText: string;
  readonly isBusy: boolean;
  readonly location: EvvLocationIndicatorProps | null;
  /** Beside the title. */
  readonly help: ReactNode;
  readonly actions: ReactNode;
  readonly onBack: () => void;
}

const TITLE = 'Session Details';

/**
 * The choice is made between two components and not inside one, so each keeps its own hooks. When
 * a window crosses the width limit, one header is unmounted and the other mounted, and state held
 * inside them doesn't carry over.
 */
export function SessionHeader(props: SessionHeaderProps) {
  return props.isDesktop ? <WideHeader {...props} /> : <PhoneHeader {...props} />;
}

/**
 * The toolbar has a single slot beside the title, so status, location and help go into it together
 * as one group. Tabs are handed over as finished elements, each calling `showTab` with its own
 * key.
 */
function WideHeader(props: SessionHeaderProps) {
  const { tabs, activeTab, showTab, status, location, help } = props;
  return (
    <DesktopPageToolbar
      title={TITLE}
      onBack={props.onBack}
      chip={
        <View style={styles.group}>
          <View>
            <StatusChip label={props.statusText} accent={getSessionStatusColor(status)} busy={props.isBusy} />
          </View>
          {location ? <EvvLocationIndicator {...location} /> : null}
          {help}
        </View>
      }
      actions={props.actions}
      tabs={tabs.map(({ key, label }) => (
        <ToolbarTab key={key} label={label} active={key === activeTab} onPress={() => showTab(key)} />
      ))}
    />
  );
}

/**
 * `tabs` here gathers every prop that isn't named before it, so it also holds the status fields
 * and `isDesktop`. TabBar gets them all and reads just the three that belong to SessionTabs. A
 * prop that is newly named in this list no longer reaches TabBar.
 */
function PhoneHeader({ location, help, actions, onBack, ...tabs }: SessionHeaderProps) {
  const palette = usePalette();
  // The padding lies inside the gradient, so the tint also fills the strip of the top inset while
  // the buttons start below it. With an inset of 40 the row begins at 40 plus `spacing.sm`.
  const paddingTop = useTopInset() + spacing.sm;
  return (
    <LinearGradient colors={[palette.headerTintStart, palette.headerTintEnd]} style={{ paddingTop }}>
      <View style={styles.row}>
        <Touchable
          accessibilityRole="button"
          accessibilityLabel="Go back"
          onPress={onBack}
          style={styles.back}
        >
          <Icon name="chevron-back" size={24} color={palette.primaryTextStrong} />
        </Touchable>
        <Text
          {...useTitleFocus()}
          accessibilityRole="header"
          numberOfLines={1}
          style={[typography.headline, styles.title, { color: palette.text }]}
        >
          {TITLE}
        </Text>
        {location ? <EvvLocationIndicator {...location} /> : null}
        {help}
        <View style={styles.actions}>{actions}</View>
      </View>
      <TabBar {...tabs} />
    </LinearGradient>
  );
}

/**
 * Holds no choice of its own: a press only reports the key, and the mark moves when `activeTab`
 * comes back changed.
 */
function TabBar({ tabs, activeTab, showTab }: SessionTabs) {
  const palette = usePalette();
  return (
    <View role="tablist" style={[styles.tabs, { borderBottomColor: palette.separator }]}>
      {tabs.map(({ key, label }) => {
        // Decides the selected state for screen readers, the underline and the text colour
        // together. An inactive tab keeps its underline in transparent, so the height stays equal
        // and the labels don't jump when the tab changes.
        const isActive = key === activeTab;
        return (
          <Touchable
            key={key}
            accessibilityRole="tab"
            accessibilityLabel={`${label} tab`}
            accessibilityState={{ selected: isActive }}
            onPress={() => showTab(key)}
            style={[styles.tab, { borderBottomColor: isActive ? palette.primary : 'transparent' }]}
          >
            <Text
              numberOfLines={1}
              style={[
                styles.tabText,
                { color: isActive ? palette.primaryTextStrong : palette.textTertiaryStronger },
              ]}
            >
              {label}
            </Text>
          </Touchable>
        );
      })}
    </View>
  );
}

/**
 * In the phone row the title may shrink, and as it has one line, a long one is cut short instead
 * of pushing the controls out. The automatic left margin of `actions` takes up the free space and
 * holds them at the right end.
 */
const styles = StyleSheet.create({
  group: { flexDirection: 'row', alignItems: 'center' },
  row: { flexDirection: 'row', alignItems: 'center', paddingHorizontal: spacing.sm },
  back: { width: 44, height: 44, alignItems: 'center', justifyContent: 'center' },
  title: { flexShrink: 1 },
  /** As wide as the widest control, so that the header stays put when it comes and goes. */
  actions: {
    minWidth: 64,
    minHeight: 44,
    marginLeft: 'auto',
    marginRight: spacing.sm,
    alignItems: 'flex-end',
    justifyContent: 'center',
  },
  tabs: { flexDirection: 'row', borderBottomWidth: StyleSheet.hairlineWidth },
  tab: { flex: 1, alignItems: 'center', paddingVertical: spacing.smd, borderBottomWidth: 3 },
  tabText: { ...typography.caption1, fontWeight: '700', letterSpacing: 0.6 },
});
