// The behaviour of an observation. One that isn't on the care plan can be renamed and described while it is observed.
import { useCallback, useEffect, useState } from 'react';
import { logger } from '../../../../ground/logger/logger';
import type { PendingAbcBehavior } from '../../../../routes/routes';
import {
  getTypedBehaviorDescription,
  type TypedBehaviorPatch,
} from '../../../../services/behaviors/behaviorPlans';

interface BehaviorTexts {
  readonly name: string;
  readonly description: string;
}

/**
 * Spreads the edited texts, so name and description are what the fields hold now, untrimmed, while
 * saved is what patch and restore compare with or go back to.
 */
export interface ObservedBehavior extends BehaviorTexts {
  readonly isLoading: boolean;
  /** It isn't on the care plan. */
  readonly isCaptured: boolean;
  /** What was read, or saved here. */
  readonly saved: BehaviorTexts;
  /** The entered name, or the saved one while none is entered. */
  readonly shownName: string;
  /** Null without changes. */
  readonly patch: TypedBehaviorPatch | null;
  readonly edit: (texts: Partial<BehaviorTexts>) => void;
  readonly markSaved: (patch: TypedBehaviorPatch) => void;
  readonly restore: () => void;
}

const log = logger.child('AbcObservationEntry');

export function useObservedBehavior(
  goalId: string | null,
  behaviorName: string,
  pending: PendingAbcBehavior | undefined,
): ObservedBehavior {
  // behaviorName only seeds this state: a later change of the argument alters neither saved nor
  // edited.
  const [saved, setSaved] = useState<BehaviorTexts>({ name: behaviorName, description: '' });
  const [edited, setEdited] = useState(saved);
  const [isCaptured, setIsCaptured] = useState(false);
  const [isLoading, setIsLoading] = useState(true);

  // Null and '' mean different things here. Null, which a failed read also yields, leaves
  // isCaptured false, so patch carries no description. With '' the behavior is captured but has no
  // description yet, and both texts stay as they are.
  const showStored = useCallback((description: string | null) => {
    setIsLoading(false);
    setIsCaptured(description !== null);
    if (!description) return;
    setSaved((texts) => ({ ...texts, description }));
    // A description that is being typed stays.
    setEdited((texts) => ({ ...texts, description: texts.description || description }));
  }, []);
  useEffect(() => {
    if (!goalId) {
      const isNew = pending !== undefined && ('newBehavior' in pending || pending.captured);
      showStored(isNew ? '' : null);
      return undefined;
    }
    let isWanted = true;
    void getTypedBehaviorDescription(goalId)
      .catch((error) => {
        log.error('Failed to read the ABC behavior', error);
        return null;
      })
      .then((description) => {
        // A read that finishes after goalId or pending changed, or after unmount, is dropped, so
        // it can't overwrite the texts of the current behavior.
        if (isWanted) showStored(description);
      });
    return () => {
      isWanted = false;
    };
  }, [goalId, pending, showStored]);

  return {
    ...edited,
    isLoading,
    isCaptured,
    saved,
    shownName: edited.name.trim() || saved.name,
    patch: patchOf(saved, edited, isCaptured),
    edit: (texts) => setEdited((current) => ({ ...current, ...texts })),
    // Takes over only what the patch carries. Because of ??, a description cleared to '' is kept
    // as saved, where || would bring the old one back and patch would never become null.
    markSaved: ({ name, description }) =>
      setSaved((texts) => ({ name: name ?? texts.name, description: description ?? texts.description })),
    restore: () => setEdited(saved),
  };
}

/**
 * Compares trimmed texts and returns just the changed ones. Saved 'Hitting' with 'Hitting '
 * entered gives null; 'Hitting others' gives { name: 'Hitting others' }. A blank name never counts
 * as a renaming, but a blank description does count as a change when the saved one had text.
 */
function patchOf(
  saved: BehaviorTexts,
  edited: BehaviorTexts,
  isCaptured: boolean,
): TypedBehaviorPatch | null {
  const name = edited.name.trim();
  const description = edited.description.trim();
  const isRenamed = name !== '' && name !== saved.name.trim();
  const isDescribed = isCaptured && description !== saved.description.trim();
  if (!isRenamed && !isDescribed) return null;
  return { ...(isRenamed && { name }), ...(isDescribed && { description }) };
}
