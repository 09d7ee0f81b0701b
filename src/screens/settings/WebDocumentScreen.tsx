// Shows one of the maker's legal documents inside the app. A frame can't tell that its page didn't load, so the address is
// tried first.
import { useNavigation } from '@react-navigation/native';
import { useCallback, useEffect, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { SafeAreaView } from 'react-native-safe-area-context';
import { Touchable } from '../../components/buttons/Touchable';
import { Spinner } from '../../components/display/Spinner';
import { WebViewFrame } from '../../components/display/WebViewFrame';
import { ScreenHeader } from '../../components/headers/ScreenHeader';
import { usePalette } from '../../components/hooks/usePalette';
import { useReadableColumnStyle } from '../../components/page/layoutHooks';
import { settings } from '../../config/settings';
import { spacing, typography } from '../../ground/theme/themeTokens';
import { NativeTlsProbe } from '../../services/networkDiagnostics/NativeTlsProbe';

export interface WebDocumentScreenProps {
  readonly address: string;
  /** As the texts of the screen name it. */
  readonly label: string;
  /** Where the header names it otherwise. */
  readonly title?: string;
}

/**
 * Gives no title, so the header shows the label as well.
 */
export function PrivacyPolicyScreen() {
  return <WebDocumentScreen address={settings.privacyPolicyUrl} label="Privacy Policy" />;
}

/**
 * Needs a title of its own, because the header writes an ampersand where the messages and
 * accessibility labels say "and".
 */
export function TermsScreen() {
  return (
    <WebDocumentScreen address={settings.termsUrl} label="Terms and Conditions" title="Terms & Conditions" />
  );
}

/**
 * Shows one of three things by the load state. A failure replaces the whole body. Otherwise the
 * frame is mounted once the address has answered, and an opaque spinner layer covers it until its
 * load ends, so a half-drawn page isn't seen. The header stays in every state, which keeps the way
 * back open.
 */
export function WebDocumentScreen({ address, label, title = label }: WebDocumentScreenProps) {
  const navigation = useNavigation();
  const palette = usePalette();
  const readableColumn = useReadableColumnStyle();
  // Starts the first attempt on mount; the frame below reports its own end or error back through
  // endLoad and fail.
  const { state, endLoad, fail, retry } = useDocumentLoad(address);
  return (
    <SafeAreaView style={[styles.screen, { backgroundColor: palette.background }]}>
      <ScreenHeader flat title={title} onBack={navigation.goBack} />
      {state === 'failed' ? (
        <LoadFailure label={label} onRetry={retry} />
      ) : (
        <View style={[styles.screen, readableColumn]}>
          {state === 'trying' ? null : (
            <WebViewFrame
              source={{ uri: address }}
              accessibilityLabel={`${label} web page`}
              onLoadEnd={endLoad}
              onError={fail}
              style={styles.document}
            />
          )}
          {state === 'shown' ? null : (
            <View
              testID="web-document-loading"
              style={[styles.overlay, { backgroundColor: palette.background }]}
            >
              <Spinner size="large" color={palette.primary} accessibilityLabel={`Loading ${label}`} />
            </View>
          )}
        </View>
      )}
    </SafeAreaView>
  );
}

/**
 * Limits the status probe only. The fetch in answers gets no timeout from here and ends early only
 * through its abort signal.
 */
const STATUS_TIMEOUT_MS = 3_000;

/**
 * An attempt goes from 'trying' to 'loading' when the address answers, and to 'shown' when the
 * frame has loaded. It becomes 'failed' when the address doesn't answer or the frame reports an
 * error, and a retry leads back to 'trying'.
 */
type LoadState = 'trying' | 'loading' | 'shown' | 'failed';

/**
 * Runs one attempt for each pair of address and attempt number, and hands out the state with the
 * callbacks that move it on. The effect decides between 'loading' and 'failed'; the frame decides
 * the rest.
 */
function useDocumentLoad(address: string) {
  const [state, setState] = useState<LoadState>('trying');
  // The number is never shown. Changing it is what makes the effect run again for the same
  // address.
  const [attempts, setAttempts] = useState(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each attempt tries the address again
  useEffect(() => {
    // Each run owns its controller, so cleaning up one attempt can't stop the next.
    const abort = new AbortController();
    const tryAddress = async () => {
      // Changes nothing on mount, but takes a retry or a new address out of 'failed' or 'shown',
      // which unmounts the old frame.
      setState('trying');
      const isThere = await answers(address, abort.signal);
      // An abort makes the fetch reject, and answers then gives false. Without this check an
      // attempt that was given up would write 'failed' over the state of the one that replaced it.
      if (!abort.signal.aborted) setState(isThere ? 'loading' : 'failed');
    };
    void tryAddress();
    // Runs on unmount and before the next attempt.
    return () => abort.abort();
  }, [address, attempts]);
  return {
    state,
    endLoad: useCallback(() => setState('shown'), []),
    fail: useCallback(() => setState('failed'), []),
    // Counts from the attempts of this render, so two presses before the next render start one new
    // attempt, not two.
    retry: () => setAttempts(attempts + 1),
  };
}

/** What another site answers can't be read here; the host learns its status, unless only a proxy leads there. */
async function answers(address: string, signal: AbortSignal): Promise<boolean> {
  // Started before the fetch and awaited after it, so that the two run side by side and the wait
  // is that of the slower one.
  const probed = NativeTlsProbe.probe(address, STATUS_TIMEOUT_MS);
  try {
    // In no-cors mode the response is opaque: a 404 resolves just like a 200, and only a failed
    // connection or an abort rejects. That is why the status has to come from the probe.
    await fetch(address, { mode: 'no-cors', signal });
  } catch {
    return false;
  }
  // 404 gives false, so a server's error page isn't shown as the document. 200 gives true, and so
  // does a negative status such as -1, where the fetch that has just succeeded is the proof.
  return (await probed).httpStatus < 400;
}

/**
 * Stands in place of the frame and the spinner. Pressing Retry sets the state back to 'trying',
 * which takes this view away again.
 */
function LoadFailure({ label, onRetry }: { readonly label: string; readonly onRetry: () => void }) {
  const palette = usePalette();
  return (
    <View style={styles.failure}>
      <Text accessibilityRole="header" style={[typography.title3, { color: palette.text }]}>
        Unable to Load
      </Text>
      <Text style={[styles.failureText, { color: palette.textSecondary }]}>
        {`The ${label} could not be loaded. Please check your internet connection and try again.`}
      </Text>
      <Touchable
        accessibilityRole="button"
        accessibilityLabel={`Retry loading ${label}`}
        onPress={onRetry}
        style={styles.retry}
      >
        <Text style={[typography.headline, { color: palette.primaryTextStrong }]}>Retry</Text>
      </Touchable>
    </View>
  );
}

/**
 * The overlay fills its parent absolutely, so it lies over the frame without taking room from it;
 * the frame can load at its full size underneath.
 */
const styles = StyleSheet.create({
  screen: { flex: 1 },
  /** Documents count on a page's white. */
  document: { flex: 1, backgroundColor: '#FFFFFF' },
  overlay: { ...StyleSheet.absoluteFillObject, alignItems: 'center', justifyContent: 'center' },
  failure: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: spacing.smd, padding: spacing.lg },
  failureText: { ...typography.body, maxWidth: 420, textAlign: 'center' },
  retry: { justifyContent: 'center', minHeight: 44, paddingHorizontal: spacing.lg },
});
