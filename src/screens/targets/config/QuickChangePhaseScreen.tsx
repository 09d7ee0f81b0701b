// Moves a target or an objective to another phase with one press.
import { type RouteProp, useNavigation, useRoute } from '@react-navigation/native';
import { useCallback, useState } from 'react';
import { Alert, ScrollView, StyleSheet, View } from 'react-native';
import { SavingOverlay } from '../../../components/display/SavingOverlay';
import { ScreenHeader } from '../../../components/headers/ScreenHeader';
import { useFollowStoredData } from '../../../components/hooks/useFollowStoredData';
import { useLoaded } from '../../../components/hooks/useLoaded';
import { usePalette } from '../../../components/hooks/usePalette';
import { GroupedList } from '../../../components/lists/GroupedList';
import { useReadableColumnStyle } from '../../../components/page/layoutHooks';
import { getAppDataWriteEpoch } from '../../../database/base/appDataWriteEpoch';
import { logger } from '../../../ground/logger/logger';
import { runCarePlanCommand } from '../../../ground/platform/commandGate';
import { spacing } from '../../../ground/theme/themeTokens';
import { loadTargetStatus } from '../../../queries/targets/loadTargetStatus';
import { loadTargetDataState } from '../../../queries/targets/targetHistory';
import { moveTargetToPhase } from '../../../queries/targets/targetPhases';
import type { StudentsParams } from '../../../routes/routes';
import {
  GOAL_STATUS_MENU_ORDER,
  GOAL_STATUS_OPTIONS,
  GOAL_STATUS_VALUES,
} from '../../../shared/targets/goalStatus';
import { goalStatusMenuOptions } from '../../../shared/targets/goalStatusBadge';
import { useIsLastScreen } from '../../carePlan/useIsLastScreen';
import { type HistoryNavigation, markHistoryChanged } from '../history/dataPointRoutes';
import { LoadingScreen } from './LoadingScreen';
import { PickerRow } from './pickers/PickerRow';

const TITLE = 'Change Phase';
const NAME = 'QuickChangePhaseScreen';

/**
 * A press on a row writes the phase at once; there is no separate save. The screen closes itself
 * after a successful write and stays open for another try after a failed one.
 */
export function QuickChangePhaseScreen() {
  const { params } = useRoute<RouteProp<StudentsParams, 'QuickChangePhase'>>();
  const { targetId, isBehavior = false } = params;
  const navigation = useNavigation<HistoryNavigation>();
  const palette = usePalette();
  const readableColumn = useReadableColumnStyle();
  // Shows the overlay and blocks further changes. It is set back only on failure, so after a
  // success the overlay stays until the screen is gone.
  const [isSaving, setIsSaving] = useState(false);
  const isLastScreen = useIsLastScreen();
  // The function is passed, not called, so React runs it once on mount. The epoch therefore stays
  // that of the opening, however often the screen renders or reloads.
  const [openedAt] = useState(getAppDataWriteEpoch);
  // Both dependencies matter: the params carry what the opener knew about the data, and openedAt
  // tells whether that may still be used.
  const { value, ...loaded } = useLoaded(
    NAME,
    useCallback(() => readPhase(params, openedAt), [params, openedAt]),
  );
  useFollowStoredData(() => void loaded.reload());
  // Stands after all hooks, as React needs the same hooks in the same order on each render, with
  // or without a value.
  if (!value) return <LoadingScreen title={TITLE} loaded={loaded} notFound="Target not found." />;

  // Finds the option, writes the phase, then leaves. The menu only passes a value; what is stored
  // comes from the matching entry in GOAL_STATUS_OPTIONS.
  const change = async (chosen: string) => {
    const option = GOAL_STATUS_OPTIONS.find((candidate) => candidate.value === chosen);
    // A value without an entry is ignored, and so is a press while a change is being saved.
    if (!option || isSaving) return;
    setIsSaving(true);
    try {
      // One option stands for two stored fields, the lifecycle and the achievement status; they
      // are passed together so that the target doesn't end up with half of a phase.
      const { dbValue: lifecycleStatus, achievementStatusId } = option;
      // Also for the phase that is shown: a rule or a colleague may have changed it since.
      await runCarePlanCommand(() => moveTargetToPhase(targetId, { lifecycleStatus, achievementStatusId }));
      // Asked after the write and not at the press, since the user may have moved on while it ran.
      // In that case the phase stays changed, but the navigation is left alone.
      if (!isLastScreen()) return;
      markHistoryChanged(navigation);
      navigation.goBack();
    } catch (error) {
      logger.child(NAME).error('Failed to change the phase', error);
      Alert.alert('Error', 'Failed to update objective status.');
      // Lifts the overlay so that the user can choose again or cancel.
      setIsSaving(false);
    }
  };
  // Behaviors list their phases in another order than other targets do.
  const order = isBehavior ? GOAL_STATUS_VALUES : GOAL_STATUS_MENU_ORDER;
  const options = goalStatusMenuOptions(value.status, value.hasData, value.hasActiveData, palette, order);
  return (
    <View style={[styles.fill, { backgroundColor: palette.background }]}>
      <ScreenHeader
        flat
        title={TITLE}
        leadingAction={{ text: 'Cancel', label: 'Cancel', onPress: navigation.goBack }}
      />
      <ScrollView contentContainerStyle={[styles.content, readableColumn]}>
        <GroupedList separatorHeight={0}>
          {options.map((option) => (
            <PickerRow
              key={option.value}
              item={option}
              isSelected={option.value === value.status}
              onPress={() => void change(option.value)}
            />
          ))}
        </GroupedList>
      </ScrollView>
      <SavingOverlay visible={isSaving} theme={palette} />
    </View>
  );
}

/**
 * Gives the phase and whether there is data, which together decide the menu. Opened at epoch 7 and
 * read at 7, the flags from the params are used; after a write has moved it to 8, they are read
 * from the database.
 */
async function readPhase(params: StudentsParams['QuickChangePhase'], openedAt: number) {
  const { targetId, isBehavior = false, hasData, hasActiveData } = params;
  // Awaited before the epoch is compared, so a write that comes in during this read counts as
  // well.
  const status = await loadTargetStatus(targetId, isBehavior);
  // Null makes the screen say that the target was not found.
  if (!status) return null;
  // What the screen below knew holds until something is written: a session may record data meanwhile.
  const isAsOpened = openedAt === getAppDataWriteEpoch();
  // Both flags have to be given. The test is for undefined because false is a valid answer: it
  // means there is no data, not that nobody knew.
  if (isAsOpened && hasData !== undefined && hasActiveData !== undefined) {
    return { status, hasData, hasActiveData };
  }
  return { status, ...(await loadTargetDataState(targetId)) };
}

const styles = StyleSheet.create({ fill: { flex: 1 }, content: { paddingTop: spacing.sm } });
