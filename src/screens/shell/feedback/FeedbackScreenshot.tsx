// The picture that goes along, exactly as it is sent, or why there is none.
import { Image, StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../../components/hooks/usePalette';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { type FeedbackScreenshot, isScreenCaptureSupported } from './captureScreen';
import { FeedbackNotice } from './FeedbackNotice';

export interface ScreenshotPreviewProps {
  readonly screenshot: FeedbackScreenshot | null | undefined;
  readonly isSupportSession: boolean;
}

/**
 * Hint and picture are decided separately, so both can show at once: in a support session the
 * notice also stands above a picture that is already in the draft. The notice's icon follows the
 * picture and is an outline when there is none.
 */
export function ScreenshotPreview({ screenshot, isSupportSession }: ScreenshotPreviewProps) {
  const palette = usePalette();
  const hint = missingScreenshotHint(screenshot, isSupportSession);
  return (
    <>
      {hint ? (
        <FeedbackNotice
          testID="feedback-screenshot-notice"
          icon={screenshot ? 'image' : 'image-outline'}
          iconColor={screenshot ? palette.primary : palette.textSecondary}
          label="No screenshot with this report"
          hint={hint}
        />
      ) : null}
      {screenshot ? (
        <View style={styles.preview}>
          <Image
            source={{ uri: screenshot.dataUri }}
            resizeMode="contain"
            accessibilityLabel="Screenshot preview"
            style={styles.image}
          />
          <Text style={[typography.caption1, { color: palette.textSecondary }]}>
            {isSupportSession ? 'This picture stays on this device' : 'This is exactly what will be sent'}
          </Text>
        </View>
      ) : null}
    </>
  );
}

/**
 * The first reason that applies wins, and null means that there is nothing to explain.
 */
function missingScreenshotHint(
  screenshot: FeedbackScreenshot | null | undefined,
  isSupportSession: boolean,
): string | null {
  if (isSupportSession) {
    return 'Screenshots are not sent during a support session. Your feedback will still be sent.';
  }
  if (!isScreenCaptureSupported()) {
    return 'Screen capture is not available on this platform.';
  }
  // The strict comparison matters: undefined, as in an untouched draft, gives no hint, so no
  // failure is announced before a capture has been tried.
  return screenshot === null ? 'The screen could not be captured. Your feedback will still be sent.' : null;
}

/**
 * The fixed height works with the contain mode above: a picture of 480 by 800 is scaled to 120 by
 * 200 and stays whole.
 */
const styles = StyleSheet.create({
  preview: { alignItems: 'center', gap: spacing.xs },
  image: { width: '100%', height: 200 },
});
