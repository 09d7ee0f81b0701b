// The bar under a note that is to be signed: its button, and why it can't be pressed yet.
import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { FadingBottomBar } from '../../../components/buttons/FadingBottomBar';
import { PrimaryActionButton } from '../../../components/buttons/PrimaryActionButton';
import { usePalette } from '../../../components/hooks/usePalette';
import { spacing, typography } from '../../../ground/theme/themeTokens';

export interface SignFooterProps {
  readonly testID: string;
  readonly label: string;
  readonly onPress: () => void;
  /** Why the button is disabled. */
  readonly blocked: string | null;
  /** The label that itself says that a connection is missing. */
  readonly offlineLabel: string;
  readonly busy: boolean;
  readonly accessibilityHint: string;
  readonly onHeight: (height: number) => void;
}

const SPACE_ABOVE_FOOTER = 40;
const USUAL_FOOTER_HEIGHT = 82;

export function SignFooter(props: SignFooterProps) {
  const { testID, blocked, busy } = props;
  const { textSecondary } = usePalette();
  const reason = blocked === props.offlineLabel ? null : blocked;
  const reasonId = `${testID}-blocked-reason`;
  return (
    <FadingBottomBar>
      <View
        testID={`${testID}-footer`}
        onLayout={({ nativeEvent }) => props.onHeight(Math.ceil(nativeEvent.layout.height))}
      >
        <PrimaryActionButton
          label={props.label}
          onPress={props.onPress}
          disabled={blocked !== null || busy}
          loading={busy}
          accessibilityHint={props.accessibilityHint}
          aria-describedby={reason ? reasonId : undefined}
        />
        {reason ? (
          <Text testID={reasonId} nativeID={reasonId} style={[styles.reason, { color: textSecondary }]}>
            {reason}
          </Text>
        ) : (
          // The line stays free: the pad would move away under the pen after the first stroke.
          <Text aria-hidden style={styles.reason}>
            {'\u00a0'}
          </Text>
        )}
      </View>
    </FadingBottomBar>
  );
}

/** Keeps the end of the content clear of the footer. */
export function useFooterPadding() {
  const [height, setHeight] = useState(USUAL_FOOTER_HEIGHT);
  return { paddingBottom: SPACE_ABOVE_FOOTER + height, onFooterHeight: setHeight };
}

const styles = StyleSheet.create({
  reason: { ...typography.caption1, marginTop: spacing.sm, textAlign: 'center' },
});
