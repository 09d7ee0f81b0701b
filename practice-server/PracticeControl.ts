// What tests and curious people may do to the practice server: choose its data, break its answers,
// move its clock, change rows as another device would, and read what arrived.

import { randomUUID } from 'node:crypto';
import { generateSessions } from './api/series';
import { type FlagSetName, flagSet } from './flagSets';
import type { DeviceJob, PracticeWorld } from './PracticeWorld';
import type { SeedName, SeedSize } from './seed/loadSeed';
import type { Verdict } from './sessions/SessionValidation';
import { type Organisation, type WireRow, wireRow } from './store/Organisation';
import type { UnvalidatedSubmit } from './store/writeRow';
import type { Problem } from './traffic/Problems';
import type { LoggedRequest } from './traffic/RequestLog';
import type { Rule } from './traffic/Rules';
import { type ScenarioName, type ScenarioTarget, scenarioRules } from './traffic/scenarios';

export interface ResetOptions {
  seed?: SeedName;
  size?: SeedSize;
  flags?: FlagSetName;
}

export class PracticeControl {
  constructor(private readonly world: PracticeWorld) {}

  /** Back to a named state; gives the ids of the synthetic rows by name. */
  reset({ seed, size, flags }: ResetOptions = {}): Record<string, string> {
    this.world.reset(seed, size);
    for (const organisation of this.world.organisations) organisation.flags = flagSet(flags ?? 'default');
    return this.world.ids;
  }

  get ids(): Record<string, string> {
    return this.world.ids;
  }

  requests(since?: number, path?: string): LoggedRequest[] {
    return this.world.log.list(since, path);
  }

  clearRequests(): void {
    this.world.log.clear();
  }

  problems(): Problem[] {
    return this.world.problems.list();
  }

  clearProblems(): void {
    this.world.problems.clear();
  }

  rules(): Rule[] {
    return this.world.rules.list();
  }

  addRule(rule: Rule): string {
    return this.world.rules.add(rule);
  }

  /** Removes one rule, or all of them. */
  removeRule(id?: string): void {
    this.world.rules.remove(id);
  }

  /** Sets up a ready-made trouble; gives the ids of its rules. */
  scenario(name: ScenarioName, target: ScenarioTarget = {}): string[] {
    return scenarioRules(name, target).map((rule) => this.addRule(rule));
  }

  rows(org: string, table: string): WireRow[] {
    return [...this.organisation(org).rows(table).values()].map((row) => wireRow(table, row));
  }

  row(org: string, table: string, id: string): WireRow | null {
    const row = this.organisation(org).rows(table).get(id.toLowerCase());
    return row ? wireRow(table, row) : null;
  }

  /** Gives the function that brings all rows back to how they are now. */
  rememberRows(): () => void {
    const remembered = this.world.organisations.map(({ tables }) => structuredClone(tables));
    return () => {
      for (const [index, { tables }] of this.world.organisations.entries()) {
        for (const [name, rows] of structuredClone(remembered[index]) ?? []) tables.set(name, rows);
      }
    };
  }

  /** A change as from another device; null deletes the row. */
  changeRow(org: string, table: string, id: string, values: Record<string, unknown> | null): WireRow | null {
    const result = this.world.writeAsServer(this.organisation(org), table, id, values);
    if (result.kind !== 'written' && result.kind !== 'deleted')
      throw new Error(`Not written: ${JSON.stringify(result)}`);
    return this.row(org, table, id);
  }

  /** The provider and every organisation know the person by another address from now on. */
  changeEmail(email: string, newEmail: string): void {
    const user = this.world.users.find((candidate) => candidate.email === email);
    if (!user) throw new Error(`Nobody has the address ${email}`);
    for (const organisation of this.world.organisations) {
      const contact = organisation.contactByEmail(email);
      if (contact)
        this.changeRow(organisation.profile.key, 'contact', contact.id, { emailaddress1: newEmail });
    }
    user.email = newEmail;
  }

  /** Settles a session now. "hold" keeps it, or with the id "*" every session, pending. */
  verdict(sessionId: string, status: Verdict, reason: string | null = null): void {
    const { validation, organisations } = this.world;
    validation.hold(sessionId, status === 'hold');
    if (status === 'hold' || sessionId === '*') return;
    const organisation = organisations.find((candidate) =>
      candidate.find('kvt_encounterassignment', sessionId),
    );
    if (!organisation) throw new Error(`There is no session ${sessionId}`);
    validation.decide(organisation, sessionId, status, reason);
  }

  /** Flags of an organisation, or of one member: a named set, or values that are added. */
  setFlags(org: string, flags: FlagSetName | Record<string, boolean>, userKey?: string): void {
    const organisation = this.organisation(org);
    const merge = (current: Record<string, boolean> = {}) =>
      typeof flags === 'string' ? flagSet(flags) : { ...current, ...flags };
    if (userKey) organisation.memberFlags.set(userKey, merge(organisation.memberFlags.get(userKey)));
    else organisation.flags = merge(organisation.flags);
  }

  /** Moves the stamps of rows and the Date header, and the day of the synthetic sessions. */
  setClock({ stampOffsetMs, todayOffsetDays }: { stampOffsetMs?: number; todayOffsetDays?: number }): void {
    this.world.moveClock(stampOffsetMs, todayOffsetDays);
  }

  /** Expires every access token; makes refreshes fail with an error until it is null again; moves the person's name. */
  setTokens({
    expireAccess,
    refuseRefresh,
    namesInAccessToken,
  }: {
    expireAccess?: boolean;
    refuseRefresh?: string | null;
    namesInAccessToken?: boolean;
  }): void {
    if (expireAccess) this.world.tokens.expireAccessTokens();
    if (refuseRefresh !== undefined) this.world.tokens.refreshRefusal = refuseRefresh;
    if (namesInAccessToken !== undefined) this.world.tokens.namesInAccessToken = namesInAccessToken;
  }

  setBehaviour(behaviour: {
    unvalidatedSubmit?: UnvalidatedSubmit;
    limitsMonths?: boolean;
    savesWords?: boolean;
  }): void {
    this.world.unvalidatedSubmit = behaviour.unvalidatedSubmit ?? this.world.unvalidatedSubmit;
    this.world.limitsMonths = behaviour.limitsMonths ?? this.world.limitsMonths;
    this.world.savesWords = behaviour.savesWords ?? this.world.savesWords;
  }

  /** Finishes the generation of every series, or leaves it stalled. */
  settleSeries(state: 'complete' | 'stalled' = 'complete'): void {
    for (const series of this.world.series) {
      if (state === 'complete') generateSessions(this.world, series);
      else if (series.state === 'generating') series.state = 'stalled';
    }
  }

  addJob(job: Pick<DeviceJob, 'kind' | 'accountKey' | 'payloadJson'>): DeviceJob {
    const queued: DeviceJob = { ...job, jobId: randomUUID(), status: 'Pending', results: [] };
    this.world.jobs.push(queued);
    return queued;
  }

  jobs(): DeviceJob[] {
    return this.world.jobs;
  }

  /** Uploaded drawings and databases: name, type and size. */
  blobs(): { name: string; contentType: string; size: number }[] {
    return [...this.world.blobs.stored].map(([name, { contentType, content }]) => ({
      name,
      contentType,
      size: content.length,
    }));
  }

  private organisation(key: string): Organisation {
    const organisation = this.world.organisation(key);
    if (!organisation) throw new Error(`There is no organisation ${key}`);
    return organisation;
  }
}
