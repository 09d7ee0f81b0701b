// Decides whether the device has a network and whether the server answers. The window's word that there is no network
// is often wrong: it is a claim that the server's silence must confirm. Numbers stand for locks: an answer counts only
// when nothing newer was decided while it was on its way.

import { CONNECTIVITY_PROBE_TIMEOUT_MS } from '../../../config/constants';
import { logger } from '../../logger/logger';
import { probeReachable } from '../probeReachable';
import { ListenerList } from '../scheduler/ListenerList';
import { type ConnectivityState, connectivityMonitor } from './connectivityMonitor';
import { healthUrl } from './healthUrl';

export const LINK_DOWN_REPROBE_DELAYS_MS = [10_000, 30_000, 60_000] as const;

const MONITOR_TIMES = { retryDelayMs: 30_000, repeatDelayMs: 60_000, requestTimeoutMs: 10_000 };

export interface LinkFollower {
  isPaused(): boolean;
  /** The link is decided down; before this it may have been up. */
  onLinkDown(wasUp: boolean): void;
  /** The link is back after it was decided down. */
  onReconnect(): void;
}

const log = logger.child('SyncService');

/** What isn't known counts as yes. */
export function isOnlineFromMonitorState(
  { isConnected, isInternetReachable }: ConnectivityState,
  requireInternet = false,
): boolean {
  return isConnected !== false && (!requireInternet || isInternetReachable !== false);
}

const isLinkDownClaim = ({ isConnected }: ConnectivityState): boolean => isConnected === false;

export class ConnectivityTracker {
  private isLinkUp = true;
  private isServerReachable = true;
  private wasOffline = false;
  private readonly linkListeners = new ListenerList<[isOnline: boolean]>();
  private readonly reachabilityListeners = new ListenerList<[isReachable: boolean]>();

  private claimGeneration = 0;
  /** The probe whose answer counts; answers of older probes are dropped. */
  private answerGeneration = 0;
  private reprobeTimer: ReturnType<typeof setTimeout> | null = null;
  private reprobeCount = 0;

  /** Moves with each decision that the monitor made. */
  private reachabilityEpoch = 0;
  /** The epoch for which a probe runs. */
  private probedEpoch: number | null = null;

  private monitoredUrl: string | null = null;
  private unsubscribe: (() => void) | null = null;

  constructor(private readonly follower: LinkFollower) {}

  readonly getIsOnline = (): boolean => this.isLinkUp;
  readonly getIsReachable = (): boolean => this.isServerReachable;
  readonly onConnectivityChange = (listener: (isOnline: boolean) => void): (() => void) =>
    this.linkListeners.add(listener);
  readonly onReachabilityChange = (listener: (isReachable: boolean) => void): (() => void) =>
    this.reachabilityListeners.add(listener);

  // --- Following the monitor ------------------------------------------------------------------------

  start(): void {
    this.monitoredUrl = healthUrl();
    connectivityMonitor.configure({ url: this.monitoredUrl, ...MONITOR_TIMES });
    const { answerGeneration } = this;
    connectivityMonitor.read().then(
      (state) => {
        if (this.answerGeneration === answerGeneration) this.take(state);
      },
      () => undefined,
    );
    this.unsubscribe = connectivityMonitor.subscribe((state) => {
      const wasUp = this.isLinkUp;
      if (this.take(state)) this.followLink(this.isLinkUp, wasUp);
    });
  }

  stop(): void {
    this.supersedeLinkClaims();
    this.unsubscribe?.();
    this.unsubscribe = null;
  }

  /** For the next account. */
  reset(): void {
    this.isLinkUp = true;
    this.isServerReachable = true;
    this.wasOffline = false;
    this.reachabilityEpoch += 1;
    this.linkListeners.clear();
    this.reachabilityListeners.clear();
  }

  /** False when the state is only a claim, which a probe then settles. */
  private take(state: ConnectivityState): boolean {
    if (isLinkDownClaim(state)) {
      void this.settleLinkDownClaim();
      return false;
    }
    this.supersedeLinkClaims();
    this.setLink(isOnlineFromMonitorState(state));
    this.updateReachability(state);
    return true;
  }

  private followLink(isUp: boolean, wasUp: boolean): void {
    if (!isUp) {
      this.wasOffline = true;
      this.follower.onLinkDown(wasUp);
    } else if (this.wasOffline) {
      this.wasOffline = false;
      log.info('network reconnected, triggering sync');
      this.follower.onReconnect();
    }
  }

  private setLink(isUp: boolean): void {
    if (isUp === this.isLinkUp) return;
    this.isLinkUp = isUp;
    this.linkListeners.call(isUp);
  }

  // --- Asking ---------------------------------------------------------------------------------------

