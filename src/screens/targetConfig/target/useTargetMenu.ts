// What can be done with a target beside editing it.
import { useNavigation } from '@react-navigation/native';
import type { ActionMenuAction } from '../../../components/controls/ActionMenu';
import { featureFlagService } from '../../../services/flags/featureFlagService';
import type { CarePlanNavigation } from '../../carePlan/CarePlanNavigation';
import type { TargetForm } from './useTargetForm';

/**
 * A menu action together with its condition and its effect. Both extras stay inside the hook, as
 * callers receive only id and title.
 */
interface MenuEntry extends ActionMenuAction {
  readonly isOffered: boolean;
  readonly open: () => void;
}

/**
 * Builds the menu from the rights of the user and the feature flags. The caller shows `actions`
 * and passes the chosen id to `select`.
 */
export function useTargetMenu({ saved, hasData, hasActiveData }: TargetForm, canEditCarePlan: boolean) {
  const navigation = useNavigation<CarePlanNavigation>();
  const { form } = saved;
  const targetId = form.id;
  const { ownDefinitionId: planDefGoalId, carePlanId } = form;
  // Rebuilt on each render, so the navigation calls carry the current hasData and hasActiveData.
  // The order here is the order in the menu.
  const entries: readonly MenuEntry[] = [
    {
      id: 'change-phase',
      title: 'Change phase',
      isOffered: canEditCarePlan && featureFlagService.isEnabled('enableQuickPhaseChange'),
      open: () => navigation.navigate('QuickChangePhase', { targetId, hasData, hasActiveData }),
    },
    {
      id: 'clone-target',
      title: 'Clone target',
      isOffered: canEditCarePlan && featureFlagService.isEnabled('enableCloneTarget'),
      open: () => navigation.navigate('CloneTarget', { targetId, canEditCarePlan }),
    },
    {
      id: 'target-definition',
      title: 'Target definition',
      isOffered: true,
      // Offered without the right to edit, so that right is passed along for the screen to act on.
      open: () => navigation.navigate('TargetDefinition', { targetId, canEditCarePlan }),
    },
    {
      id: 'default-configuration',
      title: 'Use as default configuration',
      isOffered:
        canEditCarePlan &&
        planDefGoalId !== null &&
        featureFlagService.isEnabled('enableDefaultTargetConfiguration') &&
        featureFlagService.isEnabled('enableDefaultConfigurationFromTarget'),
      // The entry is offered only when planDefGoalId isn't null, so its fallback here just
      // satisfies the type.
      open: () =>
        navigation.navigate('LibraryTargetConfig', {
          planDefGoalId: planDefGoalId ?? '',
          carePlanId: carePlanId ?? '',
          targetName: form.name,
          goalName: form.goalName,
          domainName: form.domainName,
          subDomainName: form.subDomainName,
          canEditCarePlan,
          prefillFromTargetId: targetId,
        }),
    },
  ];
  // Both the list and the lookup use this filtered array, so an entry that isn't offered can't be
  // opened by its id either.
  const offered = entries.filter(({ isOffered }) => isOffered);
  return {
    actions: offered.map(({ id, title }): ActionMenuAction => ({ id, title })),
    // An id that matches no offered entry does nothing.
    select: (selectedId: string) => offered.find(({ id }) => id === selectedId)?.open(),
  };
}
