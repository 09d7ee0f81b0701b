// One objective of a problem behaviour: its history and its configuration, with the next step in its life as the main action.
import { type RouteProp, useRoute } from '@react-navigation/native';
import { StyleSheet, View } from 'react-native';
import {
  ACTION_BUTTON_MIN_HEIGHT,
  PrimaryActionButton,
} from '../../../components/buttons/PrimaryActionButton';
import { SegmentedControl } from '../../../components/fields/SegmentedControl';
import { useFooterGrowth } from '../../../components/hooks/useFooterGrowth';
import { ListNotice } from '../../../components/lists/ListNotice';
import { ReadFailure } from '../../../components/lists/ReadFailure';
import { useIsDesktop, useReadableColumnStyle } from '../../../components/page/layoutHooks';
import { ABOVE_CARD_AREA_STYLE } from '../../../ground/theme/layoutConstants';
import { spacing } from '../../../ground/theme/themeTokens';
import type { StudentsParams } from '../../../routes/routes';
import { useAppColorScheme } from '../../../stores/useAppearanceStore';
import { ObjectiveFrame } from '../ObjectiveFrame';
import { ObjectiveConfigurationTab } from './ObjectiveConfigurationTab';
import { ObjectiveHeader } from './ObjectiveHeader';
import { ObjectiveHistoryTab } from './ObjectiveHistoryTab';
import { type ObjectiveScreen, useObjectiveScreen } from './useObjectiveScreen';

/**
 * "as const" keeps the keys as literal types, so the control can only hand back "history" or
 * "configuration".
 */
const TABS = [
  { key: 'history', label: 'History', accessibilityLabel: 'History tab' },
  { key: 'configuration', label: 'Configuration', accessibilityLabel: 'Configuration tab' },
] as const;

/**
 * Calls useObjectiveScreen once and hands the result to the header and the body. Both therefore
 * see the same tab, status and main action; a second call in a child could hold a state of its
 * own. While the main action is loading, the frame is told to lock interaction.
 */
export function ObjectiveDetailsScreen() {
  const { objectiveId, patientId, canEditCarePlan } =
    useRoute<RouteProp<StudentsParams, 'ObjectiveDetails'>>().params;
  const screen = useObjectiveScreen();
  const isDark = useAppColorScheme() === 'dark';
  const isDesktop = useIsDesktop();
  const readableColumn = useReadableColumnStyle();
  const { growth, onLayout } = useFooterGrowth();
  // The toolbar of a desktop window holds it.
  const pinnedAction = isDesktop ? null : screen.statusAction;
  // The height that the pinned button covers: its gap to the bottom, its minimum height and
  // whatever it has grown beyond that. With a growth of 12 that is spacing.md +
  // ACTION_BUTTON_MIN_HEIGHT + 12, and 0 with nothing pinned. The tabs keep this much free, or
  // their last rows would end up under the button.
  const pinnedHeight = pinnedAction ? spacing.md + ACTION_BUTTON_MIN_HEIGHT + growth : 0;
  return (
    <ObjectiveFrame
      objectiveId={objectiveId}
      patientId={patientId}
      canEditCarePlan={canEditCarePlan}
      interactionLocked={screen.statusAction?.loading}
    >
      <ObjectiveHeader screen={screen} />
      {screen.isUnconfigured ? null : (
        <View style={ABOVE_CARD_AREA_STYLE}>
          <View style={readableColumn}>
            <SegmentedControl
              segments={TABS}
              value={screen.tab}
              onChange={screen.setTab}
              accessibilityRole="tab"
              dark={isDark}
            />
          </View>
        </View>
      )}
      <View style={styles.body}>
        <ObjectiveBody screen={screen} bottomInset={pinnedHeight} />
        {pinnedAction ? (
          <View style={styles.footer}>
            <PrimaryActionButton {...pinnedAction} onLayout={onLayout} />
          </View>
        ) : null}
      </View>
    </ObjectiveFrame>
  );
}

/**
 * Tells a failed read, which can be tried again, from an objective that does not exist. While the
 * first read runs there is no objective either, but then a tab is rendered and shows the progress
 * itself. An unconfigured objective gets its configuration whatever the tab says, because the
 * control for switching is hidden then.
 */
function ObjectiveBody(props: { readonly screen: ObjectiveScreen; readonly bottomInset: number }) {
  const { objective, isLoading, hasFailed, isUnconfigured, tab } = props.screen;
  if (!objective && !isLoading) {
    return hasFailed ? (
      <ReadFailure text="Could not load this objective." onRetry={props.screen.readAgain} />
    ) : (
      <ListNotice icon="help-circle-outline" text="Objective not found." />
    );
  }
  return tab === 'history' && !isUnconfigured ? (
    <ObjectiveHistoryTab {...props} />
  ) : (
    <ObjectiveConfigurationTab {...props} />
  );
}

/**
 * The footer floats over the body, so it takes no room in the layout. Its bottom offset is the
 * spacing.md counted in pinnedHeight; change the two together.
 */
const styles = StyleSheet.create({
  body: { flex: 1 },
  footer: { position: 'absolute', left: spacing.md, right: spacing.md, bottom: spacing.md },
});
