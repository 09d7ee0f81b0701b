// What tests of clinical screens share: each starts on the synthetic data, with somebody signed in and every alert caught.
//
//   const screens = setUpClinicalScreens('supervisor');
//   it('…', async () => {
//     await press('Remove goal');
//     await screens.alerts.press('Remove');
//   });
import { cleanup, fireEvent, screen } from '@testing-library/react';
import { afterEach, beforeEach, vi } from 'vitest';
import { useAuthStore } from '../../../src/stores/auth/useAuthStore';
import { catchAlerts } from '../alerts';
import { setUpClinicalDb } from '../database/clinicalDb';

/** `signedIn` is the name of a practitioner of the synthetic data. */
export function setUpClinicalScreens(signedIn = 'clinician') {
  const clinical = setUpClinicalDb();
  let alerts: ReturnType<typeof catchAlerts>;
  beforeEach(async () => {
    alerts = catchAlerts();
    await clinical.reset();
    useAuthStore.setState({ userId: clinical.id(signedIn) });
  });
  afterEach(() => {
    cleanup();
    vi.restoreAllMocks();
  });
  return {
    clinical,
    get alerts() {
      return alerts;
    },
  };
}

/** Waits for the button. */
export async function press(name: string | RegExp): Promise<void> {
  fireEvent.click(await screen.findByRole('button', { name }));
}
