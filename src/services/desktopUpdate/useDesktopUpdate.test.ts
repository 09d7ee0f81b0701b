// @vitest-environment jsdom
import { renderHook } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { catchAlerts } from '../../../tests/support/alerts';
import { holdUnsavedForm } from '../../ground/platform/unsavedForms';
import { useRestartToUpdate } from './useDesktopUpdate';

test('an update takes an unsaved form along only when the person says so', async () => {
  const install = vi.fn(async () => undefined);
  // The store accepts a bridge only if subscribe is a function, so the stub needs one although it
  // sends no events.
  vi.stubGlobal('__desktopUpdate', { subscribe: () => () => undefined, install });
  const alerts = catchAlerts();
  const saved = holdUnsavedForm();
  const { result } = renderHook(useRestartToUpdate);
  result.current.restart();
  await alerts.press('Cancel');
  result.current.restart();
  await alerts.press('Restart');
  // The restart action returns no promise to wait for. Exactly one call also shows that the
  // cancelled press installed nothing.
  await vi.waitFor(() => expect(install).toHaveBeenCalledOnce());
  saved();
});
