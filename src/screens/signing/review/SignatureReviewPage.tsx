// The page on which a submitted note is reviewed and signed: its header, whose session it is, why an earlier signature was
// not accepted, and the bar with the action.
import type { ReactNode } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { DesktopPageToolbar } from '../../../components/headers/DesktopPageToolbar';
import { ScreenHeader } from '../../../components/headers/ScreenHeader';
import { usePalette } from '../../../components/hooks/usePalette';
import { useIsDesktop } from '../../../components/page/layoutHooks';
import { useFocusAfterwards } from '../../../components/page/useFocusAfterwards';
import { DESKTOP_CONTENT_MAX_WIDTH } from '../../../ground/theme/layoutConstants';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { refusedSignatureMessage } from '../../../services/signing/signatureRefusals';
import type { SignatureQueueRow } from '../../../stores/home/HomeDashboardState';
import { SignFooter, type SignFooterProps, useFooterPadding } from './SignFooter';

export interface SignatureReviewPageProps {
  /** Begins the test ids of the page's parts. */
  readonly testID: string;
  readonly row: SignatureQueueRow;
  readonly title: string;
  /** The title on the desktop, where it is another one. */
  readonly toolbarTitle?: string;
  readonly backLabel: string;
  readonly onBack: () => void;
  readonly subtitle: string;
  readonly subtitleTestID: string;
  /** Names the signature that was refused before. */
  readonly refusedLabel: string;
  /** Another value begins at the top of the page. */
  readonly step?: string;
  /** A stroke is being drawn: the page stays where it is. */
  readonly isDrawing: boolean;
  /** Null when there is nothing to sign. */
  readonly footer: Omit<SignFooterProps, 'testID' | 'onHeight'> | null;
  readonly children: ReactNode;
}

export function SignatureReviewPage(props: SignatureReviewPageProps) {
  const { testID, row, title, onBack, subtitle, footer, toolbarTitle = title } = props;
  const palette = usePalette();
  const isDesktop = useIsDesktop();
  const { paddingBottom, onFooterHeight } = useFooterPadding();
  const content = useFocusAfterwards<ScrollView>(props.step === 'review');
  return (
    <View testID={`${testID}-review`} style={[styles.page, { backgroundColor: palette.background }]}>
      {isDesktop ? (
        <DesktopPageToolbar title={toolbarTitle} onBack={onBack} />
      ) : (
        <ScreenHeader onBack={onBack} backLabel={props.backLabel} />
      )}
      <ScrollView
        key={props.step}
        ref={content}
        tabIndex={0}
        testID={`${testID}-review-scroll`}
        scrollEnabled={!props.isDrawing}
        contentContainerStyle={[{ paddingBottom }, isDesktop && styles.column]}
      >
        <View style={styles.titleBlock}>
          {isDesktop ? null : (
            <Text accessibilityRole="header" style={[typography.title1, { color: palette.text }]}>
              {title}
            </Text>
          )}
          <Text style={[typography.title3, { color: palette.text }]}>
            {row.patientName ?? 'Client not on this device'}
          </Text>
          {subtitle ? (
            <Text
              testID={props.subtitleTestID}
              style={[typography.subhead, { color: palette.textSecondary }]}
            >
              {subtitle}
            </Text>
          ) : null}
        </View>
        {row.refusalCode ? (
          <Text
            testID={`${testID}-refusal`}
            role="alert"
            style={[
              styles.refusal,
              { color: palette.warningTextOnTint, backgroundColor: palette.warningBackgroundSoft },
            ]}
          >
            {refusedSignatureMessage(props.refusedLabel, row.refusalCode)}
          </Text>
        ) : null}
        {props.children}
      </ScrollView>
      {footer ? <SignFooter {...footer} testID={testID} onHeight={onFooterHeight} /> : null}
    </View>
  );
}

const styles = StyleSheet.create({
  page: { flex: 1 },
  column: { width: '100%', maxWidth: DESKTOP_CONTENT_MAX_WIDTH, alignSelf: 'center' },
  titleBlock: { gap: spacing.xs, paddingHorizontal: spacing.md, paddingVertical: spacing.sm },
  refusal: {
    ...typography.subhead,
    marginHorizontal: spacing.md,
    marginVertical: spacing.sm,
    padding: spacing.smd,
    borderRadius: 10,
  },
});
