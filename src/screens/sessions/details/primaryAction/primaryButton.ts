// The button of the session's next action: whether it shows on the present tab, and how.
import {
  type LifecycleAction,
  lifecycleActionLabel,
} from '../../../../services/sessions/status/getLifecycleAction';
import type { SessionFlows } from '../lifecycle/useSessionFlows';
import type { NoteTabHost } from '../useNoteTabHost';
import type { SessionTabs } from '../useSessionTabs';
import type { ExplainedAction } from './usePrimaryAction';

export interface PrimaryButton {
  readonly label: string;
  readonly loadingLabel?: string;
  readonly disabled: boolean;
  readonly loading: boolean;
  readonly onPress: () => void;
}

export interface PrimaryButtonInput {
  readonly explained: ExplainedAction;
  readonly flows: SessionFlows;
  readonly tabs: SessionTabs;
  readonly note: NoteTabHost;
  readonly isDesktop: boolean;
}

/** Null when no button shows. */
export function primaryButton(input: PrimaryButtonInput): PrimaryButton | null {
  const { explained, flows, tabs, note } = input;
  // While isJustSaved holds, the session at hand doesn't have the saved note yet, so an action
  // chosen from it would still point at the note; no button shows until it does.
  const { action, isUnsettled, isBlocked } = explained;
  if (!action || isUnsettled || note.isJustSaved || !isShownOn(input, action)) return null;
  const openNote = () => tabs.showTab('session-note');
  // Typed over the whole of LifecycleAction, so a new action doesn't compile until it has a
  // handler here. Both note actions only switch the tab.
  const run: Readonly<Record<LifecycleAction, () => void>> = {
    'start-session': flows.start,
    'end-session': flows.end,
    'complete-session-note': openNote,
    'review-session-note': openNote,
    'sign-and-submit': flows.submit,
  };
  // Either flow locks the button whatever its action is, but the spinner needs the matching one:
  // while isStarting, 'end-session' is disabled without loading.
  const { isStarting, isCheckingSubmit } = flows;
  return {
    label: lifecycleActionLabel(action),
    loadingLabel: flows.startLabel,
    disabled: isStarting || isCheckingSubmit || isBlocked,
    loading: (isStarting && action === 'start-session') || (isCheckingSubmit && action === 'sign-and-submit'),
    onPress: run[action],
  };
}

/**
 * 'complete-session-note' shows on 'general' alone, since pressing it leads to the note tab.
 * Signing shows there too, unless the form is active.
 */
function isShownOn({ tabs, note, isDesktop }: PrimaryButtonInput, action: LifecycleAction): boolean {
  if (tabs.activeTab === 'general') return true;
  if (isDesktop && (action === 'start-session' || action === 'end-session')) return true;
  return tabs.activeTab === 'session-note' && action === 'sign-and-submit' && !note.isFormActive;
}
