// Notes in the background where and on which device a caregiver signs, from the first stroke until the signature is saved or
// cleared.
import { useEffect } from 'react';
import { analyticsService } from '../../../ground/analytics/analyticsService';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { registerStoreReset } from '../../../ground/platform/StoreResetRegistry';
import { getInstallationId } from '../../../services/accounts/records/deviceIdentity';
import type {
  SignatureCaptureContext,
  SignatureDeviceInfo,
  SignatureLocationCapture,
} from '../../../services/sync/push/signatures/captureContext';
import { captureSignatureLocation, type LocationCapture } from './captureSignatureLocation';
import { knownSignatureDevice, readNetworkType } from './signatureDevice';

interface SignatureCapture extends LocationCapture {
  /** Null until the capture has settled. */
  location: SignatureLocationCapture | null;
  device: SignatureDeviceInfo;
}

export interface SignatureCaptureAudit {
  readonly enabled: boolean;
  /** The place and the device as far as they are known by now; null while nothing is captured. */
  settle(): SignatureCaptureContext | null;
  /** To be called with the context that was saved. */
  recorded(context: SignatureCaptureContext | null): void;
}

/** By signature. */
const captures = new Map<string, SignatureCapture>();

export function useSignatureCaptureAudit(
  signatureKey: string,
  isSigned: boolean,
  isAllowed: boolean,
): SignatureCaptureAudit {
  const enabled = isAllowed && featureFlagService.isEnabled('enableSignatureCaptureAudit');
  useEffect(() => {
    if (!isSigned) captures.delete(signatureKey);
    else if (enabled && !captures.has(signatureKey)) captures.set(signatureKey, startCapture());
  }, [signatureKey, isSigned, enabled]);
  return {
    enabled,
    settle: () => (enabled ? settleCapture(captures.get(signatureKey)) : null),
    recorded(context) {
      captures.delete(signatureKey);
      if (context) reportCapture(context.location);
    },
  };
}

function startCapture(): SignatureCapture {
  const capture: SignatureCapture = {
    startedAt: Date.now(),
    asking: true,
    location: null,
    device: knownSignatureDevice(),
  };
  const note = (facts: Partial<SignatureDeviceInfo>) => {
    capture.device = { ...capture.device, ...facts };
  };
  void getInstallationId().then(
    (deviceId) => note({ deviceId }),
    () => {},
  );
  void readNetworkType().then((networkType) => note({ networkType }));
  void captureSignatureLocation(capture).then((location) => {
    capture.location = location;
  });
  return capture;
}

function settleCapture(capture: SignatureCapture | undefined): SignatureCaptureContext | null {
  if (!capture) return null;
  const { location, asking, device } = capture;
  return { location: location ?? { status: asking ? 'permission_not_requested' : 'timeout' }, device };
}

function reportCapture({ status, latitude, accuracyMeters }: SignatureLocationCapture): void {
  analyticsService.track('gps_captured', {
    action: 'caregiver_signature',
    outcome: latitude === undefined ? 'failed' : 'acquired',
    reason: status,
    ...(accuracyMeters !== undefined && { gpsAccuracyM: accuracyMeters }),
  });
}

registerStoreReset('signatureCaptures', () => captures.clear());
