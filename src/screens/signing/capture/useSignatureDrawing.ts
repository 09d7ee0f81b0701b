// A signature while it is drawn. A drawing outlives its screen until it was saved: it shows again when the screen is opened
// again, with the time at which it was made, and goes with the account.
import { useEffect, useState } from 'react';
import type { GestureResponderEvent } from 'react-native';
import { registerStoreReset } from '../../../ground/platform/StoreResetRegistry';
import { presentTime } from '../../../ground/platform/serverClock';
import { holdUnsavedForm } from '../../../ground/platform/unsavedForms';
import type { SignatureDrawing } from '../../../shared/sessions/signatureSvgFromPaths';

interface KeptSignature {
  /** SVG path data, one text for each finished stroke. */
  readonly paths: readonly string[];
  /** The pad's width while it was drawn; the widest, should the pad have become narrower between two strokes. */
  readonly drawnAtWidth: number;
  /** When the last stroke ended; null while there is none. */
  readonly signedAtIso: string | null;
}

interface DrawingState extends KeptSignature {
  readonly signatureKey: string;
  /** The stroke in progress. */
  readonly currentPath: string;
}

export const SIGNATURE_PAD_HEIGHT = 120;
export const DEFAULT_SIGNATURE_WIDTH = 320;

const BLANK: KeptSignature = { paths: [], drawnAtWidth: DEFAULT_SIGNATURE_WIDTH, signedAtIso: null };

const keptSignatures = new Map<string, KeptSignature>();

const openDrawing = (signatureKey: string): DrawingState => ({
  ...(keptSignatures.get(signatureKey) ?? BLANK),
  signatureKey,
  currentPath: '',
});

/** The key names the note and the signer. */
export function useSignatureDrawing(signatureKey: string) {
  const [canvasWidth, setCanvasWidth] = useState(DEFAULT_SIGNATURE_WIDTH);
  const [stored, setState] = useState(() => openDrawing(signatureKey));
  const state = stored.signatureKey === signatureKey ? stored : openDrawing(signatureKey);
  if (state !== stored) setState(state);
  const { paths, drawnAtWidth, signedAtIso, currentPath } = state;

  useEffect(() => {
    if (paths.length > 0 && signedAtIso)
      keptSignatures.set(signatureKey, { paths, drawnAtWidth, signedAtIso });
    else keptSignatures.delete(signatureKey);
  }, [signatureKey, paths, drawnAtWidth, signedAtIso]);
  // Whoever has signed for it may be gone by the next sign-in.
  const isSigned = paths.length > 0;
  useEffect(() => (isSigned ? holdUnsavedForm() : undefined), [isSigned]);

  const endStroke = () => {
    const endedAt = presentTime().toISOString();
    setState((latest) => {
      const { currentPath, paths, drawnAtWidth } = latest;
      if (!currentPath) return latest;
      // A click signs nothing. Beside a stroke it is a dot, as of an i.
      if (paths.length === 0 && !hasMoved(currentPath)) return { ...latest, currentPath: '' };
      return {
        ...latest,
        paths: [...paths, visiblePath(currentPath)],
        drawnAtWidth: paths.length > 0 ? Math.max(drawnAtWidth, canvasWidth) : canvasWidth,
        signedAtIso: endedAt,
        currentPath: '',
      };
    });
  };
  const drawing: SignatureDrawing = {
    paths,
    canvasWidth: paths.length > 0 ? drawnAtWidth : canvasWidth,
    canvasHeight: SIGNATURE_PAD_HEIGHT,
  };
  return {
    paths,
    signedAtIso,
    currentPath,
    isDrawing: currentPath !== '',
    drawing,
    setCanvasWidth,
    /** Every touch is the pad's own until it ends: a surrounding list doesn't scroll away with it. */
    touchHandlers: {
      onStartShouldSetResponder: always,
      onMoveShouldSetResponder: always,
      onResponderTerminationRequest: never,
      onResponderGrant: (event: GestureResponderEvent) => {
        const start = `M${pointOf(event)}`;
        setState((latest) => ({ ...latest, currentPath: start }));
      },
      onResponderMove: (event: GestureResponderEvent) => {
        const line = ` L${pointOf(event)}`;
        setState((latest) => ({ ...latest, currentPath: latest.currentPath + line }));
      },
      onResponderRelease: endStroke,
      onResponderTerminate: endStroke,
    },
    onClear: () => setState((latest) => ({ ...latest, paths: [], currentPath: '', signedAtIso: null })),
    /** To be called once the signature was saved. */
    forget: () => void keptSignatures.delete(signatureKey),
  };
}

export type SignatureDrawingControls = ReturnType<typeof useSignatureDrawing>;

const always = () => true;
const never = () => false;

const pointOf = ({ nativeEvent: { locationX, locationY } }: GestureResponderEvent): string =>
  `${locationX} ${locationY}`;

/** A hand that only clicks may move the mouse by a point. */
const CLICK_REACH = 1;

function hasMoved(path: string): boolean {
  const points = path
    .slice(1)
    .split(' L')
    .map((point) => point.split(' ').map(Number));
  const [[startX = 0, startY = 0] = []] = points;
  return points.some(([x = 0, y = 0]) => Math.abs(x - startX) + Math.abs(y - startY) > CLICK_REACH);
}

/** A path of one point alone draws nothing. */
const visiblePath = (path: string): string => (path.includes('L') ? path : `${path} L${path.slice(1)}`);

registerStoreReset('keptSignatures', () => keptSignatures.clear());
