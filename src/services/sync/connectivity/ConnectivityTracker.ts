// Decides whether the device has a network and whether the server answers. The window's word that there is no network
// is often wrong: it is a claim that the server's silence must confirm. Numbers stand for locks: an answer counts only
// when nothing newer was decided while it was on its way.

import { CONNECTIVITY_PROBE_TIMEOUT_MS } from '../../../config/constants';
import { logger } from '../../../ground/logger/logger';
import { type ConnectivityState, connectivityMonitor } from '../../http/connectivityMonitor';
import { healthUrl } from '../../http/healthUrl';
import { probeReachable } from '../../http/probeReachable';
import { ListenerList } from '../scheduler/ListenerList';

export const LINK_DOWN_REPROBE_DELAYS_MS = [10_000, 30_000, 60_000] as const;

const MONITOR_TIMES = { retryDelayMs: 30_000, repeatDelayMs: 60_000, requestTimeoutMs: 10_000 };

export interface LinkFollower {
  isPaused(): boolean;
  /** The link is decided down; before this it may have been up. */
  onLinkDown(wasUp: boolean): void;
  /** The link is back after it was decided down, or the server answers again after a silence. */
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
  private readonly connectivityListeners = new ListenerList<[isOnline: boolean]>();
  private readonly reachabilityListeners = new ListenerList<[isReachable: boolean]>();

  private linkClaimGeneration = 0;
  /** The probe whose answer counts; answers of older probes are dropped. */
  private linkAnswerGeneration = 0;
  private linkDownReprobeTimerId: ReturnType<typeof setTimeout> | null = null;
  private linkDownReprobeCount = 0;

  /** Moves with each decision that the monitor made. */
  private reachabilityEpoch = 0;
  /** The epoch for which a probe runs. */
  private reachabilityProbeEpoch: number | null = null;

  private monitorPingUrl: string | null = null;
  private monitorSubscription: (() => void) | null = null;

  constructor(private readonly follower: LinkFollower) {}

  readonly getIsOnline = (): boolean => this.isLinkUp;
  readonly getIsReachable = (): boolean => this.isServerReachable;
  readonly onConnectivityChange = (listener: (isOnline: boolean) => void): (() => void) =>
    this.connectivityListeners.add(listener);
  readonly onReachabilityChange = (listener: (isReachable: boolean) => void): (() => void) =>
    this.reachabilityListeners.add(listener);

  // --- Following the monitor ------------------------------------------------------------------------

  start(): void {
    this.aimMonitor();
    const { linkAnswerGeneration } = this;
    connectivityMonitor.read().then(
      (state) => {
        if (this.linkAnswerGeneration === linkAnswerGeneration) this.take(state);
      },
      () => undefined,
    );
    this.monitorSubscription = connectivityMonitor.subscribe((state) => {
      const wasUp = this.isLinkUp;
      if (this.take(state)) this.handleLinkChange(this.isLinkUp, wasUp);
    });
  }

  stop(): void {
    this.supersedeLinkClaims();
    this.monitorSubscription?.();
    this.monitorSubscription = null;
  }

  /** For the next account. */
  reset(): void {
    this.isLinkUp = true;
    this.isServerReachable = true;
    this.wasOffline = false;
    this.reachabilityEpoch += 1;
    this.connectivityListeners.clear();
    this.reachabilityListeners.clear();
  }

  /** False when the state is only a claim, which a probe then settles. */
  private take(state: ConnectivityState): boolean {
    if (isLinkDownClaim(state)) {
      void this.settleLinkDownClaim();
      return false;
    }
    this.supersedeLinkClaims();
    this.setIsOnline(isOnlineFromMonitorState(state));
    this.updateReachability(state);
    return true;
  }

  private handleLinkChange(isUp: boolean, wasUp: boolean): void {
    if (!isUp) {
      this.wasOffline = true;
      this.follower.onLinkDown(wasUp);
    } else if (this.wasOffline) {
      this.wasOffline = false;
      log.info('network reconnected, triggering sync');
      this.follower.onReconnect();
    }
  }

  private setIsOnline(isUp: boolean): void {
    if (isUp === this.isLinkUp) return;
    this.isLinkUp = isUp;
    this.connectivityListeners.call(isUp);
  }

  // --- Asking ---------------------------------------------------------------------------------------

  /** Whether a sync may start, by a state of the monitor just read. */
  async verifyOnline(state: ConnectivityState): Promise<boolean> {
    if (this.isMonitorCurrent && isOnlineFromMonitorState(state, true)) {
      this.commitReachability(true);
      return true;
    }
    if (isLinkDownClaim(state)) return this.verifyLinkDownClaim();
    const { reachabilityEpoch, linkAnswerGeneration } = this;
    const isReachable = await probeReachable(CONNECTIVITY_PROBE_TIMEOUT_MS);
    if (reachabilityEpoch !== this.reachabilityEpoch || linkAnswerGeneration !== this.linkAnswerGeneration) {
      return this.isServerReachable;
    }
    this.commitReachability(isReachable, 'probe');
    return isReachable;
  }

