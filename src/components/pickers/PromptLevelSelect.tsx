// The prompt level of a trial. Once the current level has been missing from the levels, an entry that asks for a choice
// stays first in the list.
import { memo, useRef } from 'react';
import { useEventCallback } from '../hooks/useEventCallback';
import { usePalette } from '../hooks/usePalette';
import { DrumPicker } from './DrumPicker';

export interface SelectablePromptLevel {
  readonly id: string;
  readonly name: string;
  /**
   * Not drawn here, but a change in it still renders the select again, so that onSelect hands over
   * the current level.
   */
  readonly isIndependent?: boolean;
}

export interface PromptLevelSelectProps<Level extends SelectablePromptLevel = SelectablePromptLevel> {
  /** The trial's id. */
  readonly id: string;
  readonly currentLevelId: string | null | undefined;
  readonly levels: readonly Level[];
  readonly onSelect: (id: string, level: Level) => void;
}

/**
 * The value of the entry that asks for a choice; no level may have it as its id.
 */
const NO_LEVEL = '';

function PromptLevelSelectBase<Level extends SelectablePromptLevel>(props: PromptLevelSelectProps<Level>) {
  const { id, currentLevelId, levels, onSelect } = props;
  const palette = usePalette();
  // False for null and undefined too, since no level has such an id.
  const isKnown = levels.some((level) => level.id === currentLevelId);
  const wasMissing = useRef(false);
  // Goes from false to true and never back while mounted. If the entry left the list after a
  // choice, every level would move up a row under the user's hand. A ref is enough, as the value
  // is used in this same render.
  wasMissing.current ||= !isKnown;

  // The entry that asks for a choice matches no level, so landing on it reports nothing.
  const select = useEventCallback((levelId: string) => {
    const level = levels.find((candidate) => candidate.id === levelId);
    if (level) onSelect(id, level);
  });
  // A new array, so adding the entry in front does not touch the caller's levels.
  const options = levels.map((level) => ({ label: level.name, value: level.id }));
  if (wasMissing.current) options.unshift({ label: 'Select a level…', value: NO_LEVEL });
  return (
    <DrumPicker
      options={options}
      selectedValue={isKnown ? (currentLevelId ?? NO_LEVEL) : NO_LEVEL}
      onValueChange={select}
      theme={palette}
      width={220}
      accessibilityLabel="Prompt Level"
    />
  );
}

/**
 * Lets a rebuilt array with the same content pass as unchanged. Order counts, and a new field on
 * the levels must be compared here too, or its changes would not be rendered.
 */
function sameLevels(
  first: readonly SelectablePromptLevel[],
  second: readonly SelectablePromptLevel[],
): boolean {
  return (
    first.length === second.length &&
    first.every(
      (level, index) =>
        level.id === second[index]?.id &&
        level.name === second[index]?.name &&
        level.isIndependent === second[index]?.isIndependent,
    )
  );
}

/**
 * onSelect is compared by identity, so a parent that passes a new function each time makes this
 * render each time.
 */
function sameProps(previous: PromptLevelSelectProps, next: PromptLevelSelectProps): boolean {
  return (
    previous.id === next.id &&
    previous.currentLevelId === next.currentLevelId &&
    previous.onSelect === next.onSelect &&
    sameLevels(previous.levels, next.levels)
  );
}

/**
 * memo would lose the type parameter, so the cast restores the generic signature for callers.
 */
export const PromptLevelSelect = memo(
  PromptLevelSelectBase,
  sameProps as never,
) as typeof PromptLevelSelectBase;
