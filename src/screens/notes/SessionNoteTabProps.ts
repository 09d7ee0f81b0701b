// What the session details screen tells its note tab, and what the tab tells it.
import type { RefObject } from 'react';
import type { Session } from '../../services/sessions/list/Session';

export interface ReviewAction {
  readonly onPress: () => void;
  /** What the note tells of the session is still being read. */
  readonly disabled: boolean;
}

export interface SessionNoteTabProps {
  readonly encounterAssignmentId: string;
  readonly session: Session;
  /** Data was collected in the session. */
  readonly hasCollectedObservations?: boolean;
  /** Kept free under the form and the views. */
  readonly tabBarHeight?: number;
  /** The signed-in user is the session's practitioner. */
  readonly isOwner?: boolean;
  /** Whether the saved narrative is shown and can be edited. */
  readonly onNarrativeViewChange?: (isShown: boolean) => void;
  /** Whether the tab loads or shows the form. */
  readonly onNoteFormActiveChange?: (isActive: boolean) => void;
  /** Given in a wide window, the tab hands over its review action instead of drawing a button for it. */
  readonly onReviewActionChange?: (action: ReviewAction | null) => void;
  /** Holds the action that edits the saved narrative while it can be edited. */
  readonly editNarrativeRef?: RefObject<(() => void) | null>;
  readonly onNarrativeSaved?: () => void;
}
