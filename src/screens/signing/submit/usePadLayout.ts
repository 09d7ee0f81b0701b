// Where the pads stand: in the sheet under the page, or in the page itself when the text is so large, or the window enlarged
// so much, that a sheet would hold none whole.
import { useState } from 'react';
import { useWindowDimensions } from 'react-native';
import { useFontScale, useIsLowWindow } from '../../../components/page/layoutHooks';
import { HEADER_MAX_FONT_SCALE } from '../../../ground/theme/layoutConstants';
import { spacing } from '../../../ground/theme/themeTokens';
import { SIGNATURE_PAD_HEIGHT } from '../capture/useSignatureDrawing';
import type { SignaturePads } from './signatureRules';
import { useSignatureSheet } from './useSignatureSheet';

export type PadSection = 'provider' | 'caregiver';

export const GRABBER_ROW_HEIGHT = 24;
export const COMPACT_ROW_HEIGHT = 44;
/**
 * The compact row with the sheet's padding above and below it, so at its lowest the panel still
 * shows that row whole.
 */
const SHEET_MIN_HEIGHT = COMPACT_ROW_HEIGHT + 2 * spacing.sm;
const SIGNING_SHARE = 0.45;
const EXPANDED_SHARE = 0.85;

export function usePadLayout(pads: SignaturePads, hasPads: boolean, isLocked: boolean) {
  const { height } = useWindowDimensions();
  const isLow = useIsLowWindow();
  // useFontScale has to stay the first operand: behind a condition that can be false, the hook
  // would be skipped in some renders.
  const isInSheet = useFontScale() <= HEADER_MAX_FONT_SCALE && !isLow && hasPads;
  const [isCaregiverOpen, setIsCaregiverOpen] = useState(false);
  // Zero until the headers are measured, so the first compact limit comes out too low by one
  // header.
  const [headerHeights, setHeaderHeights] = useState<Readonly<Record<PadSection, number>>>({
    provider: 0,
    caregiver: 0,
  });
  // The pad that must fit whole. A caregiver pad counts when there is no provider pad and its
  // section is open.
  const first: PadSection | null = pads.provider ? 'provider' : isCaregiverOpen ? 'caregiver' : null;
  // In a window 800 high, signing gets 360 - 24 = 336 for the panel without its grabber row, and
  // the expanded sheet at most 680 with it. A `compactBelow` of 0 turns the compact row off while
  // locked or without an open pad.
  const sheet = useSignatureSheet({
    openHeight: SHEET_MIN_HEIGHT,
    minHeight: SHEET_MIN_HEIGHT,
    signingHeight: Math.round(SIGNING_SHARE * height) - GRABBER_ROW_HEIGHT,
    expandedSheetMaxHeight: Math.round(EXPANDED_SHARE * height),
    handleBlock: GRABBER_ROW_HEIGHT,
    compactBelow:
      isLocked || !first ? 0 : 2 * spacing.sm + headerHeights[first] + spacing.xs + SIGNATURE_PAD_HEIGHT,
    enabled: isInSheet,
    held: isLocked,
  });
  return {
    sheet,
    isInSheet,
    isCaregiverOpen,
    onCaregiverOpen: setIsCaregiverOpen,
    // An unchanged height returns the same object, so React has no new state to render; a fresh
    // copy each time could keep layout and render setting each other off.
    onHeaderHeight: (section: PadSection, measured: number) =>
      setHeaderHeights((latest) =>
        latest[section] === measured ? latest : { ...latest, [section]: measured },
      ),
  };
}
