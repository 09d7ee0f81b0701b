// Shows as toasts, one after the other, what happened without the user: steps that a rule changed, and what the server
// refused. Nothing else tells of it, so a notice waits until somebody can read it.
import { AppState } from 'react-native';
import type { ToastApi, ToastRequest } from '../../components/toasts/toastContext';
import { registerStoreReset } from '../../ground/platform/StoreResetRegistry';
import { clearSyncNotices, subscribeSyncNotices } from '../../services/sync/status/syncNotices';
import { subscribeStepChangeNotices } from '../../services/targets/steps/stepChangeNotices';
import { deliveryNoticeVariant } from '../../shared/sessions/signatureNotices';
import { useAuthStore } from '../../stores/auth/useAuthStore';

interface Notice extends Pick<ToastRequest, 'message' | 'variant'> {
  /** Goes from the screen with the tabs. */
  readonly isStepChange?: boolean;
}

const NOTICE_DURATION_MS = 8000;
/** A notice is gone before the next one comes. */
const NOTICE_SPACING_MS = 8600;

/** They outlast the tabs, but not the account. */
const waitingNotices: Notice[] = [];
registerStoreReset('waitingNotices', () => {
  waitingNotices.length = 0;
  clearSyncNotices();
});

/** Gives the function that ends it. */
export function showNotices({ showToast, hideToast }: ToastApi): () => void {
  let pause: ReturnType<typeof setTimeout> | undefined;
  let shownStepChange: string | null = null;

  const showNext = () => {
    if (pause !== undefined || !isSomebodyThere()) return;
    const notice = waitingNotices.shift();
    if (!notice) return;
    const { message, variant, isStepChange } = notice;
    shownStepChange = isStepChange ? message : null;
    showToast({ message, variant, duration: NOTICE_DURATION_MS, numberOfLines: 0 });
    pause = setTimeout(() => {
      pause = undefined;
      showNext();
    }, NOTICE_SPACING_MS);
  };
  const add = (notice: Notice) => {
    waitingNotices.push(notice);
    showNext();
  };
  const withdraw = () => {
    if (shownStepChange !== null) hideToast(shownStepChange);
    shownStepChange = null;
  };

  const returns = AppState.addEventListener('change', showNext);
  const ends = [
    () => returns.remove(),
    useAuthStore.subscribe((state, previous) => {
      if (previous.isLocked && !state.isLocked) showNext();
    }),
    subscribeSyncNotices((message) => add({ message, variant: deliveryNoticeVariant(message) ?? 'warning' })),
    subscribeStepChangeNotices(
      ({ message, added, pending }) =>
        add({ message, variant: added && !pending ? 'success' : 'warning', isStepChange: true }),
      NOTICE_SPACING_MS,
      withdraw,
    ),
  ];
  showNext();
  return () => {
    clearTimeout(pause);
    for (const end of ends) end?.();
    withdraw();
  };
}

/** The lock covers what the tabs show, and an app in the background is not looked at. */
function isSomebodyThere(): boolean {
  return AppState.currentState !== 'background' && !useAuthStore.getState().isLocked;
}
