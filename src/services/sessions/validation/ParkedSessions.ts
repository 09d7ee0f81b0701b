// Sessions that got no usable verdict however often the server was asked. Such sessions are left alone for a day, also
// after a restart. One list serves the whole device.
import { logger } from '../../../ground/logger/logger';
import { deviceStorage } from '../../../ground/storage/deviceStorage';

const PARKED_SESSIONS_KEY = 'ovss:exhausted_ids';
const PARKED_FOR_MS = 24 * 60 * 60_000;

const log = logger.child('OnlineValidationStatusService');

export class ParkedSessions {
  /** By session id: since when, in milliseconds since the epoch. */
  private readonly exhaustedIds = new Map<string, number>();

  has(id: string): boolean {
    return this.exhaustedIds.has(id);
  }

  add(id: string): void {
    this.exhaustedIds.set(id, Date.now());
  }

  /** Whether the session was parked. */
  remove(id: string): boolean {
    return this.exhaustedIds.delete(id);
  }

  /** In memory only. */
  clear(): void {
    this.exhaustedIds.clear();
  }

  /** Adds what is stored and lets go of sessions whose day is over. */
  async load(): Promise<void> {
    let isOutdated = false;
    try {
      const stored: unknown = JSON.parse((await deviceStorage.getItem(PARKED_SESSIONS_KEY)) ?? '{}');
      // Older versions stored the ids alone.
      isOutdated = Array.isArray(stored);
      const entries: [string, unknown][] = Array.isArray(stored)
        ? stored.map((id) => [String(id), Date.now()])
        : Object.entries(Object(stored));
      for (const [id, since] of entries) {
        if (!this.exhaustedIds.has(id)) this.exhaustedIds.set(id, since as number);
      }
    } catch (error) {
      log.warn('[OVSS] _loadExhaustedIds error:', error);
    }
    for (const [id, since] of this.exhaustedIds) {
      if (typeof since === 'number' && Date.now() - since <= PARKED_FOR_MS) continue;
      this.exhaustedIds.delete(id);
      isOutdated = true;
    }
    if (isOutdated) await this.save();
  }

  /** Never rejects. */
  async save(): Promise<void> {
    try {
      await deviceStorage.setItem(PARKED_SESSIONS_KEY, JSON.stringify(Object.fromEntries(this.exhaustedIds)));
    } catch (error) {
      log.warn('[OVSS] _persistExhaustedIds error:', error);
    }
  }
}
