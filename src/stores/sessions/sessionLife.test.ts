// Random orders of everything that can happen to a session in a day, here and elsewhere, compared with what a person would say
// of it: how it stands, when it was planned and held, and how long it is. `SESSION_LIVES=400` runs more of them.
import { addMinutes, startOfDay } from 'date-fns';
import { afterAll, beforeEach, expect, it, vi } from 'vitest';
import { setUpClinicalDb } from '../../../tests/support/database/clinicalDb';
import { type RandomNumbers, randomNumbers } from '../../../tests/syncDevices/randomNumbers';
import { isAppBusy } from '../../database/base/busyHolds';
import { databaseService } from '../../database/databaseService';
import { resetAllStores } from '../../ground/platform/StoreResetRegistry';
import * as environmentVariables from '../../queries/environmentVariables';
import * as evvSessions from '../../queries/sessions/evvSessions';
import { getAssignmentById, getSessionForEdit } from '../../queries/sessions/sessions';
import type { ShownDetails } from '../../services/sessions/editing/editEncounterService';
import {
  type DevicePosition,
  deviceLocationService,
} from '../../services/sessions/location/deviceLocationService';
import { onlineValidationStatusService } from '../../services/sessions/validation/OnlineValidationStatusService';
import { syncService } from '../../services/sync/syncService';
import { toSqlUtcDateTime } from '../../shared/time/dates';
import { useAuthStore } from '../auth/useAuthStore';
import type { SessionForm } from './SessionsState';
import { useSessionsStore } from './useSessionsStore';

/**
 * The seeds run from 1 to this number, so a higher number adds new lives after the ones that ran
 * before and changes none of them.
 */
const LIVES = Number(process.env.SESSION_LIVES ?? 40);
const STEPS = 14;
/**
 * Minutes count from the midnight that began today, so a start of 1440 or more lies beyond today.
 * A start at 2040 is ten o'clock tomorrow.
 */
const TOMORROW = 24 * 60;
/**
 * Added to the five choices that `step` offers in any status; a repeated name is a weight. A
 * scheduled session has nine entries, three of them 'start'. Starting, ending, recording and
 * rescheduling are offered only through this table, so `Life` needs no rule for, say, ending a
 * session that never started.
 */
const LIKELY: Readonly<Record<string, readonly string[]>> = {
  Scheduled: ['start', 'start', 'start', 'save'],
  InProgress: ['end', 'end', 'record', 'open', 'save'],
  Incomplete: ['open', 'save'],
  Canceled: ['reschedule', 'reschedule', 'reschedule', 'reschedule'],
};

const clinical = setUpClinicalDb();
const store = () => useSessionsStore.getState();
/**
 * Read once, before the clock is faked; each minute in the model counts from this one midnight.
 */
const today = startOfDay(new Date());
const timeOf = (minute: number) => addMinutes(today, minute);
/**
 * Stored times are UTC without a zone, so the 'T' and the 'Z' keep them from being read as local
 * time. Seconds are not rounded away: 8:30:20 would give 510.33 and fail against 510.
 */
const minuteOf = (stored: string | null | undefined) =>
  stored ? (Date.parse(`${stored.replace(' ', 'T')}Z`) - today.getTime()) / 60_000 : null;

const untilWritten = () => vi.waitFor(() => expect(isAppBusy()).toBe(false));

/** `timed`: the organisation bills real times. `verified`: so are those of visits, whether or not their place is found. */
type Kind = 'planned' | 'timed' | 'verified' | 'verified without a place';
/**
 * The order decides which seed gets which kind: seed 1 is 'timed', seed 4 is 'planned'.
 */
const KINDS: readonly Kind[] = ['planned', 'timed', 'verified', 'verified without a place'];

interface Period {
  start: number;
  end: number;
}

/** A session as a person would describe it. Times are minutes of today. */
class Life {
  status = 'Scheduled';
  /**
   * What `reschedule` goes back to. It is often the same object as `period`, so both are replaced
   * as a whole and never changed in place.
   */
  plan: Period;
  /** What is billed. */
  period: Period;
  /**
   * Both are null before a start; only the end is null while the session runs. Cancelling leaves
   * them as they are.
   */
  held: { start: number | null; end: number | null } = { start: null, end: null };
  /** It has data: then it did take place, when it did. */
  isRecorded = false;
  /**
   * The times were moved while the session ran. `end` then takes them for the plan; each start
   * clears it.
   */
  private isCorrected = false;

