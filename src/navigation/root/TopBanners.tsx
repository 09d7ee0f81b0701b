// The lasting notices above all screens. The topmost one keeps clear of what the system draws at the window's top.
import { useDeadSessionState } from '../../components/hooks/useDeadSessionState';
import { DeadSessionBanner } from '../../screens/shell/banners/DeadSessionBanner';
import { DesktopUpdateBanner } from '../../screens/shell/banners/DesktopUpdateBanner';
import { StagingBanner } from '../../screens/shell/banners/StagingBanner';
import { SupportSessionBanner } from '../../screens/shell/banners/SupportSessionBanner';
import { useBrevanApiEnvironment } from '../../screens/shell/banners/useBrevanApiEnvironment';
import { useSupportSessionExit } from '../../screens/shell/support/useSupportSessionExit';
import { useSupportSessionStore } from '../../stores/auth/useSupportSessionStore';

/**
 * RootLayers reads these to decide on the screens' top inset, TopBanners to decide which banner
 * takes it. Both work from one answer, so they can't disagree.
 */
export interface ShownBanners {
  readonly support: boolean;
  readonly staging: boolean;
  readonly deadSession: boolean;
}

/**
 * A support session counts only with both an id and an email; an empty string is as good as none.
 * The selector returns a boolean, so a change from one session to another causes no render here.
 */
export function useShownBanners(): ShownBanners {
  const support = useSupportSessionStore((state) => Boolean(state.sessionId && state.targetEmail));
  const staging = useBrevanApiEnvironment() === 'staging';
  const deadSession = useDeadSessionState() !== null;
  return { support, staging, deadSession };
}

export interface TopBannersProps {
  readonly shown: ShownBanners;
  /** Opens the choice of the platform's servers; absent where there is none. */
  readonly onChangeEnvironment?: () => void;
}

/**
 * Every banner is always mounted, and the flags only settle the inset. With staging and a dead
 * session but no support, StagingBanner gets true and DeadSessionBanner false.
 */
export function TopBanners({ shown, onChangeEnvironment }: TopBannersProps) {
  const { exit, exiting } = useSupportSessionExit();
  return (
    <>
      <SupportSessionBanner onExit={exit} exiting={exiting} />
      <StagingBanner ownsTopInset={!shown.support} onChange={onChangeEnvironment} />
      <DeadSessionBanner ownsTopInset={!shown.support && !shown.staging} />
      <DesktopUpdateBanner />
    </>
  );
}
