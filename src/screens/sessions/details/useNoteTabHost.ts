// What the details screen and its note tab tell each other.
import { useCallback, useMemo, useRef, useState } from 'react';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import type { Session } from '../../../services/sessions/list/Session';
import type { ReviewAction, SessionNoteTabProps } from '../../notes/SessionNoteTabProps';
import type { SessionTabs } from './useSessionTabs';

export interface NoteTabHost {
  /** The form is loading or shown. */
  readonly isFormActive: boolean;
  /** The saved note is shown, and can be edited. */
  readonly isNarrativeShown: boolean;
  readonly reviewAction: ReviewAction | null;
  readonly editNarrative: () => void;
  /** The note was just saved, and the session hasn't taken it in yet: what comes next isn't known. */
  readonly isJustSaved: boolean;
  readonly tabProps: Pick<
    SessionNoteTabProps,
    | 'editNarrativeRef'
    | 'onNarrativeViewChange'
    | 'onNoteFormActiveChange'
    | 'onReviewActionChange'
    | 'onNarrativeSaved'
  >;
}

export function useNoteTabHost(session: Session, { activeTab, showTab }: SessionTabs): NoteTabHost {
  const [isFormActive, setIsFormActive] = useState(true);
  const [isNarrativeShown, setIsNarrativeShown] = useState(false);
  const [reviewAction, setReviewAction] = useState<ReviewAction | null>(null);
  const [savedFor, setSavedFor] = useState<Session | null>(null);
  const editNarrativeRef = useRef<(() => void) | null>(null);
  const onNarrativeSaved = useEventCallback(() => {
    setSavedFor(session);
    showTab('general');
  });
  const tabProps = useMemo(
    () => ({
      editNarrativeRef,
      onNarrativeViewChange: setIsNarrativeShown,
      onNoteFormActiveChange: setIsFormActive,
      onReviewActionChange: setReviewAction,
      onNarrativeSaved,
    }),
    [onNarrativeSaved],
  );
  return {
    isFormActive,
    isNarrativeShown,
    reviewAction,
    editNarrative: useCallback(() => editNarrativeRef.current?.(), []),
    isJustSaved: savedFor === session && !session.narrativeText && activeTab === 'general',
    tabProps,
  };
}
