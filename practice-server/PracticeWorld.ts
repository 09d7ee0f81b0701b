// Everything that the server knows while it runs: organisations with their rows, people, tokens,
// the clock, and what tests ask of it. The endpoints read and change it; nothing else holds state.

import { TokenIssuer } from './identity/TokenIssuer';
import { type PracticeUser, practiceUsers } from './identity/users';
import { loadSeed, type SeedName, type SeedSize } from './seed/loadSeed';
import { SessionValidation } from './sessions/SessionValidation';
import { Blobs } from './store/Blobs';
import { DelayedWork } from './store/DelayedWork';
import { Organisation } from './store/Organisation';
import { PracticeClock } from './store/PracticeClock';
import {
  type RowChange,
  type UnvalidatedSubmit,
  type WriteContext,
  type WriteResult,
  writeRow,
} from './store/writeRow';
import { AnsweredVersions } from './traffic/AnsweredVersions';
import { Problems, type Report } from './traffic/Problems';
import { RequestLog } from './traffic/RequestLog';
import { Rules } from './traffic/Rules';

/** Settings of the client that the synthetic data and the people depend on. */
export interface WorldSettings {
  codeSystemDomain: string;
  staffEmailDomain: string;
}

export interface WorldOptions {
  signingKey: string;
  settings: WorldSettings;
  seed: SeedName;
  size: SeedSize;
}

export interface DeviceJob {
  jobId: string;
  kind: string;
  accountKey?: string;
  payloadJson?: string;
  status: 'Pending' | 'Completed' | 'Failed';
  /** What devices reported, the last one at the end. */
  results: unknown[];
}

export interface SupportSession {
  sessionId: string;
  supporter: PracticeUser;
  target: PracticeUser;
  expiresAt: number;
}

export interface Series {
  id: string;
  patientId: string;
  organisation: Organisation;
  state: 'generating' | 'stalled' | 'complete';
  request: Record<string, unknown>;
  practitionerId: string;
  occurrences: { start: Date; end: Date }[];
}

/** Rows that changed shortly before the time that a pull asks for are sent too: a repeated row does no harm. */
export const PULL_OVERLAP_MS = 300_000;

/**
 * Beyond the reach of a pull that follows at once: a device that has just downloaded the rows doesn't get them all again. One that
 * was here before the server started still does.
 */
const SEED_AGE_MS = PULL_OVERLAP_MS + 60_000;

const ORGANISATIONS = [
  { key: 'north', name: 'North Practice', environmentUrl: 'https://north.practice.example' },
  { key: 'south', name: 'South Practice', environmentUrl: 'https://south.practice.example' },
];

export class PracticeWorld {
  /** Address of the server, known once it listens. */
  url = '';
  readonly clock = new PracticeClock();
  readonly log = new RequestLog();
  readonly rules = new Rules();
  readonly problems = new Problems();
  readonly blobs = new Blobs();
  readonly delayedWork = new DelayedWork();
  readonly users: readonly PracticeUser[];
  readonly organisations: readonly Organisation[];
  readonly tokens: TokenIssuer;
  readonly validation: SessionValidation;
  /** Database keys that people chose a PIN for, by organisation and user. */
  readonly databaseKeys = new Map<string, string>();
  readonly supportSessions = new Map<string, SupportSession>();
  readonly noteRequests = new Map<string, string>();
  readonly answeredVersions = new AnsweredVersions();
  jobs: DeviceJob[] = [];
  series: Series[] = [];
  /** Ids of the synthetic rows of the first organisation, by name. */
  ids: Record<string, string> = {};
  unvalidatedSubmit: UnvalidatedSubmit = 'keep';
  /** Limits the sessions of a pull to the months that it asks for. */
  limitsMonths = false;
  /** The record service gives an unchanged row no new version, and reads rows without their empty columns. */
  savesWords = false;
  private seed: SeedName = 'default';
  private size: SeedSize = 'normal';

  constructor(readonly options: WorldOptions) {
    this.users = practiceUsers(options.settings.staffEmailDomain);
    this.organisations = ORGANISATIONS.map((profile) => new Organisation(profile, this.clock));
    this.tokens = new TokenIssuer(options.signingKey, this.users, this.clock, () => this.url);
    this.validation = new SessionValidation(this.delayedWork, (organisation, sessionId, values) =>
      this.writeAsServer(organisation, 'kvt_encounterassignment', sessionId, values),
    );
    this.reset(options.seed, options.size);
  }

  /** Back to the synthetic data, without rules, logs, moved clocks or anything that was written. */
  reset(seed: SeedName = this.options.seed, size: SeedSize = this.options.size): void {
    this.delayedWork.cancel();
    this.validation.reset();
    this.rules.remove();
    this.log.clear();
    this.problems.clear();
    this.blobs.clear();
    this.clock.reset();
    this.tokens.reset();
    this.databaseKeys.clear();
    this.supportSessions.clear();
    this.noteRequests.clear();
    this.answeredVersions.clear();
    this.jobs = [];
    this.series = [];
    this.unvalidatedSubmit = 'keep';
    this.limitsMonths = size === 'large';
    this.savesWords = false;
    this.seed = seed;
    this.size = size;
    for (const organisation of this.organisations) organisation.clear();
    for (const [index, user] of practiceUsers(this.options.settings.staffEmailDomain).entries()) {
      Object.assign(this.users[index] ?? {}, user);
    }
    this.loadSeeds();
    for (const organisation of this.organisations) organisation.age(SEED_AGE_MS);
  }

  private loadSeeds(): void {
    const { clock, users } = this;
    const { codeSystemDomain } = this.options.settings;
    const ids = this.organisations.map((organisation) =>
      loadSeed(organisation, { codeSystemDomain, clock, users }, this.seed, this.size),
    );
    this.ids = ids[0] ?? {};
  }

  /** A new day lays the synthetic rows out again around it. */
  moveClock(stampOffsetMs = this.clock.stampOffsetMs, todayOffsetDays = this.clock.todayOffsetDays): void {
    const dayChanged = todayOffsetDays !== this.clock.todayOffsetDays;
    this.clock.stampOffsetMs = stampOffsetMs;
    this.clock.todayOffsetDays = todayOffsetDays;
    if (dayChanged) this.loadSeeds();
  }

  organisation(keyOrUrl: string): Organisation | undefined {
    const wanted = keyOrUrl.trim().replace(/\/+$/, '').toLowerCase();
    return this.organisations.find(
      ({ profile }) => profile.key === wanted || profile.environmentUrl === wanted,
    );
  }

  /** Base address of the organisation's record service. */
  recordUrl(organisation: Organisation): string {
    return `${this.url}/record/${organisation.profile.key}`;
  }

  write(organisation: Organisation, change: RowChange, report: Report): WriteResult {
    const context: WriteContext = {
      organisation,
      report,
      unvalidatedSubmit: this.unvalidatedSubmit,
      keepsUnchanged: this.savesWords,
      onAssignmentStored: (row, before) => this.validation.onAssignmentStored(organisation, row, before),
    };
    return writeRow(context, change);
  }

  /** A change by the server itself or, in tests, by another device. */
  writeAsServer(
    organisation: Organisation,
    table: string,
    id: string,
    values: Record<string, unknown> | null,
  ): WriteResult {
    const report = this.problems.reporterFor('server');
    return this.write(organisation, { table, id, values, base: null, byControl: true }, report);
  }
}
