// The support session of this window as screens see it: who may start one, whose environments it shows, and what the
// engineer had open before. Closing databases and resetting stores belongs to a session's own start and end, so that the
// store resets itself only outside of them.
import { create } from 'zustand';
import type { AccountKey, DiscoveredEnv, EnvironmentKey } from '../../config/environmentKeys';
import { registerStoreReset } from '../../ground/platform/StoreResetRegistry';
import { errorReporter } from '../../ground/reporting/errorReporter';
import {
  isSupportOpenInProgress,
  isSupportTeardownInProgress,
  setSupportSessionState,
} from '../../services/accounts/records/supportSession';

export interface SupportEligibilityInfo {
  identity: string | null;
  accountKey: AccountKey | null;
  /** Signature of the candidates that were asked about. */
  roster: string | null;
}

export interface StartedSupportSession {
  sessionId: string;
  targetEmail: string;
  engineerEmail: string;
}

interface SessionFields {
  sessionId: string | null;
  /** The customer's. */
  targetEmail: string | null;
  selectedEnv: DiscoveredEnv | null;
  targetEnvs: readonly DiscoveredEnv[];
  /**
   * The prior fields are written by setPriorAccount and setPriorSlot alone and emptied by clear. A
   * start leaves them as they are, so they can be filled in before it.
   */
  priorAccountKey: AccountKey | null;
  priorEnvKey: EnvironmentKey | null;
  priorUserEmail: string | null;
  priorSlotIdentity: string | null;
  priorSlotAccountKey: AccountKey | null;
}

interface EligibilityFields {
  /** Null: not probed yet. */
  eligible: boolean | null;
  eligibleIdentity: string | null;
  eligibleAccountKey: AccountKey | null;
  probedRoster: string | null;
}

export interface SupportSessionStoreState extends SessionFields, EligibilityFields {
  /**
   * Null puts the answer back to not probed. Info that is left out is stored as null.
   */
  setEligible(eligible: boolean | null, info?: Partial<SupportEligibilityInfo>): void;
  /** The next probe runs. */
  invalidateEligibility(): void;
  setPriorAccount(
    accountKey: AccountKey | null,
    envKey: EnvironmentKey | null,
    userEmail: string | null,
  ): void;
  setPriorSlot(identity: string | null, accountKey: AccountKey | null): void;
  setTargetEnvs(envs: readonly DiscoveredEnv[]): void;
  setSelectedEnv(env: DiscoveredEnv): void;
  start(session: StartedSupportSession): void;
  clear(): void;
}

/**
 * The session half of the state, which clear spreads over the store. A new session field belongs
 * here too, or its value would outlive the session.
 */
const NO_SESSION: SessionFields = {
  sessionId: null,
  targetEmail: null,
  selectedEnv: null,
  targetEnvs: [],
  priorAccountKey: null,
  priorEnvKey: null,
  priorUserEmail: null,
  priorSlotIdentity: null,
  priorSlotAccountKey: null,
};

const NOT_PROBED: EligibilityFields = {
  eligible: null,
  eligibleIdentity: null,
  eligibleAccountKey: null,
  probedRoster: null,
};

export const useSupportSessionStore = create<SupportSessionStoreState>((set) => ({
  ...NO_SESSION,
  ...NOT_PROBED,

  // Identity and account are kept for a yes only, the roster for a no as well, so that a refusal
  // still tells which candidates it was about. For example, false with identity "a" and roster
  // "r1" stores null for the identity and the account, and "r1" as the probed roster. With null
  // all three become null.
  setEligible(eligible, info = {}) {
    set({
      eligible,
      eligibleIdentity: eligible ? (info.identity ?? null) : null,
      eligibleAccountKey: eligible ? (info.accountKey ?? null) : null,
      probedRoster: eligible === null ? null : (info.roster ?? null),
    });
  },
  invalidateEligibility() {
    set(NOT_PROBED);
  },
  setPriorAccount(priorAccountKey, priorEnvKey, priorUserEmail) {
    set({ priorAccountKey, priorEnvKey, priorUserEmail });
  },
  setPriorSlot(priorSlotIdentity, priorSlotAccountKey) {
    set({ priorSlotIdentity, priorSlotAccountKey });
  },
  setTargetEnvs(targetEnvs) {
    set({ targetEnvs });
  },
  // The URL goes to the session state outside the store first, so that it is already there when
  // subscribers of the store hear of the new environment.
  setSelectedEnv(selectedEnv) {
    setSupportSessionState({ ostrelUrl: selectedEnv.ostrelUrl });
    set({ selectedEnv });
  },
  // Select an environment after this call, not before: start sets the URL and the selected
  // environment to null and empties the target list. The session state and the error reporter are
  // told before the store, whose subscribers run during set.
  start(session) {
    setSupportSessionState({ ...session, ostrelUrl: null });
    errorReporter.setSupportSession(session);
    set({
      sessionId: session.sessionId,
      targetEmail: session.targetEmail,
      selectedEnv: null,
      targetEnvs: [],
    });
  },
  // Eligibility is not part of NO_SESSION, so the last probe's answer survives the end of a
  // session. Only setEligible and invalidateEligibility change it.
  clear() {
    setSupportSessionState({ sessionId: null, ostrelUrl: null, engineerEmail: null, targetEmail: null });
    errorReporter.setSupportSession(null);
    set(NO_SESSION);
  },
}));

// A general reset can run while a session is being opened or torn down. Clearing at that point
// would lose the session id and the prior account and slot, so the reset is passed over then.
registerStoreReset('supportSessionStore', () => {
  if (!isSupportOpenInProgress() && !isSupportTeardownInProgress()) useSupportSessionStore.getState().clear();
});
