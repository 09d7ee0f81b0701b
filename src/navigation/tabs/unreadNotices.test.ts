// @vitest-environment jsdom
import '../../../tests/support/installedBrowserGlobals';
import { afterEach, expect, it, vi } from 'vitest';
import { setUpClinicalDb } from '../../../tests/support/database/clinicalDb';
import type { ToastRequest } from '../../components/toasts/toastContext';
import { resetAllStores } from '../../ground/platform/StoreResetRegistry';
import {
  notifyCaregiverSignatureDropped,
  notifyDataPointChangeRefused,
  postSyncNotice,
  postUnreadNotices,
} from '../../services/sync/status/syncNotices';
import { showNotices } from './showNotices';

const clinical = setUpClinicalDb();
const shown: ToastRequest[] = [];
let end = () => {};
/**
 * Stands for the tabs opening: the former listener ends first, so that two never take from the
 * same queue, and the kept notices are posted once the new one listens.
 */
const showTabs = async () => {
  end();
  end = showNotices({ showToast: (request) => void shown.push(request), hideToast: () => {} });
  await postUnreadNotices();
};
/**
 * Reads the table itself, so the test sees what would outlast the app and not what is in memory.
 */
const kept = () =>
  clinical.rows("SELECT 1 FROM AppLocalVariable WHERE variable_name LIKE 'UnreadNotice:%' ORDER BY rowid");
/** Nothing stays in memory. */
const closeApp = () => {
  // Ending comes before the reset, which empties the queue that showNotices fills.
  end();
  resetAllStores();
  shown.length = 0;
};

afterEach(() => {
  end();
  vi.useRealTimers();
});

it('tells again what the server refused when the app was closed before it could be read, and only then', async () => {
  notifyCaregiverSignatureDropped();
  notifyDataPointChangeRefused('data point', 'excluded');
  postSyncNotice('Nothing that lasts.');
  // Three notices were posted and two are kept: the plain one leaves no row. The rows are written
  // asynchronously, hence the waiting.
  await vi.waitFor(async () => expect(await kept()).toHaveLength(2));
  closeApp();

  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  await showTabs();
  expect(shown.map(({ message }) => message)).toEqual([expect.stringMatching(/^This caregiver signature/)]);
  // Less than the spacing of 8.6 seconds, so the second notice is still queued while the first has
  // been up long enough to lose its row.
  vi.advanceTimersByTime(5_000);
  // Under faked timers waitFor would advance the clock itself and could bring up the second
  // notice.
  vi.useRealTimers();
  await vi.waitFor(async () => expect(await kept()).toHaveLength(1));
  // The tabs come again while the rest still waits in memory.
  await showTabs();
  await showTabs();
  closeApp();

  // The second notice did come up when the tabs opened again above, but was cut short, so its row
  // is still there and it is told once more.
  await showTabs();
  expect(shown.map(({ message }) => message)).toEqual([expect.stringMatching(/^This change wasn’t saved/)]);
  expect(await kept()).toHaveLength(1);
});