  constructor(
    readonly kind: Kind,
    start: number,
    length: number,
  ) {
    this.plan = { start, end: start + length };
    this.period = this.plan;
  }

  /**
   * For the two kinds that take the real start, a late start cuts the time short, but one at or
   * after the planned end keeps the full length. Planned 480-540: started at 500 it becomes
   * 500-540, started at 600 it becomes 600-660. The plan stays, so a later `reschedule` can
   * restore it.
   */
  start(now: number): void {
    this.status = 'InProgress';
    this.held = { start: now, end: null };
    this.isCorrected = false;
    if (this.kind !== 'timed' && this.kind !== 'verified') return;
    const { start, end } = this.period;
    this.period = { start: now, end: now >= end ? now + end - start : end };
  }

  end(now: number, isShortened: boolean): void {
    this.status = 'Incomplete';
    this.held.end = now;
    const { start, end } = this.period;
    if (this.kind === 'planned') {
      // Ending early counts only inside the period: 480-540 ended at 510 becomes 480-510, while an
      // end at 560 changes nothing. The plan shrinks too, so rescheduling does not bring the
      // longer time back.
      if (isShortened && now > start && now < end) this.plan = { start, end: now };
      if (isShortened && now > start && now < end) this.period = this.plan;
      return;
    }
    // Without a place, `start` left the period alone, so the real start enters only here. For the
    // other kinds the period already begins at the real start, or at what it was corrected to
    // since.
    const from = this.kind === 'verified without a place' ? (this.held.start ?? start) : start;
    // A running session can be corrected to begin later than it then ends. With 900-960 ended at
    // 840 the period stays, as it would otherwise have a negative length.
    if (now < from) return;
    this.period = { start: from, end: now };
    // Corrected while it ran: then that was the plan.
    if (this.isCorrected && from === start) this.plan = this.period;
  }

  /**
   * Moving a running session beyond today undoes its start, and so it does for an ended one
   * without data. An ended one with data keeps its status and its held times and only gets the new
   * period. The correction is noted first, because the status may change below.
   */
  move(period: Period): void {
    if (this.status === 'InProgress') this.isCorrected = true;
    const isUnheld = this.status === 'Incomplete' && !this.isRecorded;
    if ((this.status === 'InProgress' || isUnheld) && period.start >= TOMORROW) {
      this.status = 'Scheduled';
      this.held = { start: null, end: null };
    }
    this.plan = period;
    this.period = period;
  }

  /**
   * Data keeps the period and the held times. Without it both are undone: a 'timed' session
   * planned 480-540 and started at 500 stood at 500-540, and is 480-540 again.
   */
  reschedule(): void {
    this.status = 'Scheduled';
    if (this.isRecorded) return;
    this.held = { start: null, end: null };
    this.period = this.plan;
  }

  describe() {
    const { status, period, held } = this;
    return { status, period, held, minutes: period.end - period.start };
  }
}

/**
 * Does each thing twice, in the store and in `Life`, and lets `check` compare the two.
 */
class Day {
  now = 7 * 60;
  readonly told: string[] = [];
  /**
   * The times as they stood when the form was opened, which may differ from those of the session
   * by the time it is saved.
   */
  private form: (Period & { shown: ShownDetails }) | null = null;

  constructor(
    private readonly random: RandomNumbers,
    private readonly id: string,
    private readonly life: Life,
  ) {}

  async step(): Promise<void> {
    const { random, life, id } = this;
    this.pass(5 + random.below(70));
    const { status } = life;
    const choice = random.pick([...(LIKELY[status] ?? []), 'cancel', 'open', 'save', 'elsewhere', 'load']);
    // Told before it is done, so that a step that throws is the last one in the message. Minute
    // 497 reads as 8:17.
    this.told.push(`${Math.floor(this.now / 60)}:${String(this.now % 60).padStart(2, '0')} ${choice}`);
    // Taken before the store acts. A start of a session planned for tomorrow is still tried, but
    // the model stays as it was, so the store has to refuse or ignore it quietly.
    const isToday = life.period.start < TOMORROW;
    switch (choice) {
      case 'start':
        // No screen offers that for a session with data.
        if (life.isRecorded) return;
        await store().startSession(id);
        if (isToday) life.start(this.now);
        return;
      case 'end': {
        const isShortened = random.chance(0.5);
        const earlyEndAtIso = isShortened ? timeOf(this.now).toISOString() : undefined;
        // Only of a planned session is the clinician asked.
        const keepScheduledEnd = life.kind === 'planned' && !isShortened;
        await store().endSession(id, { earlyEndAtIso, keepScheduledEnd });
        life.end(this.now, isShortened);
        return;
      }
      case 'record':
        life.isRecorded = true;
        return clinical.put('msemr_observation', {
          id: `${id} data`,
          kvt_encounterservice_id: id,
          msemr_comment: 'Tired',
        });
      case 'cancel':
        if (status === 'Canceled') return;
        // Not awaited, nor is rescheduling below, so the next step or the check may come while
        // this is still being written.
        store().cancelSession(id, 'Holiday');
        life.status = 'Canceled';
        return;
      case 'reschedule':
        store().rescheduleSession(id);
        life.reschedule();
        return;
      case 'open':
        this.form = { ...life.period, shown: await this.readForm() };
        return;
      case 'save':
        return this.save();
      case 'elsewhere':
        return this.changeElsewhere();
      default:
        await Promise.all([store().loadSessions(), store().loadInProgressSession()]);
    }
  }

