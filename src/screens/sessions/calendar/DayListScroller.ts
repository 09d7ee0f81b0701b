// Keeps the scroll position of a day list meaningful. A period that holds today opens at today, another one at its top; a day
// or a session asked for is brought into view once; and a user who scrolls is left alone.
import { SECTION_HEADER_H } from '../../../config/constants';
import { logger } from '../../../ground/logger/logger';
import { formatDateKey } from '../../../shared/time/calendarDates';
import type { SessionsViewMode } from '../../../stores/sessions/SessionsState';
import { layOutDays, type PlacedDay, type SessionDay } from './layOutDays';

/** What the list on screen can do. */
export interface DayListView {
  scrollTo(offset: number, animated: boolean): void;
}

export interface ShownDays {
  /** Names the period: every view and every date has its own. */
  readonly periodKey: string;
  readonly viewMode: SessionsViewMode;
  readonly sections: readonly SessionDay[];
  /** The day list is the body of the calendar. */
  readonly isListShown: boolean;
  readonly holdsToday: boolean;
  /** The sessions of these days are still to come, and will move every row. */
  readonly isLoading: boolean;
}

type Cancel = (() => void) | undefined;

const TODAY_DELAY_MS = 200;
const DAY_DELAY_MS = 150;
const SESSION_DELAY_MS = 200;
/** A position given back is held this long against what the new rows do to it. */
const PIN_MS = 1500;
const SETTLED_AFTER_MS = 250;
const SETTLING_MS = 1500;
const VISIBLE_SHARE = 0.1;
/** The engine takes the longer the farther it goes, for a whole month over a second. */
const LONGEST_ANIMATED_SCROLL_PX = 800;

const log = logger.child('SessionListView');

export class DayListScroller {
  /** The earliest day of which something is in view. */
  topDay = '';
  /** The session last brought into view by `followSession`. */
  returnTarget: string | null = null;

  private view: DayListView | null = null;
  private days: ShownDays | null = null;
  private readonly heights = new Map<string, number>();
  private placedDays: PlacedDay[] | null = null;

  /** The period whose scroll to today has begun, and the one where a scroll has ended. */
  private gateKey: string | null = null;
  private doneKey: string | null = null;
  private isAtToday = false;
  private userScrollKey: string | null = null;
  private pendingDay: string | null = null;

  private offset = 0;
  private lastScrollEventAt = 0;
  private lastOwnScrollAt = 0;
  private pin: { readonly offset: number; readonly until: number } | null = null;
  private saved: { readonly periodKey: string; readonly offset: number } | null = null;

  attach(view: DayListView | null): void {
    this.view = view;
  }

  // --- What is shown ------------------------------------------------------------------------------

  show(days: ShownDays): void {
    const previous = this.days;
    this.days = days;
    if (previous?.sections !== days.sections) this.placedDays = null;
    if (previous?.viewMode !== days.viewMode) {
      this.heights.clear();
      this.placedDays = null;
      this.offset = 0;
    }
    if (previous?.periodKey === days.periodKey) return;
    this.openGate();
    this.doneKey = null;
    this.returnTarget = null;
    this.isAtToday = false;
    this.topDay = days.sections[0]?.date ?? '';
  }

  /** True when the row's height is news. */
  measure(key: string, height: number): boolean {
    if (height <= 0 || Math.abs((this.heights.get(key) ?? 0) - height) < 1) return false;
    this.heights.set(key, height);
    this.placedDays = null;
    return true;
  }

  /** The next change of the data scrolls to today again, and not to a day that was asked for before. */
  clearScrollGate(): void {
    this.pendingDay = null;
    this.openGate();
  }

  /** The list scrolls to the day as soon as it shows it. */
  scrollToDate(date: string): void {
    this.returnTarget = null;
    this.pin = null;
    this.pendingDay = date;
  }

  // --- After changes of the data --------------------------------------------------------------------

  // Those that wait before they scroll give the function that cancels the wait.

  followDay(): void {
    const { days, pendingDay } = this;
    if (!days?.isListShown || days.isLoading || !this.view || pendingDay === null) return;
    this.pendingDay = null;
    if (days.viewMode === 'day' || !this.findDay(pendingDay)) return;
    this.closeGate(days.periodKey);
    this.isAtToday = false;
    // Not to be cancelled by the data that come in meanwhile: the day has been taken.
    setTimeout(() => {
      const day = this.findDay(pendingDay);
      if (day) this.scroll(day.offset, true);
    }, DAY_DELAY_MS);
  }

  followSession(sessionId: string, onShown: () => void): Cancel {
    const { days } = this;
    if (!days?.isListShown) return undefined;
    if (this.findSession(sessionId) === null) {
      log.debug('scrollToId: session not yet in sectionData — waiting for next load');
      return undefined;
    }
    this.gateKey = days.periodKey;
    const timer = setTimeout(() => {
      const offset = this.findSession(sessionId);
      if (offset === null) return;
      this.returnTarget = sessionId;
      this.isAtToday = false;
      this.scroll(offset, true);
      this.doneKey = days.periodKey;
      onShown();
    }, SESSION_DELAY_MS);
    return () => clearTimeout(timer);
  }

