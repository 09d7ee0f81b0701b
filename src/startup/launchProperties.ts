// What a test harness may hand to the app as it starts: an environment, a mode without sync, and where its dashboard
// listens. Read once for the page.
import {
  getE2eDashboardUrl,
  isE2eSyncDisabled,
  setE2eDashboardUrl,
  setE2eDisableSync,
  setE2eSeedScenario,
} from '../config/e2eMode';
import { setEnvironment } from '../ground/environment/environments';
import { addLogSink, logger } from '../ground/logger/logger';
import { createDashboardLogSink } from './createDashboardLogSink';

declare const __PACKAGED__: boolean;

export interface LaunchProperties {
  readonly detoxEnvironment?: string;
  readonly e2eDisableSync?: boolean | string;
  readonly e2eSeedScenario?: string;
  readonly e2eDashboardUrl?: string;
}

const log = logger.child('App');
let areRead = false;

/** Placed on the page by a test harness before the interface loads. An installed build takes none. */
export const givenLaunchProperties = (): LaunchProperties =>
  __PACKAGED__ ? {} : ((globalThis as { __launchProperties?: LaunchProperties }).__launchProperties ?? {});

export function readLaunchProperties(properties: LaunchProperties): void {
  if (areRead || Object.keys(properties).length === 0) return;
  areRead = true;
  const { detoxEnvironment, e2eDisableSync, e2eSeedScenario, e2eDashboardUrl } = properties;
  if (typeof detoxEnvironment === 'string') setEnvironment(detoxEnvironment);
  setE2eDisableSync(e2eDisableSync);
  setE2eSeedScenario(e2eSeedScenario);
  setE2eDashboardUrl(e2eDashboardUrl);
  if (!isE2eSyncDisabled()) return;
  log.info('E2E sync disabled at launch — initial sync skipped, background sync paused');
  const sink = createDashboardLogSink(getE2eDashboardUrl());
  if (!sink) return;
  addLogSink(sink);
  log.info('E2E dashboard log streaming enabled');
}
