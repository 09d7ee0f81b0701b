// What a caregiver's signature says of the device on which it was drawn.
import { Platform } from 'react-native';
import { APP_VERSION, BUILD_NUMBER } from '../../../config/buildInfo';
import { getRuntimePlatform } from '../../../ground/platform/getRuntimePlatform';
import { connectivityMonitor } from '../../../services/http/connectivityMonitor';
import type { SignatureDeviceInfo } from '../../../services/sync/push/signatures/captureContext';

type NetworkType = SignatureDeviceInfo['networkType'];

const REPORTED_TYPES: readonly unknown[] = ['none', 'wifi', 'cellular'] satisfies NetworkType[];

/** What is known of the device without asking anybody. */
export function knownSignatureDevice(): SignatureDeviceInfo {
  const platform = getRuntimePlatform();
  return {
    appVersion: BUILD_NUMBER === 'dev' ? APP_VERSION : `${APP_VERSION}+${BUILD_NUMBER}`,
    platform: platform === 'browser' ? 'web' : platform,
    osVersion: Platform.OS === 'web' ? null : String(Platform.Version),
    deviceId: null,
    networkType: 'unknown',
  };
}

/** Never rejects. */
export async function readNetworkType(): Promise<NetworkType> {
  const state = await connectivityMonitor.read().catch(() => null);
  if (state?.isConnected === false) return 'none';
  // Not every browser tells the kind of its connection.
  const { connection } = globalThis.navigator as Navigator & { connection?: { type?: unknown } };
  const type = connection?.type;
  return REPORTED_TYPES.includes(type) ? (type as NetworkType) : 'unknown';
}
