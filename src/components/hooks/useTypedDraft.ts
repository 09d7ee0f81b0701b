// The text being typed over a committed value. It is dropped, not saved, when the value changes from elsewhere, the
// field is disabled or the window leaves its wide form; unsaved, it keeps an unattended update install waiting.
import { useCallback, useEffect, useState } from 'react';
import { useBusyHold } from './useBusyHold';

export interface TypedDraftOptions {
  /** The value the text is typed over. */
  readonly over: unknown;
  readonly committedText: string;
  readonly isWide: boolean;
  readonly enabled: boolean;
}

export interface TypedDraft {
  readonly draft: string | null;
  readonly type: (text: string) => void;
  readonly clear: () => void;
}

export function useTypedDraft({ over, committedText, isWide, enabled }: TypedDraftOptions): TypedDraft {
  const [typed, setTyped] = useState<{ readonly text: string; readonly over: unknown } | null>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each of these changes drops the draft
  useEffect(() => setTyped(null), [over, isWide, enabled]);

  const draft = typed && Object.is(typed.over, over) ? typed.text : null;
  useBusyHold(isWide && enabled && draft !== null && draft !== committedText && draft.trim() !== '');

  const type = useCallback((text: string) => setTyped({ text, over }), [over]);
  const clear = useCallback(() => setTyped(null), []);
  return { draft, type, clear };
}
