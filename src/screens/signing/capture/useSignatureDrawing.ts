// A signature while it is drawn. A drawing outlives its screen until it was saved: it shows again when the screen is opened
// again, or open in another tab, with the time at which it was made, and goes with the account.
import { useEffect, useRef, useState } from 'react';
import type { PointerEvent } from 'react-native';
import { create } from 'zustand';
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

/** A stroke in progress. */
interface Stroke {
  readonly pointerId: number;
  readonly signatureKey: string;
  readonly path: string;
}

export const SIGNATURE_PAD_HEIGHT = 120;
export const DEFAULT_SIGNATURE_WIDTH = 320;

const BLANK: KeptSignature = { paths: [], drawnAtWidth: DEFAULT_SIGNATURE_WIDTH, signedAtIso: null };

const useKeptSignatures = create<Readonly<Record<string, KeptSignature>>>(() => ({}));

const dropSignature = (signatureKey: string) =>
  useKeptSignatures.setState(({ [signatureKey]: _dropped, ...others }) => others, true);

function addStroke(signatureKey: string, path: string, canvasWidth: number): void {
  const { paths, drawnAtWidth } = useKeptSignatures.getState()[signatureKey] ?? BLANK;
  const isFirst = paths.length === 0;
  // A click signs nothing. Beside a stroke it is a dot, as of an i.
  if (isFirst && !hasMoved(path)) return;
  const signature: KeptSignature = {
    paths: [...paths, visiblePath(path)],
    drawnAtWidth: isFirst ? canvasWidth : Math.max(drawnAtWidth, canvasWidth),
    signedAtIso: presentTime().toISOString(),
  };
  useKeptSignatures.setState({ [signatureKey]: signature });
}

/** The key names the note and the signer. */
export function useSignatureDrawing(signatureKey: string) {
  const [canvasWidth, setCanvasWidth] = useState(DEFAULT_SIGNATURE_WIDTH);
  const [currentPath, setCurrentPath] = useState('');
  const stroke = useRef<Stroke | null>(null);
  const { paths, drawnAtWidth, signedAtIso } = useKeptSignatures((kept) => kept[signatureKey]) ?? BLANK;

  // What would close all screens asks first: the drawing goes with them, and whoever has signed may be gone.
  const isSigned = paths.length > 0;
  useEffect(() => (isSigned ? holdUnsavedForm() : undefined), [isSigned]);

  const draw = (next: Stroke | null) => {
    stroke.current = next;
    setCurrentPath(next?.path ?? '');
  };
  const isOther = ({ nativeEvent }: PointerEvent) => nativeEvent.pointerId !== stroke.current?.pointerId;
  /** Without an event where the pad went away under the hand. */
  const endStroke = (event?: PointerEvent) => {
    if (event && isOther(event)) return;
    const ended = stroke.current;
    draw(null);
    // A stroke that was begun for a note that has changed meanwhile signs none.
    if (ended?.signatureKey === signatureKey) addStroke(signatureKey, ended.path, canvasWidth);
  };
  const drawing: SignatureDrawing = {
    paths,
    canvasWidth: isSigned ? drawnAtWidth : canvasWidth,
    canvasHeight: SIGNATURE_PAD_HEIGHT,
  };
  return {
    paths,
    signedAtIso,
    currentPath,
    isDrawing: currentPath !== '',
    drawing,
    setCanvasWidth,
    /** A stroke is that of the finger, pen or mouse that began it, whatever else touches the screen. */
    touchHandlers: {
      onPointerDown(event: PointerEvent) {
        const { pointerId, button } = event.nativeEvent;
        // A hand that only rests on the pad leaves it to the pen that comes after it.
        if (button !== 0 || (stroke.current && hasMoved(stroke.current.path))) return;
        event.currentTarget.setPointerCapture(pointerId);
        draw({ pointerId, signatureKey, path: `M${pointOf(event.nativeEvent)}` });
      },
      onPointerMove(event: PointerEvent) {
        const { current } = stroke;
        if (!current || isOther(event)) return;
        draw({ ...current, path: [current.path, ...movesOf(event).map(pointOf)].join(' L') });
      },
      onPointerUp: endStroke,
      onPointerCancel: endStroke,
    },
    onClear() {
      draw(null);
      dropSignature(signatureKey);
    },
    /** To be called once the signature was saved. */
    forget: () => dropSignature(signatureKey),
  };
}

export type SignatureDrawingControls = ReturnType<typeof useSignatureDrawing>;

type Place = Pick<globalThis.PointerEvent, 'offsetX' | 'offsetY'>;

const pointOf = ({ offsetX, offsetY }: Place): string => `${offsetX} ${offsetY}`;

/** The engine tells all moves since the last picture as one: the letters between would lose their form. */
const movesOf = ({ nativeEvent }: PointerEvent): readonly Place[] =>
  (nativeEvent as unknown as globalThis.PointerEvent).getCoalescedEvents();

/** In points: a press may slip, and a resting hand stir, by less. */
const CLICK_REACH = 12;

function hasMoved(path: string): boolean {
  const points = path
    .slice(1)
    .split(' L')
    .map((point) => point.split(' ').map(Number));
  const [[startX = 0, startY = 0] = []] = points;
  return points.some(([x = 0, y = 0]) => Math.hypot(x - startX, y - startY) >= CLICK_REACH);
}

/** A path of one point alone draws nothing. */
const visiblePath = (path: string): string => (path.includes('L') ? path : `${path} L${path.slice(1)}`);

registerStoreReset('keptSignatures', () => useKeptSignatures.setState({}, true));
