// A titled signature pad on the page of a note, with what the signer has to know around it.
import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../../components/hooks/usePalette';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { SignaturePad } from '../capture/SignaturePad';
import type { SignatureDrawingControls } from '../capture/useSignatureDrawing';

export interface SignaturePadSectionProps {
  readonly title: string;
  readonly padLabel: string;
  readonly signature: SignatureDrawingControls;
  /** Clears the signature, where more than the pad has to be emptied. */
  readonly onClear?: () => void;
  /** Between the title and the pad. */
  readonly children?: ReactNode;
  readonly note?: string | null;
  readonly testID?: string;
}

export function SignaturePadSection(props: SignaturePadSectionProps) {
  const { title, padLabel, signature, note, onClear = signature.onClear } = props;
  const { text, textSecondary } = usePalette();
  return (
    <View testID={props.testID} style={styles.section}>
      <Text accessibilityRole="header" style={[typography.headline, { color: text }]}>
        {title}
      </Text>
      {props.children}
      <SignaturePad
        padLabel={padLabel}
        paths={signature.paths}
        currentPath={signature.currentPath}
        touchHandlers={signature.touchHandlers}
        onCanvasLayout={signature.setCanvasWidth}
        onClear={onClear}
      />
      {note ? <Text style={[typography.caption1, { color: textSecondary }]}>{note}</Text> : null}
    </View>
  );
}

const styles = StyleSheet.create({
  section: { gap: spacing.sm, marginHorizontal: spacing.md, marginVertical: spacing.sm },
});
