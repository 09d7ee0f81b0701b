// The edit mode of a problem behaviour: its texts and its category, and the way to remove one that has no objectives.
import { type RouteProp, useRoute } from '@react-navigation/native';
import { useState } from 'react';
import { Alert } from 'react-native';
import { useDesktopEditLock } from '../../../components/hooks/useDesktopEditLock';
import { useLastKnown } from '../../../components/hooks/useLastKnown';
import { useLeaveGuard } from '../../../components/hooks/useLeaveGuard';
import { logger } from '../../../ground/logger/logger';
import { saveFormOverShown } from '../../../ground/platform/saveOverShown';
import { removalFailureText } from '../../../queries/StillUsedError';
import { TargetGoneError } from '../../../queries/targets/requireTarget';
import type { StudentsParams } from '../../../routes/routes';
import { type BehaviorCategory, listBehaviorCategories } from '../../../services/behaviors/behaviorLibrary';
import {
  type BehaviorPlan,
  type BehaviorPlanTexts,
  deleteBehaviorPlan,
  updateBehaviorPlan,
} from '../../../services/behaviors/behaviorPlans';
import { editsOver, type FormEdits, NO_FORM_EDITS, withEdits } from '../../../shared/edits/formEdits';
import { changedFields } from '../../../shared/edits/mergeEdit';
import { askToDiscardEdits } from '../askToDiscardEdits';

export interface BehaviorDraft extends BehaviorPlanTexts {
  readonly category: BehaviorCategory | null;
}

/** The texts, as the question between two people's calls them. */
const TEXT_LABELS = {
  name: 'Name of the Behavior',
  topography: 'Topography',
  antecedentIntervention: 'Antecedent Intervention',
  consequentialIntervention: 'Consequential Intervention',
};

const log = logger.child('BehaviorDetailsScreen');

export type BehaviorEditing = ReturnType<typeof useBehaviorEditing>;

export function useBehaviorEditing(storedPlan: BehaviorPlan | null, reload: () => Promise<void>) {
  const { behaviorId } = useRoute<RouteProp<StudentsParams, 'BehaviorDetails'>>().params;
  /** Null outside the edit mode. */
  const [entered, setEntered] = useState<FormEdits<BehaviorDraft> | null>(null);
  const [categories, setCategories] = useState<readonly BehaviorCategory[]>([]);
  const [isSaving, setIsSaving] = useState(false);
  const plan = useLastKnown(storedPlan, entered !== null);
  const stored = plan && draftOf(plan);
  const draft = stored && entered && { ...stored, ...editsOver(entered, stored, {}) };
  const changes = draft && changedFields(stored, draft);
  const hasChanged = changes !== null && Object.keys(changes).length > 0;
  const end = () => setEntered(null);
  useDesktopEditLock(entered !== null);
  const leave = useLeaveGuard(hasChanged, askToDiscardEdits);

  const start = async () => {
    if (!plan) return;
    try {
      setCategories(await listBehaviorCategories());
    } catch (error) {
      log.warn('Failed to load behavior categories:', error);
    }
    setEntered(NO_FORM_EDITS);
  };
  const save = async () => {
    if (!changes || !entered || isSaving) return;
    const { category, ...texts } = changes;
    setIsSaving(true);
    try {
      const isSaved = await saveFormOverShown(TEXT_LABELS, (replaceable) => {
        const shown = { ...entered.shown, ...replaceable };
        return updateBehaviorPlan(behaviorId, trimmed(texts), shown, category?.codeableConceptId);
      });
      if (isSaved) end();
      await reload();
    } catch (error) {
      log.error('Failed to save behavior:', error);
      const reason = error instanceof TargetGoneError ? error.message : 'Please try again.';
      Alert.alert('Error', `Failed to save changes. ${reason}`);
    } finally {
      setIsSaving(false);
    }
  };
  const remove = async () => {
    try {
      await deleteBehaviorPlan(behaviorId);
      leave();
    } catch (error) {
      log.error('Failed to delete behavior:', error);
      Alert.alert('Error', removalFailureText(error, 'Failed to remove behavior. Please try again.'));
    }
  };
  return {
    plan,
    draft,
    categories,
    hasChanged,
    isSaving,
    start: () => void start(),
    change: (part: Partial<BehaviorDraft>) =>
      setEntered((current) => stored && current && withEdits(current, part, stored, {})),
    save: () => void save(),
    cancel: () => (hasChanged ? askToDiscardEdits(end) : end()),
    remove: () =>
      Alert.alert('Remove behavior', 'Are you sure you want to remove this behavior?', [
        { text: 'Cancel', style: 'cancel' },
        { text: 'Remove', style: 'destructive', onPress: () => void remove() },
      ]),
  };
}

function draftOf(plan: BehaviorPlan): BehaviorDraft {
  const { name, topography, antecedentIntervention, consequentialIntervention } = plan;
  const {
    categoryConceptId: id,
    category: categoryName,
    categoryCodeableConceptId: codeableConceptId,
  } = plan;
  return {
    name,
    topography,
    antecedentIntervention,
    consequentialIntervention,
    category: id ? { id, name: categoryName, codeableConceptId } : null,
  };
}

const trimmed = (texts: Partial<BehaviorPlanTexts>): Partial<BehaviorPlanTexts> =>
  Object.fromEntries(Object.entries(texts).map(([name, text]) => [name, text.trim()]));
