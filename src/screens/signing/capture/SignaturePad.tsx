// The area on which a signature is drawn with a finger, a pen or the mouse. White in every colour scheme, as the paper on
// which the signature will be read.
import { useEffect } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { Icon } from '../../../components/icons/Icon';
import { setAriaDescription } from '../../../components/page/setAriaDescription';
import { borderRadius, lightTheme, typography } from '../../../ground/theme/themeTokens';
import { SIGNATURE_PAD_HEIGHT, type SignatureDrawingControls } from './useSignatureDrawing';

export interface SignaturePadProps
  extends Pick<SignatureDrawingControls, 'paths' | 'currentPath' | 'touchHandlers' | 'onClear'> {
  /** The signature's name. */
  readonly padLabel: string;
  /** Told the width at which the pad is laid out. */
  readonly onCanvasLayout: (width: number) => void;
}

export function SignaturePad(props: SignaturePadProps) {
  const { padLabel, paths, currentPath, onCanvasLayout, touchHandlers } = props;
  const isEmpty = paths.length === 0 && !currentPath;
  // What was drawn stands when the pad goes away under the hand, as with the connection.
  const endStroke = useEventCallback(() => touchHandlers.onPointerCancel());
  useEffect(() => endStroke, [endStroke]);
  const hint = isEmpty
    ? 'Draw your signature with your finger or mouse'
    : 'Signature drawn — it is recorded when you submit';
  return (
    <View style={styles.pad}>
      <View
        ref={(node) => setAriaDescription(node, hint)}
        accessible
        role="img"
        accessibilityLabel={`${padLabel} pad`}
        accessibilityHint={hint}
        onLayout={({ nativeEvent: { layout } }) => {
          if (layout.width > 0) onCanvasLayout(layout.width);
        }}
        style={styles.canvas}
        {...touchHandlers}
      >
        <svg aria-hidden width="100%" height="100%" style={SEE_THROUGH}>
          {[...paths, currentPath].map((path, index) => (
            <path key={index} d={path} {...INK} />
          ))}
        </svg>
        {isEmpty ? <Text style={styles.invitation}>Sign here</Text> : null}
      </View>
      {isEmpty ? null : (
        <Touchable
          testID="signature-pad-clear"
          accessibilityRole="button"
          accessibilityLabel="Clear signature"
          accessibilityHint={`Empties the ${padLabel.toLowerCase()} pad`}
          onPress={props.onClear}
          style={styles.clear}
        >
          <Icon name="refresh-outline" size={20} color={lightTheme.textSecondary} />
        </Touchable>
      )}
    </View>
  );
}

const INK = {
  stroke: lightTheme.primary,
  strokeWidth: 2.5,
  fill: 'none',
  strokeLinecap: 'round',
  strokeLinejoin: 'round',
} as const;

const SEE_THROUGH = { position: 'absolute', inset: 0, pointerEvents: 'none' } as const;

const styles = StyleSheet.create({
  pad: {
    height: SIGNATURE_PAD_HEIGHT,
    borderRadius: borderRadius.sm,
    backgroundColor: lightTheme.surface,
    // Drawn outside, so that the canvas keeps the pad's own width.
    outlineWidth: 1,
    outlineStyle: 'solid',
    outlineColor: lightTheme.border,
  },
  canvas: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    overflow: 'hidden',
    cursor: 'crosshair' as 'auto',
    touchAction: 'none',
    userSelect: 'none',
  } as object,
  invitation: { ...typography.subhead, color: lightTheme.textTertiaryStronger, pointerEvents: 'none' },
  clear: {
    position: 'absolute',
    top: 0,
    right: 0,
    width: 44,
    height: 44,
    alignItems: 'center',
    justifyContent: 'center',
  },
});
