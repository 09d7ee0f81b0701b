// The care plan of a learner for one time frame: goals and behaviours with their targets, and the ways to them.
import { type RouteProp, useNavigation, useRoute } from '@react-navigation/native';
import { StyleSheet, Text, View } from 'react-native';
import { FloatingAddButton } from '../../../components/buttons/FloatingAddButton';
import { Spinner } from '../../../components/display/Spinner';
import { SearchField } from '../../../components/fields/SearchField';
import { SegmentedControl } from '../../../components/fields/SegmentedControl';
import { ToggleSwitch } from '../../../components/fields/ToggleSwitch';
import { usePalette } from '../../../components/hooks/usePalette';
import { ReadFailure } from '../../../components/lists/ReadFailure';
import { useIsDesktop } from '../../../components/page/layoutHooks';
import { ABOVE_CARD_AREA_STYLE } from '../../../ground/theme/layoutConstants';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import type { CarePlanTimeFrame } from '../../../queries/carePlan/carePlanTimeFrame';
import type { StudentsParams } from '../../../routes/routes';
import { useAppColorScheme } from '../../../stores/useAppearanceStore';
import type { CarePlanNavigation } from '../CarePlanNavigation';
import { CarePlanList } from './CarePlanList';
import { AddCue } from './EmptyCarePlan';
import type { CarePlanTabState } from './useCarePlanTab';

/**
 * The order here is the order of the segments. Each label also forms the accessibility label, such
 * as "Past time frame".
 */
const TIME_FRAMES: readonly { readonly key: CarePlanTimeFrame; readonly label: string }[] = [
  { key: 'future', label: 'Future' },
  { key: 'inProgress', label: 'In Progress' },
  { key: 'past', label: 'Past' },
];

/**
 * Appears only when a read failed and no rows for the present question are left to show; a failed
 * repeat read keeps the earlier rows on screen.
 */
const NOT_READ = 'The care plan could not be loaded. What is stored has not changed.';

/**
 * Draws what `useCarePlanTab` holds and keeps no state of its own. Below the controls stands
 * exactly one of spinner, failure or list, while the time frames can be changed in all three
 * cases.
 */
export function CarePlanTab({ plan }: { readonly plan: CarePlanTabState }) {
  // These `rows` are the loaded ones, before search and folding, so a plan whose groups are all
  // folded doesn't count as empty here.
  const { rows, isLoading, timeFrame, isEditor, search } = plan;
  const palette = usePalette();
  const isDesktop = useIsDesktop();
  const scheme = useAppColorScheme();
  const navigation = useNavigation<CarePlanNavigation>();
  // Works only under the route `StudentDetails`. Its `patientId` is handed on as `carePlanId` when
  // the add button opens the item selection.
  const { patientId, episodeOfCareId } = useRoute<RouteProp<StudentsParams, 'StudentDetails'>>().params;
  // The switch is offered where there are targets to narrow, but it also stays once it is on. With
  // three targets in progress and none of them active, turning it on leaves no target rows;
  // without the check of `activeOnly` the switch would vanish and couldn't be turned off. The same
  // check keeps it in place while the narrowed rows load.
  const offersActiveOnly =
    timeFrame === 'inProgress' &&
    !search.isOpen &&
    (plan.activeOnly || rows.some(({ type }) => type === 'target'));
  // The cue waits for a finished read that found no rows in Future, so it can't flash up during
  // loading. The add button needs no rows and stays through loading and failure, but is left out
  // on desktop. Badges come from `unreadTargets`, which is empty for anyone who can't edit and
  // after a failed read.
  return (
    <View style={[styles.tab, { backgroundColor: palette.background }]}>
      <View style={ABOVE_CARD_AREA_STYLE}>
        <SegmentedControl
          accessibilityRole="tab"
          dark={scheme === 'dark'}
          segments={TIME_FRAMES.map(({ key, label }) => ({
            key,
            label,
            accessibilityLabel: `${label} time frame`,
            badge: plan.unreadTargets.some((target) => target.timeFrame === key),
          }))}
          value={timeFrame}
          onChange={plan.setTimeFrame}
        />
        {search.isOpen && !isDesktop ? (
          <SearchField
            variant="outlined"
            value={search.query}
            onChangeText={search.setQuery}
            inputRef={search.inputRef}
            placeholder="Search targets and goals…"
            accessibilityLabel="Search targets"
            theme={palette}
          />
        ) : null}
        {offersActiveOnly ? (
          <View style={styles.activeOnly}>
            <Text style={[typography.subhead, { color: palette.textSecondary }]}>Show Active Only</Text>
            <ToggleSwitch
              value={plan.activeOnly}
              onValueChange={plan.setActiveOnly}
              accessibilityLabel="Show active only toggle"
            />
          </View>
        ) : null}
      </View>
      {isLoading ? (
        <Spinner size="small" color={palette.primary} style={styles.loading} />
      ) : plan.hasFailed ? (
        <ReadFailure text={NOT_READ} onRetry={plan.readAgain} />
      ) : (
        <CarePlanList plan={plan} />
      )}
      {isEditor && !isLoading && !plan.hasFailed && rows.length === 0 && timeFrame === 'future' ? (
        <AddCue isBelowToolbar={isDesktop} />
      ) : null}
      {isEditor && !isDesktop ? (
        <FloatingAddButton
          bottom={24}
          accessibilityLabel="Add to care plan"
          onPress={() =>
            navigation.navigate('CarePlanItemSelection', {
              carePlanId: patientId,
              canEditCarePlan: true,
              episodeOfCareId,
            })
          }
        />
      ) : null}
    </View>
  );
}

/**
 * `tab` takes the remaining height and is also the box against which `AddCue` is placed
 * absolutely, so its size decides where the arrow ends up.
 */
const styles = StyleSheet.create({
  tab: { flex: 1 },
  activeOnly: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'flex-end',
    gap: spacing.sm,
    minHeight: 40,
    paddingHorizontal: spacing.md,
  },
  loading: { padding: spacing.lg },
});
