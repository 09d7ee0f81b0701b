// What the screen of an objective shows and offers, put together from the objective, its configuration and its history.
import { type RouteProp, useNavigation, useRoute } from '@react-navigation/native';
import { useState } from 'react';
import { Alert } from 'react-native';
import { goalStatusDisplay } from '../../../components/icons/goalStatusDisplay';
import { runCarePlanCommand } from '../../../ground/platform/commandGate';
import { moveTargetToPhase } from '../../../queries/targets/targetPhases';
import type { StudentsParams } from '../../../routes/routes';
import type { CarePlanNavigation } from '../../carePlan/CarePlanNavigation';
import { placeText } from '../../carePlan/placeText';
import { isAbcObservationObjective } from '../../targets/history/add/isAbcObservationObjective';
import { statusAction } from './statusAction';
import { useAbcReportExport } from './useAbcReportExport';
import { useObjective } from './useObjective';
import { useObjectiveHistory } from './useObjectiveHistory';

/**
 * The hook filters these by id: the report is offered for ABC objectives, whoever looks, and the
 * change of phase to those who can edit the care plan. The list can end up empty.
 */
const OBJECTIVE_MENU_ACTIONS = [
  { id: 'change-phase', title: 'Change phase', image: 'arrow.triangle.2.circlepath' },
  { id: 'export-report', title: 'Export report', image: 'square.and.arrow.up' },
] as const;

export type ObjectiveScreen = ReturnType<typeof useObjectiveScreen>;

export function useObjectiveScreen() {
  const { params } = useRoute<RouteProp<StudentsParams, 'ObjectiveDetails'>>();
  const { objectiveId, patientId, canEditCarePlan = false } = params;
  const navigation = useNavigation<CarePlanNavigation>();
  const loaded = useObjective();
  const history = useObjectiveHistory();
  const { objective, status, setLifecycleStatus } = loaded;
  // The name in the loaded objective comes first, then the one from the route while it loads, then
  // an empty text.
  const patientName = objective?.patientName ?? params.patientName ?? '';
  const path = placeText(objective?.categoryName, objective?.behaviorName);
  const statusDisplay = status ? goalStatusDisplay(status) : null;
  const isAbc = isAbcObservationObjective(objective?.formOfMeasure);
  // The header is null until the objective is there, and an export asked for before that does
  // nothing.
  const report = useAbcReportExport(
    objectiveId,
    objective && {
      learnerName: patientName,
      objectiveTitle: objective.name,
      path: path || null,
      statusLabel: statusDisplay?.label ?? null,
    },
  );

  const configure = () =>
    navigation.navigate('BehaviorConfiguration', { behaviorId: objectiveId, patientId, canEditCarePlan });
  const [isChangingStatus, setIsChangingStatus] = useState(false);
  // The command comes first. Only when it succeeds does the shown status change and the history
  // reload, so after a failure the screen still shows the old phase beside the alert.
  const setStatus = async (lifecycleStatus: string) => {
    setIsChangingStatus(true);
    try {
      // `setLifecycleStatus` clears the achievement status in the same way, so what is shown at
      // once agrees with what was stored.
      const phase = { lifecycleStatus, achievementStatusId: null };
      await runCarePlanCommand(() => moveTargetToPhase(objectiveId, phase));
      setLifecycleStatus(lifecycleStatus);
      history.onPhaseChange();
    } catch {
      Alert.alert('Error', 'Failed to update objective status.');
    }
    // Reached after success and failure alike, because the catch block neither returns nor throws.
    setIsChangingStatus(false);
  };
  // While the history is unknown, `hasData` may be false merely because nothing was read. No step
  // is offered until then, since `statusAction` is given that value.
  const nextStep =
    canEditCarePlan && objective && !history.isUnknown
      ? statusAction({
          status,
          hasData: history.hasData,
          configure,
          setStatus: (lifecycleStatus) => void setStatus(lifecycleStatus),
        })
      : null;
  return {
    ...loaded,
    history,
    patientName,
    path,
    statusDisplay,
    isAbc,
    isUnconfigured: status === 'future-unconfigured',
    setReportRange: report.setRange,
    edit: canEditCarePlan && objective ? configure : null,
    menuActions: OBJECTIVE_MENU_ACTIONS.filter(({ id }) =>
      id === 'export-report' ? isAbc : canEditCarePlan,
    ),
    // Any id other than 'export-report' opens the change of phase, so a third menu entry needs its
    // own branch here.
    selectMenuAction: (id: string) => {
      if (id === 'export-report') report.exportReport();
      else navigation.navigate('QuickChangePhase', { targetId: objectiveId, isBehavior: true });
    },
    // A change that waits for others would be recorded again.
    statusAction: nextStep && { ...nextStep, loading: isChangingStatus },
  };
}
