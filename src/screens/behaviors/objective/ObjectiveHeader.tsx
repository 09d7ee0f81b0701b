// The header of an objective: a toolbar with everything that can be done in a desktop window, a plain header elsewhere.
import { type RouteProp, useNavigation, useRoute } from '@react-navigation/native';
import { StyleSheet } from 'react-native';
import { ActionMenuButton } from '../../../components/buttons/ActionMenuButton';
import { Button } from '../../../components/buttons/Button';
import { Spinner } from '../../../components/display/Spinner';
import { StatusChip } from '../../../components/display/StatusChip';
import { DesktopPageToolbar } from '../../../components/headers/DesktopPageToolbar';
import { ScreenHeader } from '../../../components/headers/ScreenHeader';
import { usePalette } from '../../../components/hooks/usePalette';
import { useIsDesktop } from '../../../components/page/layoutHooks';
import { spacing } from '../../../ground/theme/themeTokens';
import type { StudentsParams } from '../../../routes/routes';
import type { CarePlanNavigation } from '../../carePlan/CarePlanNavigation';
import { placeText } from '../../carePlan/placeText';
import { BreadcrumbAboveCards, BreadcrumbTitle } from '../../targets/config/header/BreadcrumbTitle';
import { TargetStatusBadge } from '../../targets/config/header/TargetStatusBadge';
import { HistoryAddToolbarActions } from '../../targets/history/add/HistoryAddToolbarActions';
import { type HistoryAddActions, historyAddActions } from '../../targets/history/add/historyAddActions';
import type { ObjectiveScreen } from './useObjectiveScreen';

interface ObjectiveHeaderProps {
  readonly screen: ObjectiveScreen;
}

const TITLE = 'Objective Details';
/**
 * Statuses in which the configuration tab offers no way to add data. Typed as plain strings so
 * that any status can be looked up, also the empty string that stands in for a missing one.
 */
const STARTED_STATUSES: readonly string[] = ['future-unconfigured', 'in-progress', 'active'];

/**
 * Two components instead of one with branches, since each calls hooks of its own: only the desktop
 * one works out the add actions. Crossing the width limit mounts the other header afresh.
 */
export function ObjectiveHeader(props: ObjectiveHeaderProps) {
  return useIsDesktop() ? <DesktopHeader {...props} /> : <NarrowHeader {...props} />;
}

/**
 * Carries the main action too, which the screen pins to the bottom in narrow windows only. The
 * title falls back from the objective's name to the learner's and then to a fixed text, and an
 * empty name counts as missing.
 */
function DesktopHeader({ screen }: ObjectiveHeaderProps) {
  const { objective, patientName, path, statusDisplay, edit, menuActions, statusAction } = screen;
  const { goBack } = useNavigation();
  const palette = usePalette();
  const addActions = useAddActions(screen);
  return (
    <>
      <DesktopPageToolbar
        title={objective?.name || patientName || TITLE}
        onBack={goBack}
        chip={statusDisplay ? <StatusChip label={statusDisplay.label} accent={statusDisplay.color} /> : null}
        actions={(collapsed) => (
          <>
            <HistoryAddToolbarActions actions={addActions} collapsed={collapsed} />
            {edit ? <Button label="Edit" accessibilityLabel="Edit configuration" onPress={edit} /> : null}
            {menuActions.length > 0 ? (
              <ActionMenuButton
                actions={menuActions}
                onSelect={screen.selectMenuAction}
                accessibilityLabel="More actions"
              />
            ) : null}
            {statusAction ? <Button variant="primary" {...statusAction} /> : null}
          </>
        )}
      />
      {objective ? (
        <BreadcrumbAboveCards
          path={placeText(patientName, path)}
          title={objective.name}
          theme={palette}
          style={styles.breadcrumb}
        />
      ) : null}
    </>
  );
}

/** What the toolbar adds to the history; a user who configures an objective without data can give it its first. */
function useAddActions(screen: ObjectiveScreen): HistoryAddActions | null {
  const { objective, status, history, isAbc, isUnconfigured, tab } = screen;
  const { canEditCarePlan = false, patientId } =
    useRoute<RouteProp<StudentsParams, 'ObjectiveDetails'>>().params;
  const navigation = useNavigation<CarePlanNavigation>();
  // Comes after the hooks, which have to run in the same order on every render, also while the
  // objective is still loading.
  if (!objective) return null;
  const options = {
    targetId: objective.id,
    targetName: objective.name,
    formOfMeasure: objective.formOfMeasure,
    patientName: objective.patientName,
    normalisedStatus: status,
    navigation,
    canEditCarePlan,
    hasData: history.hasData,
  };
  // An unconfigured objective shows its configuration even if the tab says "history", so it is
  // handled further down.
  if (tab === 'history' && !isUnconfigured) {
    // Nothing can be added while an empty history is still loading or has failed, as the body then
    // shows a spinner or an error. An ABC objective is the exception after a failure, because its
    // report appears without entries. Once there are entries, neither loading nor a failure takes
    // the actions away.
    if (history.isEmpty && (history.isLoading || (history.hasFailed && !isAbc))) return null;
    const { behaviorName } = objective;
    return historyAddActions({ ...options, showComment: true, behaviorName, patientId });
  }
  // The configuration tab offers to add data only to somebody who may edit, and only if it is
  // certain that there is none: an unknown history might hold some. For example, "baseline"
  // without data gets the actions, while "active" without data gets null. A missing status is not
  // in the list and so does not rule them out.
  const isStarted = STARTED_STATUSES.includes(status ?? '');
  if (!canEditCarePlan || history.hasData || history.isUnknown || isStarted) return null;
  return historyAddActions({ ...options, showConditionChange: false });
}

/**
 * Offers no add actions of its own; in a narrow window the history tab does that. The spinner wins
 * over the badge and the breadcrumb, so these two wait until loading has ended.
 */
function NarrowHeader({ screen }: ObjectiveHeaderProps) {
  const { objective, isLoading, patientName, path, status, edit, menuActions } = screen;
  const { goBack } = useNavigation();
  const palette = usePalette();
  // Stays empty when editing is not offered. The same goes for the menu below, which also needs a
  // loaded objective and at least one entry. The flatMap further down turns such empty values into
  // an empty array, so with neither present the header gets [] and not a list with gaps.
  const editAction = edit && { text: 'Edit', label: 'Edit configuration', onPress: edit };
  const menu = objective &&
    menuActions.length > 0 && {
      icon: 'ellipsis-horizontal',
      label: 'More actions',
      menuActions,
      onSelectMenuAction: screen.selectMenuAction,
    };
  return (
    <ScreenHeader
      flat
      title={patientName || TITLE}
      subtitle={patientName ? TITLE : undefined}
      onBack={goBack}
      trailingActions={[editAction, menu].flatMap((action) => action || [])}
    >
      {isLoading ? (
        <Spinner size="small" color={palette.primary} />
      ) : objective ? (
        <>
          <TargetStatusBadge status={status} />
          <BreadcrumbTitle path={path} title={objective.name} theme={palette} />
        </>
      ) : null}
    </ScreenHeader>
  );
}

const styles = StyleSheet.create({
  breadcrumb: { paddingTop: spacing.smd },
});
