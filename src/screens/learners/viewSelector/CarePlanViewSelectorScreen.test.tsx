// @vitest-environment jsdom
import { cleanup, fireEvent, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { renderRoute } from '../../../../tests/support/screens/renderRoute';
import type { StudentsParams } from '../../../routes/routes';
import { invokeNavCallback, registerNavCallback } from '../../../stores/navCallbacks';
import { CarePlanViewSelectorScreen } from './CarePlanViewSelectorScreen';

afterEach(cleanup);

const applied = vi.fn();
/**
 * Registers the spy as the callback and opens the screen with its key, as a calling screen would.
 * The key is returned so that a test can invoke it later.
 */
function open(params: StudentsParams['CarePlanViewSelector'] = {}) {
  applied.mockClear();
  const callbackKey = registerNavCallback(applied);
  renderRoute('CarePlanViewSelector', { ...params, callbackKey }, CarePlanViewSelectorScreen);
  return callbackKey;
}
const choose = (name: string) => fireEvent.click(screen.getByRole('radio', { name }));
const apply = () => screen.getByRole('button', { name: 'Apply view settings' });
/**
 * Reads aria-disabled, so a missing attribute counts as enabled.
 */
const canApply = () => apply().getAttribute('aria-disabled') !== 'true';

/**
 * The end date can't be parsed on purpose: the screen then takes its default end, which the first
 * test expects to be today.
 */
const REPORT = {
  initialView: 'activityReport',
  initialStartDate: '2026-01-05',
  initialEndDate: 'soon',
} as const;

it('applies a report with its period and goes back', async () => {
  open(REPORT);
  // Replacing "soon" by the default is part of the starting state, so it doesn't count as a
  // change.
  expect(canApply()).toBe(false);
  fireEvent.click(screen.getByLabelText('Display graphs'));
  fireEvent.click(apply());
  await screen.findByText(/^StudentDetails/);
  // The Swedish locale writes a date as year-month-day, the same shape as the date keys, in local
  // time.
  const today = new Date().toLocaleDateString('sv');
  expect(applied).toHaveBeenCalledExactlyOnceWith('activityReport', true, '2026-01-05', today);
});

it('has no period for the standard view', () => {
  open(REPORT);
  choose('Standard');
  expect(screen.queryByRole('button', { name: 'Start date' })).toBeNull();
  fireEvent.click(apply());
  expect(applied).toHaveBeenCalledExactlyOnceWith('standard', false, null, null);
});

it('changes nothing when it is left without applying', () => {
  const callbackKey = open();
  choose('Activity Report');
  fireEvent.click(screen.getByRole('button', { name: 'Back' }));
  // Leaving unmounted the screen, which dropped the key. Invoking it now must reach nobody.
  invokeNavCallback(callbackKey, 'activityReport');
  expect(applied).not.toHaveBeenCalled();
});
