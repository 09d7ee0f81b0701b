// What can be done with a target beside editing it.
import { useNavigation } from '@react-navigation/native';
import type { ActionMenuAction } from '../../../../components/buttons/ActionMenu';
import { featureFlagService } from '../../../../ground/flags/featureFlagService';
import type { CarePlanNavigation } from '../../../carePlan/CarePlanNavigation';
import type { TargetForm } from './useTargetForm';

/**
 * Adds to a menu action what stays inside the hook: whether the entry is offered, and what it
 * opens.
 */
interface MenuEntry extends ActionMenuAction {
  readonly isOffered: boolean;
  readonly open: () => void;
}

/**
 * One list feeds both results: `actions` is what the menu draws, `select` takes the id that it
 * hands back. A new entry needs its id, title, condition and route in that list alone.
 */
export function useTargetMenu({ saved, hasData, hasActiveData }: TargetForm, canEditCarePlan: boolean) {
  const navigation = useNavigation<CarePlanNavigation>();
  const targetId = saved.form.id;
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
      open: () => navigation.navigate('TargetDefinition', { targetId, canEditCarePlan }),
    },
  ];
  const offered = entries.filter(({ isOffered }) => isOffered);
  return {
    actions: offered.map(({ id, title }): ActionMenuAction => ({ id, title })),
    // Looks among the offered entries, not among all of them. The id of a hidden or unknown entry
    // finds nothing, and `?.` then leaves the navigation alone.
    select: (selectedId: string) => offered.find(({ id }) => id === selectedId)?.open(),
  };
}
