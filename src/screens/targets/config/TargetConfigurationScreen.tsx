// A learner's target: the history of its data, and its configuration.
import { type RouteProp, useRoute } from '@react-navigation/native';
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { SegmentedControl } from '../../../components/fields/SegmentedControl';
import { useReadableColumnStyle } from '../../../components/page/layoutHooks';
import { ABOVE_CARD_AREA_STYLE } from '../../../ground/theme/layoutConstants';
import { spacing } from '../../../ground/theme/themeTokens';
import type { StudentsParams } from '../../../routes/routes';
import { useAppColorScheme } from '../../../stores/useAppearanceStore';
import { ObjectiveFrame } from '../../behaviors/ObjectiveFrame';
import { LoadingScreen } from './LoadingScreen';
import { ConfigurationTab } from './target/ConfigurationTab';
import { HistoryTab } from './target/HistoryTab';
import { TargetHeader, type TargetTab } from './target/TargetHeader';
import { type LoadedTarget, useTarget } from './target/useTarget';
import { useTargetForm } from './target/useTargetForm';

/**
 * The constant assertion keeps the keys as literal types, so the control's value and the tab state
 * can be checked against each other.
 */
const TABS = [
  { key: 'history', label: 'History', accessibilityLabel: 'History tab' },
  { key: 'configuration', label: 'Configuration', accessibilityLabel: 'Configuration tab' },
] as const;
/** There is no history worth opening on yet. */
const STATUSES_WITHOUT_HISTORY: readonly string[] = ['future', 'future-unconfigured'];

/**
 * Splits loading from editing: the form hooks in LoadedScreen need a target, so they run in a
 * component that is mounted only when there is one.
 */
export function TargetConfigurationScreen() {
  const { target, ...loaded } = useTarget();
  // Keyed by the id: another target gets a fresh form and its own opening tab, while a reload of
  // the same one keeps the chosen tab and the state of the form.
  if (target) return <LoadedScreen key={target.form.id} target={target} reload={loaded.reload} />;
  return <LoadingScreen title="Target Details" loaded={loaded} notFound="Target not found." />;
}

interface LoadedScreenProps {
  readonly target: LoadedTarget;
  readonly reload: () => Promise<void>;
}

/**
 * Holds the one form that the header and both tabs work on. Only the open tab is mounted, so edits
 * kept inside a tab would be lost on switching; here they outlive it.
 */
function LoadedScreen({ target, reload }: LoadedScreenProps) {
  // Without the route parameter the user counts as one who may not edit the care plan.
  const {
    targetId,
    patientId,
    canEditCarePlan = false,
  } = useRoute<RouteProp<StudentsParams, 'TargetConfiguration'>>().params;
  const isDark = useAppColorScheme() === 'dark';
  const readableColumn = useReadableColumnStyle();
  const form = useTargetForm(target, canEditCarePlan, reload);
  // The status decides only where the screen opens. A target in "future" starts on its
  // configuration and one in another phase on its history; a later change of status doesn't move
  // the user to another tab.
  const [tab, setTab] = useState<TargetTab>(
    STATUSES_WITHOUT_HISTORY.includes(form.savedStatus) ? 'configuration' : 'history',
  );
  // The patient comes from the route if given, otherwise from the loaded target, and a null
  // becomes undefined. The frame is locked while there are unsaved edits.
  return (
    <ObjectiveFrame
      objectiveId={targetId}
      patientId={patientId ?? target.form.patientId ?? undefined}
      canEditCarePlan={canEditCarePlan}
      interactionLocked={form.isDirty}
    >
      <TargetHeader form={form} tab={tab} canEditCarePlan={canEditCarePlan} />
      <View style={[styles.tabs, ABOVE_CARD_AREA_STYLE]}>
        <View style={readableColumn}>
          <SegmentedControl segments={TABS} value={tab} onChange={setTab} dark={isDark} />
        </View>
      </View>
      {tab === 'history' ? (
        <HistoryTab form={form} reload={reload} canEditCarePlan={canEditCarePlan} />
      ) : (
        <ConfigurationTab form={form} />
      )}
    </ObjectiveFrame>
  );
}

const styles = StyleSheet.create({
  tabs: { paddingVertical: spacing.sm },
});
