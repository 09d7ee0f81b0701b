// The add row of the goal list, and which goals it added: they are marked until the screen loses the focus.
import { useFocusEffect } from '@react-navigation/native';
import { useCallback, useEffect, useState } from 'react';
import { useInlineAddText } from '../../../components/hooks/useInlineAddText';

const HIGHLIGHT_MS = 2400;
const NONE: readonly string[] = [];

export type GoalAdding = ReturnType<typeof useGoalAdding>;

/** `add` answers the id of the new goal, null when it failed. There is none while goals have no place to be added to. */
export function useGoalAdding(add: ((name: string) => Promise<string | null>) | null, onAdded: () => void) {
  const { name, close, reopen, row } = useInlineAddText();
  const [justAdded, setJustAdded] = useState(NONE);
  const [highlighted, setHighlighted] = useState<string | null>(null);

  useEffect(() => {
    if (!highlighted) return undefined;
    const timer = setTimeout(() => setHighlighted(null), HIGHLIGHT_MS);
    return () => clearTimeout(timer);
  }, [highlighted]);
  useFocusEffect(
    useCallback(
      () => () => {
        setJustAdded(NONE);
        setHighlighted(null);
      },
      [],
    ),
  );

  const submit = async () => {
    if (!name) return close();
    if (!add) return;
    // Before the wait: the row is ready for the next goal, and a second Return can't add this one again.
    close();
    const id = await add(name);
    if (!id) return reopen(name);
    setJustAdded((ids) => [id, ...ids]);
    setHighlighted(id);
    onAdded();
  };
  return {
    justAdded,
    highlighted,
    row: { ...row, onSubmit: () => void submit() },
  };
}
