/*
 * Takes lost time edits through their life: an edit is recorded, held against the server's copy,
 * and ends as a notice or as nothing. The first three tests work on the shared module, whose
 * memory and stored document are cleared before each test. The last two load the module anew,
 * because one that was cleared no longer reads what is stored.
 */
import '../../../../tests/support/installedBrowserGlobals';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { deviceStorage } from '../../../ground/storage/deviceStorage';
import {
  clearTimeEditOutcomes,
  dismissTimeEditNotice,
  hasTimeEditNotice,
  reconcileTimeEdit,
  recordTimeEdit,
  TIME_EDIT_OUTCOMES_KEY,
  TIME_EDIT_TTL_MS,
} from './TimeEditOutcomes';

const BEFORE = { start: '2026-03-02 10:00:00', end: '2026-03-02 11:00:00', duration: 60 };
const EDITED = { start: '2026-03-02 10:15:00', end: '2026-03-02 11:00:00', duration: '45' };
const EDITED_AS_ISO = { start: '2026-03-02T10:15:00Z', end: '2026-03-02T11:00:00.000Z', duration: 45 };

beforeEach(async () => {
  // With Date faked alone the clock stands still while promises and real timers go on, so an edit
  // and later() lie exactly 1 ms apart.
  vi.useFakeTimers({ toFake: ['Date'] });
  vi.spyOn(featureFlagService, 'isEnabled').mockReturnValue(true);
  await clearTimeEditOutcomes();
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const later = () => Date.now() + 1;

it('tells of new times only when the device still has them and the server does not', async () => {
  await recordTimeEdit('S1', BEFORE, EDITED);
  await reconcileTimeEdit('s1', EDITED_AS_ISO, BEFORE, Date.now() - 1);
  expect(hasTimeEditNotice('s1')).toBe(false);
  await reconcileTimeEdit('s1', EDITED_AS_ISO, BEFORE, later());
  expect(hasTimeEditNotice('S1')).toBe(true);

  await recordTimeEdit('s1', BEFORE, EDITED);
  expect(hasTimeEditNotice('s1')).toBe(false);
  // The server has the edit here, which settles it; the older copy that follows finds nothing left
  // to judge.
  await reconcileTimeEdit('s1', EDITED, EDITED_AS_ISO, later());
  await reconcileTimeEdit('s1', EDITED, BEFORE, later());
  expect(hasTimeEditNotice('s1')).toBe(false);
});

it('takes the same times in another form for no edit', async () => {
  await recordTimeEdit('s1', EDITED, EDITED_AS_ISO);
  await reconcileTimeEdit('s1', EDITED, BEFORE, later());
  expect(hasTimeEditNotice('s1')).toBe(false);
});

it('forgets a notice that is dismissed, old or switched off', async () => {
  await recordTimeEdit('s1', BEFORE, EDITED);
  await reconcileTimeEdit('s1', EDITED, BEFORE, later());
  vi.mocked(featureFlagService.isEnabled).mockReturnValue(false);
  expect(hasTimeEditNotice('s1')).toBe(false);
  vi.mocked(featureFlagService.isEnabled).mockReturnValue(true);
  const raisedAt = Date.now();
  // An age of exactly the TTL is already too old. The notice is hidden, not removed, so setting
  // the clock back brings it up again for the dismissal.
  vi.setSystemTime(raisedAt + TIME_EDIT_TTL_MS);
  expect(hasTimeEditNotice('s1')).toBe(false);
  vi.setSystemTime(raisedAt);
  await dismissTimeEditNotice('s1');
  expect(hasTimeEditNotice('s1')).toBe(false);
});

/** As the app starts. */
const startAnew = async () => {
  vi.resetModules();
  const fresh = await import('./TimeEditOutcomes');
  const flags = await import('../../../ground/flags/featureFlagService');
  vi.spyOn(flags.featureFlagService, 'isEnabled').mockReturnValue(true);
  return fresh;
};

it('starts empty when the stored document can not be read', async () => {
  // Valid JSON, but the null entry has no time to check, which makes the read throw and start
  // empty.
  await deviceStorage.setItem(TIME_EDIT_OUTCOMES_KEY, '{"edits":{"s1":null}}');
  const fresh = await startAnew();
  await fresh.recordTimeEdit('s1', BEFORE, EDITED);
  await fresh.reconcileTimeEdit('s1', EDITED, BEFORE, later());
  expect(fresh.hasTimeEditNotice('s1')).toBe(true);
});

it('writes nothing of an account that was signed out meanwhile', async () => {
  const fresh = await startAnew();
  // Not awaited: the edit is still reading the document when the clear raises the generation, so
  // it gives up before it saves.
  const edit = fresh.recordTimeEdit('s1', BEFORE, EDITED);
  await fresh.clearTimeEditOutcomes();
  await edit;
  expect(await deviceStorage.getItem(TIME_EDIT_OUTCOMES_KEY)).toBeNull();
});
