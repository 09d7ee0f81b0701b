// The choice between the platform's deployments outlives the page's storage: the desktop host keeps it.
import type { ApiEnvironmentChoice } from '../../../../host/contract';
import { logger } from '../../../ground/logger/logger';
import { hostBridge } from '../../../ground/platform/hostBridge';

const log = logger.child('DesktopBrevanApiChoice');

/** Null in a plain browser, and when the host has none or does not answer. */
export async function readDesktopApiChoice(): Promise<ApiEnvironmentChoice | null> {
  try {
    return (await hostBridge('__brevanApiChoice')?.get()) ?? null;
  } catch {
    return null;
  }
}

/** Never rejects. */
export async function saveDesktopApiChoice(choice: ApiEnvironmentChoice): Promise<void> {
  const bridge = hostBridge('__brevanApiChoice');
  if (!bridge) return;
  const isSaved = await bridge.set(choice).catch(() => false);
  if (!isSaved) log.warn('desktop shell did not save the Brevan API choice', { choice });
}