  private pass(minutes: number): void {
    this.now += minutes;
    // The clock stands 20 seconds past the minute while the model knows whole minutes, so a held
    // time stored with its seconds fails the check.
    vi.setSystemTime(timeOf(this.now).getTime() + 20_000);
  }

  private async readForm(): Promise<ShownDetails> {
    // The place of a start, or of an end, may still move the times. A form that nobody has touched follows them.
    await untilWritten();
    const session = await getSessionForEdit(this.id);
    const time = (stored: string | null | undefined) => (stored ? new Date(stored) : null);
    return {
      startTimeLocal: time(session?.startDate),
      endTimeLocal: time(session?.endDate),
      isBCBASupervisionViaTelecare: false,
      locationId: clinical.id('mia-home'),
      carePlanActivityId: clinical.id('mia-activity-direct'),
    };
  }

  /** The form may have been open for hours. */
  private async save(): Promise<void> {
    const { form, random, life } = this;
    if (!form) return;
    // The form is gone whether the save succeeds or is refused; another save needs a new 'open'.
    this.form = null;
    // Left as it was, moved to a quarter of an hour today, or moved to ten tomorrow. An end of 0
    // means that the length is still to be drawn.
    const period = random.pick<Period>([
      form,
      { start: 15 * random.below(40) + 480, end: 0 },
      { start: TOMORROW + 600, end: 0 },
    ]);
    if (period.end === 0) period.end = period.start + 15 * (1 + random.below(8));
    const isMoved = period.start !== form.start || period.end !== form.end;
    // Opened at 480-540, then started at 500 in a 'timed' session: the period is 500-540, and
    // moving it from the old form must fail. Saving that old form untouched must succeed and leave
    // 500-540 alone.
    const isOutdated = form.start !== life.period.start || form.end !== life.period.end;
    this.told.push(`to ${period.start}-${period.end}`);
    // The promise is kept, not awaited, because what is expected of it is worked out from the
    // model before `life.move` changes it.
    const saved = store().updateSession(this.id, this.formOf(period, form.shown));
    const isHeldToday = life.status === 'InProgress' && life.isRecorded && period.start >= TOMORROW;
    const isRefused = life.status === 'Canceled' || (isMoved && (isOutdated || isHeldToday));
    if (isRefused) await expect(saved).rejects.toThrow();
    else {
      await saved;
      if (isMoved) life.move(period);
    }
  }

  private formOf({ start, end }: Period, shown: ShownDetails): SessionForm {
    return {
      date: timeOf(start),
      startTime: timeOf(start),
      endTime: timeOf(end),
      serviceId: clinical.id('mia-activity-direct'),
      locationId: clinical.id('mia-home'),
      shown,
    };
  }

  /** What this device did has been sent; the office, or another device, goes on from there. */
  private async changeElsewhere(): Promise<void> {
    const { random, life, id } = this;
    // This read waits for pending writes, so none of them joins the queue after it was cleared.
    await store().fetchSessionById(id);
    await clinical.clearQueue();
    const start = 480 + 15 * random.below(40);
    // Only a scheduled session can be moved from elsewhere; in any other status it is cancelled,
    // even while it runs.
    const isMove = life.status === 'Scheduled' && random.chance(0.8);
    const fields = isMove
      ? {
          kvt_periodstart: toSqlUtcDateTime(timeOf(start)),
          kvt_periodend: toSqlUtcDateTime(timeOf(start + 60)),
          kvt_duration: 60,
        }
      : { statuscode: 'Canceled' };
    // Goes to the database past the store, which learns of it only from the loading below. The
    // duration is written along with the times, since `check` compares it with their difference.
    await databaseService.updateRecordFields('kvt_encounterassignment', id, fields);
    if (isMove) life.move({ start, end: start + 60 });
    else life.status = 'Canceled';
    await Promise.all([store().loadSessions(), store().loadInProgressSession()]);
  }

