// Where the entries of the care plan libraries lead.
import { type RouteProp, useNavigation, useRoute } from '@react-navigation/native';
import type { CarePlanSearchResult } from '../../../queries/carePlan/searchCarePlanLibrary';
import type { StudentsParams } from '../../../routes/routes';
import type { CarePlanNavigation } from '../CarePlanNavigation';
import type { BrowseItem } from './useBrowseLevels';

type Drill = (domain: { readonly id: string; readonly name: string }, fromRoot?: boolean) => Promise<void>;

/**
 * Entries reached by browsing take their domain from the level on screen, while search hits bring
 * their own, as they may come from anywhere in the library.
 */
export function useOpenSelection(levelTitle: string, drill: Drill, clearSearch: () => void) {
  const navigation = useNavigation<CarePlanNavigation>();
  const { carePlanId, canEditCarePlan, episodeOfCareId } =
    useRoute<RouteProp<StudentsParams, 'CarePlanItemSelection'>>().params;
  const learner = { carePlanId, episodeOfCareId };

  // Search hits can bring empty strings; these become undefined, so the next screen sees a missing
  // parameter and not an empty one.
  const openBehaviors = (categoryConceptId: string, categoryName: string) =>
    navigation.navigate('Behaviors', {
      ...learner,
      categoryConceptId: categoryConceptId || undefined,
      categoryName: categoryName || undefined,
    });

  const openItem = (item: BrowseItem) => {
    // The promise can be dropped because `drill` reports a failed read itself.
    if (item.action === 'drill-domain') return void drill(item);
    if (item.action === 'navigate-behaviors') return openBehaviors(item.id, item.name);
    // Only sub-domains get this far, and they stand on the level of their domain, so the title of
    // that level is the domain's name.
    navigation.navigate('Goals', {
      ...learner,
      subDomainConceptId: item.id,
      subDomainName: item.name,
      domainName: levelTitle,
      canEditCarePlan,
    });
  };

  const openResult = (result: CarePlanSearchResult) => {
    const { resultType, id, name, subDomainId, subDomainName, goalPdgId } = result;
    if (resultType === 'behavior') return openBehaviors(id, name);
    // A single behaviour opens the list of its category, whose id and name are in the sub-domain
    // fields.
    if (resultType === 'behavior-item') return openBehaviors(subDomainId, subDomainName);
    // The search must be cleared, because its answer would otherwise hide the level being opened.
    // The domain goes directly below the root, wherever the clinician was before searching.
    if (resultType === 'domain') {
      clearSearch();
      return void drill({ id, name }, true);
    }
    const place = {
      ...learner,
      subDomainName: subDomainName || undefined,
      domainName: result.domainName || undefined,
      canEditCarePlan,
    };
    // Targets always lead to the list of targets, and goals do so if they have a definition id.
    // Sub-domains, and goals without that id, fall through to the list of goals.
    if (resultType === 'target' || (resultType === 'goal' && goalPdgId)) {
      // A goal is named by the hit itself, a target by the goal it belongs to.
      const goalName = resultType === 'target' ? result.goalName : name;
      navigation.navigate('Targets', {
        ...place,
        goalId: carePlanId,
        goalDefinitionId: goalPdgId || undefined,
        goalName: goalName || undefined,
      });
    } else navigation.navigate('Goals', { ...place, subDomainConceptId: subDomainId || undefined });
  };
  return { openItem, openResult };
}
