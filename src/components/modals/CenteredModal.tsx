// The desktop side panel: slides in from the right edge over a scrim that dismisses it.
import type { ReactNode } from 'react';
import { useWindowDimensions } from 'react-native';
import { usePalette } from '../hooks/usePalette';
import { AppModal } from './AppModal';
import { Scrim } from './Scrim';
import { SlideInPanel } from './SlideInPanel';

/**
 * Draws a full scrim first and the panel after it, so the panel lies on top and takes its own
 * presses. A press on the scrim and the platform's close request run the same callback, and the
 * owner must then clear `visible`.
 */
export interface CenteredModalProps {
  readonly visible: boolean;
  readonly onRequestClose: () => void;
  readonly width?: number;
  readonly children?: ReactNode;
}

const MAX_WINDOW_SHARE = 0.9;

export function CenteredModal({ visible, onRequestClose, width = 350, children }: CenteredModalProps) {
  const palette = usePalette();
  const windowWidth = useWindowDimensions().width;
  // The window share wins on narrow windows: at 360 wide the default 350 becomes min(350, 324) =
  // 324, leaving a strip of scrim to press. At 1000 wide it stays 350.
  const panelWidth = Math.min(width, Math.round(windowWidth * MAX_WINDOW_SHARE));
  return (
    <AppModal visible={visible} transparent animationType="fade" onRequestClose={onRequestClose}>
      <Scrim label="Dismiss" color="rgba(0, 0, 0, 0.35)" onPress={onRequestClose} />
      <SlideInPanel
        width={panelWidth}
        surfaceStyle={{ backgroundColor: palette.background, borderLeftColor: palette.separator }}
      >
        {children}
      </SlideInPanel>
    </AppModal>
  );
}
