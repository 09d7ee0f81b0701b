// What the home screen says in the place of its to-dos, and which of it applies. What is told on whichever screen the user is
// goes through `syncNotices`.
import { keepSyncingBannerTitle } from '../../../services/auth/identity/emailVerificationTexts';
import type { PullRefusalKind } from '../../../services/sync/cycle/pullRefusal';
import type { HomeDashboardFields } from '../../../stores/home/HomeDashboardState';
import { pullRefusalMessage } from '../../../stores/syncMessages';
import type { SyncTrouble } from '../../../stores/useSyncStore';

export interface HomeNotice {
  readonly testID: string;
  readonly icon: string;
  readonly tone: 'error' | 'accent' | 'success';
  readonly title: string;
  readonly body: string;
  /** Of the button. */
  readonly label: string;
  readonly action: 'retry' | 'switchBack';
  /** Offers to send the verification link again. */
  readonly resend?: { readonly email: string | null };
}

const RETRY = { tone: 'error', label: 'Try again', action: 'retry' } as const;
const REST_IS_UP_TO_DATE = 'Everything else on your dashboard is up to date.';

export const SYNC_FAILED_NOTICE: HomeNotice = {
  ...RETRY,
  testID: 'home-sync-failed',
  icon: 'cloud-offline-outline',
  title: 'Your dashboard may be incomplete',
  body: 'The last sync didn’t finish, so sessions may be missing.',
};
export const DASHBOARD_UNREADABLE_NOTICE: HomeNotice = {
  ...RETRY,
  testID: 'home-unreadable',
  icon: 'alert-circle-outline',
  title: 'Couldn’t load your dashboard',
  body: 'Your sessions are all still on the Sessions tab.',
};
export const SIGNATURES_UNREADABLE_NOTICE: HomeNotice = {
  ...RETRY,
  testID: 'home-signatures-unreadable',
  icon: 'alert-circle-outline',
  title: 'Couldn’t check for notes awaiting your signature',
  body: REST_IS_UP_TO_DATE,
};
export const REVIEW_UNREADABLE_NOTICE: HomeNotice = {
  ...RETRY,
  testID: 'home-review-unreadable',
  icon: 'alert-circle-outline',
  title: 'Couldn’t check for new behaviors',
  body: REST_IS_UP_TO_DATE,
};

/** `resendShown`: the account may ask for the verification link again. */
export function syncRefusalNotice(
  kind: PullRefusalKind,
  email: string | null,
  linkSent: boolean,
  resendShown: boolean,
): HomeNotice {
  switch (kind) {
    case 'wrongIdentity':
      return {
        testID: 'home-wrong-identity',
        icon: 'swap-horizontal-outline',
        tone: 'accent',
        title: 'This account isn’t syncing',
        body: pullRefusalMessage(kind, email, linkSent),
        label: 'Switch back',
        action: 'switchBack',
      };
    case 'emailUnverified':
      return {
        testID: 'home-email-unverified',
        icon: 'mail-unread-outline',
        tone: 'accent',
        title: keepSyncingBannerTitle,
        body: pullRefusalMessage(kind, email, linkSent, resendShown),
        label: 'Sync now',
        action: 'retry',
        ...(resendShown && { resend: { email } }),
      };
    default:
      return {
        ...SYNC_FAILED_NOTICE,
        testID: 'home-access-denied',
        body: pullRefusalMessage(kind, email, linkSent),
        label: 'Refresh',
      };
  }
}

export interface HomeSituation extends Omit<HomeDashboardFields, 'caregiverSignaturesReadAt'>, SyncTrouble {
  readonly resendShown: boolean;
  readonly todoTotal: number;
}

/** A notice, or one word: the lists are on their way, there are to-dos, or nothing is left to do. */
export type HomeMainState = HomeNotice | 'pending' | 'todos' | 'caughtUp';

/** The first that applies. */
export function chooseMainState(home: HomeSituation): HomeMainState {
  if (home.sessions === null) return home.unreadable ? DASHBOARD_UNREADABLE_NOTICE : 'pending';
  if (home.todoTotal > 0) return 'todos';
  if (home.hasSyncError) return refusalNotice(home) ?? SYNC_FAILED_NOTICE;
  // What was read before may be outdated: nobody can say that nothing is left to do.
  if (home.unreadable) return DASHBOARD_UNREADABLE_NOTICE;
  if (home.abcReview === null) return REVIEW_UNREADABLE_NOTICE;
  if (home.supervisorSignaturesUnreadable) return SIGNATURES_UNREADABLE_NOTICE;
  if (home.supervisorSignatures === null) return 'pending';
  if (home.caregiverSignaturesUnreadable) return SIGNATURES_UNREADABLE_NOTICE;
  if (home.caregiverSignatures === null) return 'pending';
  return 'caughtUp';
}

/** Above everything while there are to-dos: why this account doesn't sync until the user does something about it. */
export function chooseBanner(home: HomeSituation): HomeNotice | null {
  const needsUser = home.pullRefusal === 'emailUnverified' || home.pullRefusal === 'wrongIdentity';
  return needsUser && home.hasSyncError && chooseMainState(home) === 'todos' ? refusalNotice(home) : null;
}

function refusalNotice(home: HomeSituation): HomeNotice | null {
  const { pullRefusal, pullRefusalEmail, pullRefusalLinkSent, resendShown } = home;
  return pullRefusal && syncRefusalNotice(pullRefusal, pullRefusalEmail, pullRefusalLinkSent, resendShown);
}
