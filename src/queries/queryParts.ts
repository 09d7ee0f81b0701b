// What the queries ask of services and stores that are built on top of them. `startup/connectParts.ts` hands it over.
import type { SqlTransaction } from '../database/base/types';
import { unconnected } from '../shared/calls/unconnected';
import type { MeasureForm } from '../shared/measures/Measure';

export interface ScoredTarget {
  targetId: string;
  minimumTrials: number;
}

/** Phase rules belong to a target, or to an entry of the library from which targets are made. */
export type PhaseRuleOwner =
  { kind: 'target'; targetId: string } | { kind: 'libraryTarget'; planDefinitionGoalId: string };

export interface QueryParts {
  /** The practitioner who is signed in. */
  signedInUserId(): string | null | undefined;
  /** From then on this device has everything that was recorded. */
  recordedDataStart(): Date;
  /** Sends queued changes. */
  pushAfterMutation(): void;
  /** Tells open screens that a data point reads differently now. */
  notifyDataPointChanged(observationId: string): void;

  /** Scores the targets' summaries of a session anew, from the entries as they are stored. */
  scoreTargets(form: MeasureForm, sessionId: string, targets: readonly ScoredTarget[]): Promise<void>;

  /** What the rule behind a step change asks for, in short; null for a rule that is gone. */
  describeStepRuleById(ruleId: string): Promise<string | null>;
  /** Part of the transaction that writes the destination. */
  copyPhaseRules(source: PhaseRuleOwner, destination: PhaseRuleOwner, db: SqlTransaction): Promise<unknown>;
}

export let queryParts = unconnected<QueryParts>('A query');

export function connectQueries(parts: QueryParts): void {
  queryParts = parts;
}
