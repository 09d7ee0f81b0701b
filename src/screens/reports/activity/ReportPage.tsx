// The frame of a report view: its header, and in the place of the report what there is to say while it can't be shown.
import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { Spinner } from '../../../components/display/Spinner';
import type { HeaderAction } from '../../../components/headers/HeaderActionButton';
import { ScreenHeader } from '../../../components/headers/ScreenHeader';
import { usePalette } from '../../../components/hooks/usePalette';
import { ReadFailure } from '../../../components/lists/ReadFailure';
import { spacing, typography } from '../../../ground/theme/themeTokens';

export interface ReportPageProps {
  readonly title: string;
  readonly subtitle?: string;
  readonly onBack: () => void;
  readonly viewAction: HeaderAction;
  /**
   * Goes before onRetry, message and children, whatever these hold.
   */
  readonly isLoading: boolean;
  /** The data can't be read: reads them again. */
  readonly onRetry?: (() => Promise<unknown>) | false;
  /** Stands in the place of the report. */
  readonly message?: string | null;
  /**
   * The caller creates these elements in any case, but they are mounted only when nothing else
   * takes their place. When loading or a failure replaces them, their state is lost, such as a
   * kept scroll position.
   */
  readonly children: ReactNode;
}

const COULD_NOT_LOAD = 'The report could not be loaded. What is stored has not changed.';

/**
 * One state is shown at a time, in the order loading, failure, message, report. A caller may
 * therefore pass "Patient not found." whenever it has no patient: during loading the spinner hides
 * it, and after a failed read the offer to try again does. The header stands in every state, so
 * there is a way back.
 */
export function ReportPage(props: ReportPageProps) {
  const { title, subtitle, onBack, viewAction, isLoading, onRetry, message, children } = props;
  const palette = usePalette();
  // Only the sides are padded here, to keep header and content clear of a notch in landscape; the
  // insets at the top and bottom are not added by this frame.
  const { left, right } = useSafeAreaInsets();
  const background = { backgroundColor: palette.background };
  return (
    <View style={[styles.page, background, { paddingLeft: left, paddingRight: right }]}>
      <ScreenHeader
        flat
        wrapperStyle={background}
        title={title}
        subtitle={subtitle}
        onBack={onBack}
        trailingActions={[viewAction]}
      />
      {isLoading ? (
        <View style={styles.centred}>
          <Spinner size="large" color={palette.primary} />
        </View>
      ) : onRetry ? (
        <ReadFailure text={COULD_NOT_LOAD} onRetry={onRetry} />
      ) : message ? (
        <View style={styles.centred}>
          <Text style={[styles.message, { color: palette.textSecondary }]}>{message}</Text>
        </View>
      ) : (
        children
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  page: { flex: 1 },
  centred: { flex: 1, alignItems: 'center', justifyContent: 'center', padding: spacing.lg },
  message: { ...typography.body, textAlign: 'center' },
});
