// The edit mode of a problem behaviour: its texts and its category, and the way to remove one that has no objectives.
import { type RouteProp, useRoute } from '@react-navigation/native';
import { useState } from 'react';
import { Alert } from 'react-native';
import { useDesktopEditLock } from '../../../components/hooks/useDesktopEditLock';
import { useLeaveGuard } from '../../../components/hooks/useLeaveGuard';
import { logger } from '../../../ground/logger/logger';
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

/**
 * What the form edits: the plan's texts as they are, and the category as a whole object, so that
 * its name can be shown and its concept id saved. Null stands for no category.
 */
export interface BehaviorDraft extends BehaviorPlanTexts {
  readonly category: BehaviorCategory | null;
}

const log = logger.child('BehaviorDetailsScreen');

export type BehaviorEditing = ReturnType<typeof useBehaviorEditing>;

/**
 * Keeps only the user's edits in state and works out the draft from them and the plan at each
 * render. A null draft means reading, a draft means editing. The caller provides the plan and the
 * way to read it again after a save.
 */
export function useBehaviorEditing(plan: BehaviorPlan | null, reload: () => Promise<void>) {
  const { behaviorId } = useRoute<RouteProp<StudentsParams, 'BehaviorDetails'>>().params;
  /** Null outside the edit mode. */
  const [entered, setEntered] = useState<FormEdits<BehaviorDraft> | null>(null);
  const [categories, setCategories] = useState<readonly BehaviorCategory[]>([]);
  const [isSaving, setIsSaving] = useState(false);
  const stored = plan && draftOf(plan);
  // Edits lie on top of the stored values, so a field without an edit shows what the plan has now,
  // even if the plan was read again meanwhile. Without a plan or outside the edit mode the result
  // is null.
  const draft = stored && entered && { ...stored, ...editsOver(entered, stored, {}) };
  const changes = draft && changedFields(stored, draft);
  // Being in edit mode is not enough to count as changed: at least one field must differ from the
  // stored plan.
  const hasChanged = changes !== null && Object.keys(changes).length > 0;
  const end = () => setEntered(null);
  useDesktopEditLock(draft !== null);
  const leave = useLeaveGuard(hasChanged, askToDiscardEdits);

  // Waits for the categories before the form opens. If they can't be read, the form opens all the
  // same with the list it had, at first an empty one, so the texts remain editable.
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
    if (!changes || isSaving) return;
    // The category is split off because it is saved by its concept id, while the texts go as a
    // group. If it isn't among the changes, the id is undefined.
    const { category, ...texts } = changes;
    setIsSaving(true);
    try {
      await updateBehaviorPlan(behaviorId, trimmed(texts), category?.codeableConceptId);
      // Comes after the update, so a failed save leaves the form open with its edits. A reload
      // that threw would be reported as a failed save, so it should handle its own errors, as the
      // load of useBehaviorDetails does.
      end();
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
      // Leaves only once the deletion has gone through; after a failure the user stays here and
      // gets an alert.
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
    // Ignored outside the edit mode: null stays null, so a late change can't open the form.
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

/**
 * A plan has its category in three flat fields; the draft has one object or null, and the
 * category's own id decides which.
 */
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

/**
 * Touches only the fields it is given, so an unchanged one stays absent from the update. For
 * example { name: ' Throwing ' } becomes { name: 'Throwing' }.
 */
const trimmed = (texts: Partial<BehaviorPlanTexts>): Partial<BehaviorPlanTexts> =>
  Object.fromEntries(Object.entries(texts).map(([name, text]) => [name, text.trim()]));
