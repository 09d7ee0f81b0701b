// What the steps of one pass over an old copy share.

import { isConnectionGenerationStale } from '../../../../database/base/connectionGeneration';
import type { PendingChange } from '../../../../database/base/types';
import type { OldCopyHandle } from '../../../../database/custody/oldCopySession';
import type { OldCopyHoldReason, OldCopyRecord } from './oldCopyRecords';

export interface OldCopyTally {
  sent: number;
  held: number;
  heldDeletes: number;
  /** Left because they hang off something that is held or unsent. */
  dependent: number;
  signaturesSent: number;
  signaturesHeld: number;
  byReason: Partial<Record<OldCopyHoldReason, number>>;
}

export class OldCopyPass {
  readonly tally: OldCopyTally = {
    sent: 0,
    held: 0,
    heldDeletes: 0,
    dependent: 0,
    signaturesSent: 0,
    signaturesHeld: 0,
    byReason: {},
  };

  constructor(
    readonly copy: OldCopyHandle,
    readonly records: ReadonlyMap<string, OldCopyRecord>,
    readonly signal: AbortSignal,
    /** The open database's connection generation: another account's session ends the pass. */
    readonly generation: number,
    private readonly deadline: number,
  ) {}

  isStale(): boolean {
    return isConnectionGenerationStale(this.generation);
  }

  isOver(): boolean {
    return Date.now() >= this.deadline;
  }

  countHeld({ operation }: Pick<PendingChange, 'operation'>, reason: OldCopyHoldReason): void {
    const { tally } = this;
    tally.held += 1;
    if (operation === 'delete') tally.heldDeletes += 1;
    tally.byReason[reason] = (tally.byReason[reason] ?? 0) + 1;
  }
}
