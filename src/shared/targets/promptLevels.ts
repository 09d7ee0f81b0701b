// The order of a target's prompt levels: for display, for data entry, and for the level to fade to next.

import { idsEqual } from '../ids/idsEqual';

/** Detail codes of a target's prompt-fading measure. */
export const PROMPT_FADING_ACROSS_SESSIONS_ID = 'a61bec2e-b52c-445b-bfee-183d5714a2fa';
export const PROMPT_FADING_WITHIN_TRIALS_ID = 'db5cc099-b4b1-40fc-991a-42610a7eba97';

/** Detail codes of its prompt-strategy measure. */
export const PROMPT_STRATEGY_MOST_TO_LEAST_ID = 'd8d7b127-a081-4a73-a766-2fc0e8cea812';
export const PROMPT_STRATEGY_LEAST_TO_MOST_ID = 'b685a998-4ec7-4c43-b126-ff100713160b';

export interface OrderedPromptLevel {
  id: string;
  name: string;
  /** The stored sequence. */
  sortOrder: number;
  isDeleted?: boolean;
}

/** Beyond the sequence of any level that is not deleted. */
const LAST = 99_999;

/** A new list in order, its levels numbered from 1. A deleted level keeps its own number. */
export function orderPromptLevels<Level extends OrderedPromptLevel>(
  levels: readonly Level[],
  strategyId: string | null | undefined,
  isFadingAcrossSessions: boolean,
): Level[] {
  const numbered = [...levels]
    .sort((first, second) => first.sortOrder - second.sortOrder)
    .map((level, index) => (level.isDeleted ? { ...level } : { ...level, sortOrder: index + 1 }));

  const isMostToLeast = idsEqual(strategyId, PROMPT_STRATEGY_MOST_TO_LEAST_ID);
  const independentKey = isMostToLeast && isFadingAcrossSessions ? LAST : 0;
  const noPromptKey = isMostToLeast ? Number.NEGATIVE_INFINITY : LAST;
  const keyOf = (level: Level): number => {
    const name = level.name.toLowerCase();
    if (name === 'independent') return independentKey;
    return name === 'no' ? noPromptKey : level.sortOrder;
  };
  return numbered.sort((first, second) => {
    const [lower, higher] = isMostToLeast ? [second, first] : [first, second];
    return compare(keyOf(lower), keyOf(higher));
  });
}

/**
 * The levels of a target whose prompts fade across sessions: the shared ones, and of its own only the
 * active one, when it is among them.
 */
export function mergeActivePromptLevel<Level extends { id: string }>(
  sharedLevels: readonly Level[],
  targetLevels: readonly Level[],
  activeLevelId: string,
): Level[] {
  const active = targetLevels.filter(({ id }) => id === activeLevelId);
  if (active.length > 0) return [...sharedLevels, ...active];
  return sharedLevels.some(({ id }) => id === activeLevelId)
    ? [...sharedLevels]
    : [...sharedLevels, ...targetLevels];
}

/**
 * The levels through which prompts fade from session to session: the target's own, unless one that all targets share is in
 * force or it has none. They are stored in this order, or the other way round when Independent comes first.
 */
export function inFadingOrder<Level extends OrderedPromptLevel & { isShared: boolean }>(
  levels: readonly Level[],
  levelInForce: string | null | undefined,
): Level[] {
  const offered = levels.filter(({ isDeleted }) => !isDeleted);
  const own = offered.filter(({ isShared }) => !isShared);
  const shared = offered.filter(({ isShared, name }) => isShared && name.toLowerCase() !== 'no');
  const fadesThroughShared = own.length === 0 || shared.some(({ id }) => idsEqual(id, levelInForce));
  const stored = (fadesThroughShared ? shared : own).sort(
    (first, second) => first.sortOrder - second.sortOrder,
  );
  return stored[0]?.name.toLowerCase() === 'independent' ? stored.reverse() : stored;
}

/** Subtracting would give no number for two infinite keys. */
const compare = (first: number, second: number): number => (first === second ? 0 : first < second ? -1 : 1);