  /** Whether a sync may start, by a state of the monitor just read. */
  async verifyOnline(state: ConnectivityState): Promise<boolean> {
    if (this.isMonitorCurrent && isOnlineFromMonitorState(state, true)) {
      this.commitReachability(true);
      return true;
    }
    if (isLinkDownClaim(state)) return this.verifyLinkDownClaim();
    const { reachabilityEpoch, answerGeneration } = this;
    const isReachable = await probeReachable(CONNECTIVITY_PROBE_TIMEOUT_MS);
    if (reachabilityEpoch !== this.reachabilityEpoch || answerGeneration !== this.answerGeneration) {
      return this.isServerReachable;
    }
    this.commitReachability(isReachable, 'probe');
    return isReachable;
  }

  readonly refreshConnectivity = async (): Promise<boolean> => {
    try {
      const state = await connectivityMonitor.read();
      if (isLinkDownClaim(state)) return await this.verifyLinkDownClaim();
      if (state.isConnected !== null) this.setLink(true);
    } catch (error) {
      log.warn('the connectivity monitor could not be read — using the cached value', error);
    }
    return this.isLinkUp;
  };

  /** What the monitor says, before any probe: false when the link is up. */
  readonly linkReadsDown = async (): Promise<false | 'down' | 'unknown'> => {
    try {
      const { isConnected } = await connectivityMonitor.read();
      if (isConnected === null) return 'unknown';
      return isConnected ? false : 'down';
    } catch {
      return 'unknown';
    }
  };

  // --- Claims that the link is down -------------------------------------------------------------------

  private async settleLinkDownClaim(): Promise<void> {
    if (this.follower.isPaused()) {
      if (this.reprobeTimer === null) this.scheduleReprobe();
      return;
    }
    const verdict = await this.probeLinkDownClaim();
    if (verdict === 'superseded') return;
    const wasUp = this.isLinkUp;
    this.commitLinkDownVerdict(verdict);
    this.followLink(verdict, wasUp);
  }

  private async verifyLinkDownClaim(): Promise<boolean> {
    const verdict = await this.probeLinkDownClaim();
    if (verdict === 'superseded') return this.isLinkUp && this.isServerReachable;
    this.commitLinkDownVerdict(verdict);
    this.wasOffline = !verdict;
    return verdict;
  }

  private async probeLinkDownClaim(): Promise<boolean | 'superseded'> {
    this.claimGeneration += 1;
    const generation = this.claimGeneration;
    const verdict = await probeReachable(CONNECTIVITY_PROBE_TIMEOUT_MS, { ignoreLinkDown: true });
    if (generation < this.answerGeneration) return 'superseded';
    this.answerGeneration = generation;
    return verdict;
  }

  private commitLinkDownVerdict(isUp: boolean): void {
    this.setLink(isUp);
    this.commitReachability(isUp, 'probe');
    if (isUp) this.endReprobing();
    else if (this.reprobeTimer === null) this.scheduleReprobe();
  }

  private scheduleReprobe(): void {
    if (!this.unsubscribe) return;
    const last = LINK_DOWN_REPROBE_DELAYS_MS.length - 1;
    const delayMs = LINK_DOWN_REPROBE_DELAYS_MS[Math.min(this.reprobeCount, last)];
    this.reprobeCount += 1;
    this.reprobeTimer = setTimeout(() => {
      this.reprobeTimer = null;
      void this.settleLinkDownClaim();
    }, delayMs);
  }

  private endReprobing(): void {
    if (this.reprobeTimer !== null) clearTimeout(this.reprobeTimer);
    this.reprobeTimer = null;
    this.reprobeCount = 0;
  }

  /** Whatever probes are on their way are out of date. */
  private supersedeLinkClaims(): void {
    this.claimGeneration += 1;
    this.answerGeneration = this.claimGeneration;
    this.endReprobing();
  }

  // --- Reachability -----------------------------------------------------------------------------------

  /** The monitor tests the server of the open account, or has not been told of any. */
  private get isMonitorCurrent(): boolean {
    return this.monitoredUrl === null || this.monitoredUrl === healthUrl();
  }

  private updateReachability(state: ConnectivityState): void {
    if (this.isMonitorCurrent && isOnlineFromMonitorState(state, true)) this.commitReachability(true);
    else void this.verifyReachability();
  }

  private async verifyReachability(): Promise<void> {
    const { reachabilityEpoch, answerGeneration } = this;
    if (this.probedEpoch === reachabilityEpoch) return;
    this.probedEpoch = reachabilityEpoch;
    const isReachable = await probeReachable();
    if (this.reachabilityEpoch === reachabilityEpoch && this.answerGeneration === answerGeneration) {
      this.commitReachability(isReachable, 'probe');
    }
    if (this.probedEpoch === reachabilityEpoch) this.probedEpoch = null;
  }

  private commitReachability(isReachable: boolean, source: 'monitor' | 'probe' = 'monitor'): void {
    if (source === 'monitor') this.reachabilityEpoch += 1;
    if (isReachable === this.isServerReachable) return;
    this.isServerReachable = isReachable;
    this.reachabilityListeners.call(isReachable);
  }
}