  followToday(onSettled: () => void): Cancel {
    const { days } = this;
    if (!days?.isListShown || days.isLoading || days.viewMode === 'day') return undefined;
    const { periodKey, holdsToday } = days;
    const isRepeat = this.gateKey === periodKey && this.doneKey === periodKey;
    if (isRepeat && !(this.isAtToday && holdsToday && this.userScrollKey !== periodKey)) return undefined;
    if (this.gateKey === periodKey && !isRepeat) {
      log.debug('scroll-to-today: navKey retry — previous timer cancelled');
    }
    this.gateKey = periodKey;
    if (!holdsToday) {
      this.isAtToday = false;
      this.scroll(0, false);
      this.doneKey = periodKey;
      return undefined;
    }
    const timer = setTimeout(() => {
      if (this.userScrollKey !== periodKey) {
        const today = this.findDay(formatDateKey(new Date()));
        if (!today) {
          log.debug('scroll-to-today: today not in sectionData (transient)');
          this.gateKey = null;
          return;
        }
        this.scroll(today.offset, !isRepeat);
        this.isAtToday = true;
      }
      this.doneKey = periodKey;
      onSettled();
    }, TODAY_DELAY_MS);
    return () => clearTimeout(timer);
  }

  /** Has a resting list place its floating heading over the new rows. */
  nudge(): void {
    const now = Date.now();
    const isSettling =
      this.lastOwnScrollAt > this.lastScrollEventAt && now - this.lastOwnScrollAt < SETTLING_MS;
    const isResting = now - this.lastScrollEventAt > SETTLED_AFTER_MS && !isSettling;
    if (!this.hasFloatingHeadings() || this.offset < SECTION_HEADER_H || !isResting) return;
    const { offset } = this;
    this.scroll(offset + 1, false);
    this.scroll(offset, false);
  }

  // --- Scrolling and leaving --------------------------------------------------------------------------

  noteUserScroll(): void {
    this.pin = null;
    this.userScrollKey = this.days?.periodKey ?? null;
  }

  /** Gives the day whose heading floats at the top. */
  noteScroll(offset: number): string | null {
    this.offset = offset;
    this.lastScrollEventAt = Date.now();
    if (this.pin && Date.now() < this.pin.until && Math.abs(offset - this.pin.offset) > 1) {
      this.scroll(this.pin.offset, false);
    }
    this.topDay = this.place().find(({ rows }) => rows.some(isInView(offset)))?.date ?? this.topDay;
    return this.hasFloatingHeadings() && offset >= SECTION_HEADER_H ? this.topDay : null;
  }

  leave(): void {
    this.pin = null;
    const { days, offset } = this;
    this.saved = days && this.hasFloatingHeadings() ? { periodKey: days.periodKey, offset } : null;
  }

  comeBack(): void {
    const { saved, days } = this;
    if (!saved || saved.periodKey !== days?.periodKey || saved.offset <= 0) return;
    this.scroll(saved.offset, false);
    this.pin = { offset: saved.offset, until: Date.now() + PIN_MS };
  }

  // --- Inner --------------------------------------------------------------------------------------------

  private hasFloatingHeadings(): boolean {
    return this.days?.viewMode === 'week' || this.days?.viewMode === 'month';
  }

  private openGate(): void {
    this.gateKey = null;
    this.userScrollKey = null;
    this.pin = null;
  }

  private closeGate(periodKey: string): void {
    this.gateKey = periodKey;
    this.doneKey = periodKey;
  }

  private place(): PlacedDay[] {
    this.placedDays ??= layOutDays(this.days?.sections ?? [], this.heights);
    return this.placedDays;
  }

  private findDay(date: string): PlacedDay | undefined {
    return this.place().find((day) => day.date === date);
  }

  /** The offset that puts the session just below the heading of its day. */
  private findSession(sessionId: string): number | null {
    const row = this.place()
      .flatMap(({ rows }) => rows)
      .find((placed) => placed.sessionId === sessionId);
    return row ? row.offset - SECTION_HEADER_H : null;
  }

  private scroll(offset: number, animated: boolean): void {
    if (animated) this.pin = null;
    this.lastOwnScrollAt = Date.now();
    const distance = offset - this.offset;
    if (animated && Math.abs(distance) > LONGEST_ANIMATED_SCROLL_PX) {
      this.view?.scrollTo(offset - Math.sign(distance) * LONGEST_ANIMATED_SCROLL_PX, false);
    }
    this.view?.scrollTo(offset, animated);
  }
}

const isInView =
  (scrollOffset: number) =>
  ({ offset, height }: { readonly offset: number; readonly height: number }): boolean =>
    offset + height - scrollOffset >= height * VISIBLE_SHARE;
