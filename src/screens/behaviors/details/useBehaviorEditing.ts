// The edit mode of a problem behaviour: its texts and its category, and the way to remove one that has no objectives.
import { type RouteProp, useRoute } from '@react-navigation/native';
import { useState } from 'react';
import { Alert } from 'react-native';
import { useDesktopEditLock } from '../../../components/hooks/useDesktopEditLock';
import { useLeaveGuard } from '../../../components/hooks/useLeaveGuard';
import { generateId } from '../../../ground/ids/ids';
import { logger } from '../../../ground/logger/logger';
import type { StudentsParams } from '../../../routes/routes';
import { type BehaviorCategory, listBehaviorCategories } from '../../../services/behaviors/behaviorLibrary';
import {
  type BehaviorPlan,
  type BehaviorPlanTexts,
  deleteBehaviorPlan,
  setBehaviorCategory,
  updateBehaviorPlan,
} from '../../../services/behaviors/behaviorPlans';
import { changedValues } from '../../targets/config/target/targetEdits';
import { askToDiscardEdits } from '../askToDiscardEdits';

export interface BehaviorDraft extends BehaviorPlanTexts {
  readonly category: BehaviorCategory | null;
}

/** Colleagues may change the rest meanwhile. */
type BehaviorEdits = Partial<BehaviorDraft>;

const log = logger.child('BehaviorDetailsScreen');

export type BehaviorEditing = ReturnType<typeof useBehaviorEditing>;

export function useBehaviorEditing(plan: BehaviorPlan | null, reload: () => Promise<void>) {
  const { behaviorId } = useRoute<RouteProp<StudentsParams, 'BehaviorDetails'>>().params;
  /** Null outside the edit mode. */
  const [edits, setEdits] = useState<BehaviorEdits | null>(null);
  const [categories, setCategories] = useState<readonly BehaviorCategory[]>([]);
  const [isSaving, setIsSaving] = useState(false);
  const draft = plan && edits && { ...draftOf(plan), ...edits };
  const changes = plan && edits && changedValues(edits, draftOf(plan));
  const hasChanged = changes !== null && Object.keys(changes).length > 0;
  const end = () => setEdits(null);
  useDesktopEditLock(edits !== null);
  const leave = useLeaveGuard(hasChanged, askToDiscardEdits);

  const start = async () => {
    if (!plan) return;
    try {
      setCategories(await listBehaviorCategories());
    } catch (error) {
      log.warn('Failed to load behavior categories:', error);
    }
    setEdits({});
  };
  const save = async () => {
    if (!changes || isSaving) return;
    const { category, ...texts } = changes;
    setIsSaving(true);
    try {
      await updateBehaviorPlan(behaviorId, trimmed(texts));
      await setBehaviorCategory(behaviorId, category?.codeableConceptId, generateId);
      end();
      await reload();
    } catch (error) {
      log.error('Failed to save behavior:', error);
      Alert.alert('Error', 'Failed to save changes. Please try again.');
      // The texts may be written already: taken back, they are a change.
      await reload();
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
      Alert.alert('Error', 'Failed to remove behavior. Please try again.');
    }
  };
  return {
    draft,
    categories,
    hasChanged,
    isSaving,
    start: () => void start(),
    change: (part: BehaviorEdits) => setEdits((current) => current && { ...current, ...part }),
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
