/*
 * Answers account code as if nothing were left over: counts are 0, checks are false, and clean-ups
 * finish without effect. The parts named in `Omit` have no default here, so a test adds its own to
 * make complete `AccountParts`. Nothing here keeps state between tests.
 */
import type { AccountParts } from '../../src/services/accounts/accountParts';

/** A device without note drafts and stopwatches, and a window without screens. */
export const noSessionState: Omit<
  AccountParts,
  'auth' | 'envPicker' | 'supportSession' | 'endSupportSession'
> = {
  onlineValidationStatusService: { stop: () => undefined },
  sessionNotePersister: {
    countUnfinishedNotes: async () => 0,
    clearAllDrafts: async () => undefined,
    clearSubmittedDrafts: async () => undefined,
    clearDraftsForAccount: async () => undefined,
    untaggedDraftsMayBelongTo: () => false,
    attributeUntaggedDrafts: async () => undefined,
  },
  needsStopwatchOwnerCheck: () => false,
  claimUntaggedStopwatches: async () => undefined,
  removeAccountStopwatches: async () => undefined,
  clearTimeEditOutcomes: () => undefined,
  clearTrackedSeries: () => undefined,
  followSystemAppearance: () => undefined,
  clearNavCallbacks: () => undefined,
};
