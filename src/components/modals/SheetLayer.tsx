// Places a sheet in its modal: at the bottom of a phone, centred on the desktop, with the feedback button above its top
// right corner. A press anywhere beside the sheet dismisses it.
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { useIsDesktop, useModalPanelLayout } from '../page/layoutHooks';
import { Scrim } from './Scrim';
import { SheetFeedbackButton } from './SheetFeedbackButton';

export interface SheetLayerProps {
  readonly onDismiss: () => void;
  readonly dismissLabel?: string;
  readonly overlayColor: string;
  /** Widest form of the centred sheet. */
  readonly maxWidth?: number;
  readonly children: ReactNode;
}

export function SheetLayer({ onDismiss, dismissLabel, overlayColor, maxWidth, children }: SheetLayerProps) {
  const isDesktop = useIsDesktop();
  const { panel } = useModalPanelLayout(maxWidth);
  return (
    <>
      <Scrim label={dismissLabel} color={overlayColor} onPress={onDismiss} />
      <View style={[styles.layer, isDesktop && styles.centred]}>
        <View style={[panel, styles.feedbackRow]}>
          <SheetFeedbackButton placement="above" />
        </View>
        {children}
      </View>
    </>
  );
}

const styles = StyleSheet.create({
  layer: { flex: 1, justifyContent: 'flex-end', pointerEvents: 'box-none' },
  centred: { justifyContent: 'center' },
  feedbackRow: { overflow: 'visible', pointerEvents: 'box-none' },
});