  /**
   * Compares three things with the model: the stored row, the session the store shows, and whether
   * it is the one in progress.
   */
  async check(): Promise<void> {
    const { id, life } = this;
    // A read waits for what is being written.
    const read = await store().fetchSessionById(id);
    await untilWritten();
    const row = await getAssignmentById(id);
    expect({
      status: row?.statuscode,
      period: { start: minuteOf(row?.periodStart), end: minuteOf(row?.periodEnd) },
      held: { start: minuteOf(row?.actualPeriodStart), end: minuteOf(row?.actualPeriodEnd) },
      minutes: row?.duration,
    }).toEqual(life.describe());
    // Tomorrow may be in another week than the one in the list.
    const shown = store().getSessionById(id) ?? read;
    expect([shown?.assignmentStatus, shown?.startDate, shown?.endDate]).toEqual([
      life.status,
      timeOf(life.period.start).toISOString(),
      timeOf(life.period.end).toISOString(),
    ]);
    // Holds both ways: a running session must be the one in progress, and any other must not be
    // left there.
    expect(store().inProgressSession?.id === id).toBe(life.status === 'InProgress');
  }
}

beforeEach(async () => {
  vi.restoreAllMocks();
  // Only the date is faked. Real timers keep running, so waiting for writes can still poll.
  vi.useFakeTimers({ toFake: ['Date'] });
  vi.spyOn(syncService, 'pushAfterMutation').mockReturnValue();
  vi.spyOn(syncService, 'getIsOnline').mockReturnValue(false);
  vi.spyOn(syncService, 'canReachServer').mockResolvedValue(false);
  vi.spyOn(onlineValidationStatusService, 'enqueue').mockReturnValue();
  await clinical.reset();
  await databaseService.ensureAppSessionsTable();
  await clinical.rows('DELETE FROM AppLocalVariable');
  resetAllStores();
  useAuthStore.setState({ userId: clinical.id('clinician'), isAuthenticated: true });
});
afterAll(() => {
  vi.useRealTimers();
  useAuthStore.setState({ userId: null });
});

it.each(Array.from({ length: LIVES }, (_, index) => index + 1))(
  'a session is what was made of it: seed %i',
  async (seed) => {
    const random = randomNumbers(seed);
    const kind = KINDS[seed % KINDS.length] as Kind;
    vi.spyOn(environmentVariables, 'getSessionTimingFeatureFlag').mockResolvedValue(kind === 'timed');
    vi.spyOn(evvSessions, 'isEvvSession').mockResolvedValue(kind.startsWith('verified'));
    // Refusing the permission is what sets 'verified without a place' apart; the position mocked
    // below is the same for all kinds.
    vi.spyOn(deviceLocationService, 'requestPermission').mockResolvedValue(kind === 'verified');
    const position = { latitude: 41, longitude: -74 } as DevicePosition;
    vi.spyOn(deviceLocationService, 'getCurrentPosition').mockResolvedValue(position);

    vi.setSystemTime(timeOf(7 * 60));
    await store().setViewMode('day');
    const [start, length] = [480 + 15 * random.below(40), 15 * (1 + random.below(8))];
    const id = await store().createSession({
      date: timeOf(start),
      startTime: timeOf(start),
      endTime: timeOf(start + length),
      practitionerId: clinical.id('clinician'),
      serviceId: clinical.id('mia-activity-direct'),
      locationId: clinical.id('mia-home'),
    });
    store().setPinnedSessionId(id);
    await store().setViewMode('week');
    const day = new Day(random, id, new Life(kind, start, length));
    try {
      for (let step = 0; step < STEPS && day.now < 23 * 60; step += 1) {
        await day.step();
        // Or the next step comes while this one is being written.
        if (random.chance(0.6)) await day.check();
      }
      await day.check();
    } catch (error) {
      // The message tells the whole day up to the failure, and the seed in the test's name draws
      // the same choices again.
      throw new Error(`${kind}, planned ${start}-${start + length}, then ${day.told.join(', ')}\n${error}`, {
        cause: error,
      });
    }
  },
);
