// @vitest-environment jsdom
import { cleanup, renderHook } from '@testing-library/react';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { analyticsService } from '../../../ground/analytics/analyticsService';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { resetAllStores } from '../../../ground/platform/StoreResetRegistry';
import {
  type DevicePosition,
  deviceLocationService,
} from '../../../services/sessions/location/deviceLocationService';
import { captureSignatureLocation } from './captureSignatureLocation';
import { useSignatureCaptureAudit } from './useSignatureCaptureAudit';

/**
 * Checks how a signature's place is graded, first through `captureSignatureLocation` alone and
 * then through the audit hook that uses it. The location service is spied on, so each test decides
 * what the permission and the position answer, or when. The defaults are set again before each
 * test: permission granted and a good fix. The hook is driven by rerendering with `isSigned` and
 * read through `settle`.
 */
const NOW = Date.parse('2026-03-02T10:00:00Z');
const FIX: DevicePosition = {
  latitude: 40.7,
  longitude: -74.2,
  accuracy: 12,
  source: 'web',
  timestamp: NOW,
  mocked: false,
};
const permission = vi.spyOn(deviceLocationService, 'signaturePermission');
const position = vi.spyOn(deviceLocationService, 'getCurrentPosition');

beforeEach(() => {
  permission.mockResolvedValue('granted');
  position.mockResolvedValue(FIX);
});

describe('the place of a signature', () => {
  // The signature starts at `NOW`, so the timestamps in the table are ages relative to it.
  const capture = () => captureSignatureLocation({ startedAt: NOW, asking: true });

  // The first two rows lie on either side of the age limit. The third is both mocked and old, and
  // shows that mocked wins. Zero for both coordinates is no place, but zero for the latitude alone
  // is one.
  it.each<[string, Partial<DevicePosition>]>([
    ['captured', { timestamp: NOW - 120_000 }],
    ['stale', { timestamp: NOW - 120_001 }],
    ['mock_location', { timestamp: 0, mocked: true }],
    ['unavailable', { latitude: 0, longitude: 0 }],
    ['captured', { latitude: 0 }],
    ['unavailable', { latitude: Number.NaN }],
  ])('is "%s" for %o', async (status, fix) => {
    position.mockResolvedValue({ ...FIX, ...fix });
    expect(await capture()).toMatchObject({ status });
  });

  // A rejection with undefined is included because the grading has to read a code from whatever
  // was thrown.
  it.each([
    ['permission_denied', { code: 1 }],
    ['unsupported_platform', { code: 2 }],
    ['timeout', { code: 3 }],
    ['unavailable', undefined],
  ])('is "%s" after the failure %o', async (status, error) => {
    position.mockRejectedValue(error);
    expect(await capture()).toEqual({ status });
  });

  it('is not looked for without a permission', async () => {
    permission.mockRejectedValueOnce(new Error()).mockResolvedValueOnce('denied');
    // Calls from earlier tests would otherwise still be counted, as `beforeEach` sets only the
    // answers.
    position.mockClear();
    expect([await capture(), await capture()]).toEqual([
      { status: 'permission_not_requested' },
      { status: 'permission_denied' },
    ]);
    expect(position).not.toHaveBeenCalled();
  });
});

describe('what is recorded with a caregiver’s signature', () => {
  const flag = vi.spyOn(featureFlagService, 'isEnabled');
  const track = vi.spyOn(analyticsService, 'track').mockReturnValue();
  const open = () =>
    renderHook((isSigned: boolean) => useSignatureCaptureAudit('key', isSigned, true), {
      initialProps: false,
    });
  // The hook runs on the real clock, so a fix with the fixed time `NOW` could count as stale.
  const freshFix = () => ({ ...FIX, timestamp: Date.now() });
  beforeEach(() => void flag.mockReturnValue(true));
  afterEach(() => {
    // Unmounts the hook before the stores are reset, so it doesn't react to the reset.
    cleanup();
    resetAllStores();
  });

  it('is what is known when it is saved, and nothing where that is switched off', async () => {
    // The resolvers are taken out of their promises, so the test can stop at each stage:
    // permission open, position open, both answered.
    let allow = (_answer: 'granted') => {};
    permission.mockReturnValue(new Promise((resolve) => (allow = resolve)));
    let fix = (_position: DevicePosition) => {};
    position.mockReturnValue(new Promise((resolve) => (fix = resolve)));
    const { result, rerender } = open();
    const status = () => result.current.settle()?.location.status;
    // Nothing is signed yet, so `settle` has no record and the status is undefined.
    expect(status()).toBeUndefined();
    rerender(true);
    expect(status()).toBe('permission_not_requested');
    allow('granted');
    // The permission is granted but the position is still open: saving now would record 'timeout'.
    // The change comes after a promise settles, hence the wait.
    await vi.waitUntil(() => status() === 'timeout');
    fix(freshFix());
    await vi.waitUntil(() => status() === 'captured');
    // With the flag off, even a place already captured is no longer handed out.
    flag.mockReturnValue(false);
    rerender(true);
    expect(result.current.settle()).toBeNull();
  });

  it('begins anew after the pad was cleared, and ends with the save', async () => {
    position.mockResolvedValue(freshFix());
    const { result, rerender } = open();
    rerender(true);
    await vi.waitUntil(() => result.current.settle()?.location.status === 'captured');
    // Timestamp 0 makes the second fix stale, which tells it apart from the first one.
    position.mockResolvedValue({ ...FIX, accuracy: -1, timestamp: 0 });
    // Unsigned and signed again is what clearing the pad and drawing anew look like to the hook;
    // the earlier 'captured' must not remain.
    rerender(false);
    rerender(true);
    await vi.waitUntil(() => result.current.settle()?.location.status === 'stale');
    result.current.recorded(result.current.settle());
    // A stale fix still counts as acquired; its status goes along as the reason.
    expect(track).toHaveBeenLastCalledWith('gps_captured', {
      action: 'caregiver_signature',
      outcome: 'acquired',
      reason: 'stale',
    });
    // Once recorded, the capture is used up and can't be attached to another save.
    expect(result.current.settle()).toBeNull();
  });
});