  /** Whether a request has a chance of an answer. A server that was silent is asked again; doubt counts as yes. */
  readonly canReachServer = async (): Promise<boolean> => {
    if (!this.isLinkUp || this.isServerReachable) return this.isLinkUp;
    try {
      return await this.verifyOnline(await connectivityMonitor.read());
    } catch {
      return true;
    }
  };

  readonly refreshConnectivity = async (): Promise<boolean> => {
    try {
      const state = await connectivityMonitor.read();
      if (isLinkDownClaim(state)) return await this.verifyLinkDownClaim();
      if (state.isConnected !== null) this.setIsOnline(true);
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
      if (this.linkDownReprobeTimerId === null) this.scheduleLinkDownReprobe();
      return;
    }
    const verdict = await this.probeLinkDownClaim();
    if (verdict === 'superseded') return;
    const wasUp = this.isLinkUp;
    this.commitLinkDownVerdict(verdict);
    this.handleLinkChange(verdict, wasUp);
  }

  private async verifyLinkDownClaim(): Promise<boolean> {
    const verdict = await this.probeLinkDownClaim();
    if (verdict === 'superseded') return this.isLinkUp && this.isServerReachable;
    this.commitLinkDownVerdict(verdict);
    this.wasOffline = !verdict;
    return verdict;
  }

  private async probeLinkDownClaim(): Promise<boolean | 'superseded'> {
    this.linkClaimGeneration += 1;
    const generation = this.linkClaimGeneration;
    const verdict = await probeReachable(CONNECTIVITY_PROBE_TIMEOUT_MS, { ignoreLinkDown: true });
    if (generation < this.linkAnswerGeneration) return 'superseded';
    this.linkAnswerGeneration = generation;
    return verdict;
  }

  private commitLinkDownVerdict(isUp: boolean): void {
    this.setIsOnline(isUp);
    this.commitReachability(isUp, 'probe');
    if (isUp) this.endReprobing();
    else if (this.linkDownReprobeTimerId === null) this.scheduleLinkDownReprobe();
  }

  private scheduleLinkDownReprobe(): void {
    if (!this.monitorSubscription) return;
    const last = LINK_DOWN_REPROBE_DELAYS_MS.length - 1;
    const delayMs = LINK_DOWN_REPROBE_DELAYS_MS[Math.min(this.linkDownReprobeCount, last)];
    this.linkDownReprobeCount += 1;
    this.linkDownReprobeTimerId = setTimeout(() => {
      this.linkDownReprobeTimerId = null;
      void this.settleLinkDownClaim();
    }, delayMs);
  }

  private endReprobing(): void {
    if (this.linkDownReprobeTimerId !== null) clearTimeout(this.linkDownReprobeTimerId);
    this.linkDownReprobeTimerId = null;
    this.linkDownReprobeCount = 0;
  }

  /** Whatever probes are on their way are out of date. */
  private supersedeLinkClaims(): void {
    this.linkClaimGeneration += 1;
    this.linkAnswerGeneration = this.linkClaimGeneration;
    this.endReprobing();
  }

  // --- Reachability -----------------------------------------------------------------------------------

  /** The monitor tests the server of the open account, or has not been told of any. */
  private get isMonitorCurrent(): boolean {
    return this.monitorPingUrl === null || this.monitorPingUrl === healthUrl();
  }

  private aimMonitor(): void {
    this.monitorPingUrl = healthUrl();
    connectivityMonitor.configure({ url: this.monitorPingUrl, ...MONITOR_TIMES });
  }

  private updateReachability(state: ConnectivityState): void {
    if (this.isMonitorCurrent && isOnlineFromMonitorState(state, true)) this.commitReachability(true);
    else void this.verifyReachability();
  }

  private async verifyReachability(): Promise<void> {
    const { reachabilityEpoch, linkAnswerGeneration } = this;
    if (this.reachabilityProbeEpoch === reachabilityEpoch) return;
    this.reachabilityProbeEpoch = reachabilityEpoch;
    const isReachable = await probeReachable();
    if (this.reachabilityEpoch === reachabilityEpoch && this.linkAnswerGeneration === linkAnswerGeneration) {
      this.commitReachability(isReachable, 'probe');
    }
    if (this.reachabilityProbeEpoch === reachabilityEpoch) this.reachabilityProbeEpoch = null;
  }

  private commitReachability(isReachable: boolean, source: 'monitor' | 'probe' = 'monitor'): void {
    if (source === 'monitor') this.reachabilityEpoch += 1;
    if (isReachable === this.isServerReachable) return;
    this.isServerReachable = isReachable;
    this.reachabilityListeners.call(isReachable);
    // The account may have turned to another server since: only a test of that one tells that it answers again.
    if (!isReachable && this.monitorSubscription && !this.isMonitorCurrent) this.aimMonitor();
    // Nothing could sync meanwhile. A link that was down, too, announces its own return.
    if (!isReachable || !this.isLinkUp || this.wasOffline || !this.monitorSubscription) return;
    log.info('the server answers again, triggering sync');
    this.follower.onReconnect();
  }
}
