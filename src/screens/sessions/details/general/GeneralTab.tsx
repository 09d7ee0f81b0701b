// What a session is and how it stands: notices first, then its status, times, people and place, and its documents.
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { Spinner } from '../../../../components/display/Spinner';
import { usePalette } from '../../../../components/hooks/usePalette';
import { useIsDesktop, useReadableColumnStyle } from '../../../../components/page/layoutHooks';
import { featureFlagService } from '../../../../ground/flags/featureFlagService';
import { spacing, typography } from '../../../../ground/theme/themeTokens';
import { parseValidationStatus } from '../../../../shared/text/optionLabels';
import type { SessionNavigation } from '../lifecycle/FlowScreen';
import { NoticeBanner } from '../NoticeBanner';
import type { SessionTargetList } from '../observations/sessionTargetList';
import type { SubmitNotice } from '../primaryAction/submitNotice';
import type { SessionFacts } from '../useSessionFacts';
import { Card } from './Card';
import { DetailsCard } from './DetailsCard';
import { DocumentButtons } from './DocumentButtons';
import { ScheduleCard } from './ScheduleCard';
import { SessionNotices } from './SessionNotices';
import { StatusBanner } from './StatusBanner';
import { StatusReasonCard } from './StatusReasonCard';
import { useStoredRoute } from './useStoredRoute';

export interface GeneralTabProps {
  readonly facts: SessionFacts;
  /**
   * Only its hasNoTargets is used here, for the document buttons.
   */
  readonly list: SessionTargetList;
  /**
   * Shown in the status banner, and so only in a narrow window.
   */
  readonly statusText: string;
  /**
   * Puts a spinner in place of the banner's icon. It is independent of the "Validating…" row,
   * which goes by the session's stored validation status.
   */
  readonly isAwaitingValidation: boolean;
  /**
   * Passed on to StatusReasonCard, where it holds back the sentence about assistance.
   */
  readonly hasPrimaryAction: boolean;
  readonly guidance: string | null;
  readonly submitNotice: SubmitNotice | null;
  readonly activityWarning: string | null;
  /**
   * Texts ready for display, each of which becomes a notice without a Dismiss button.
   */
  readonly refusedSignatures: readonly string[];
  /**
   * Holds back the spoken announcement of a lost time change, but not the notice cards.
   */
  readonly isSilent: boolean;
  /** Kept free under the content. */
  readonly footerHeight: number;
  readonly navigation: Pick<SessionNavigation, 'navigate'>;
}

/**
 * Arranges what the caller has already worked out and adds the stored route itself. The two
 * layouts differ in order as well as content: a narrow window has the status banner, the
 * validating row and then the schedule, while a wide one has the schedule first, the validating
 * row below it and no banner.
 */
export function GeneralTab(props: GeneralTabProps) {
  const { facts, submitNotice, statusText, isAwaitingValidation } = props;
  const { session, displayStatus } = facts;
  const isDesktop = useIsDesktop();
  const column = useReadableColumnStyle();
  // Read here and handed to DetailsCard, which leaves out its Route row when this is null.
  const route = useStoredRoute(session);
  // Both conditions are needed: a session that has left the scheduled state shows no validating
  // row, even if its stored validation status still reads as pending.
  const isChecked =
    displayStatus === 'scheduled' && parseValidationStatus(session.validationStatus) === 'Pending';
  // The footer's height is added to the bottom padding so that the last buttons can be scrolled
  // clear of it, and it comes last in the style list so that the column style can't undo it.
  // ScheduleCard appears twice, under opposite conditions, because its place relative to the
  // validating row depends on the layout. The submit notice names its flag only when isForOthers
  // is set.
  return (
    <ScrollView
      style={styles.page}
      contentContainerStyle={[styles.content, column, { paddingBottom: spacing.lg + props.footerHeight }]}
    >
      <NoticeBanner text={props.guidance} flag="enableInSessionClinicalGuidance" />
      <NoticeBanner
        text={submitNotice?.text}
        flag={submitNotice?.isForOthers && 'enableNonOwnerSubmitHint'}
      />
      <NoticeBanner text={props.activityWarning} flag="enableSessionActivityThresholds" />
      {isDesktop ? null : (
        <StatusBanner status={displayStatus} text={statusText} isBusy={isAwaitingValidation} />
      )}
      {isDesktop ? <ScheduleCard session={session} /> : null}
      {isChecked ? <ValidatingRow /> : null}
      {isDesktop ? null : <ScheduleCard session={session} />}
      <SessionNotices
        sessionId={session.id}
        isCanceled={displayStatus === 'canceled'}
        refusedSignatures={props.refusedSignatures}
        isSilent={props.isSilent}
      />
      <StatusReasonCard facts={facts} hasPrimaryAction={props.hasPrimaryAction} />
      <DetailsCard session={session} route={route} />
      {!isDesktop && session.telehealthAllowed && featureFlagService.isEnabled('enableTelecareSession') ? (
        <TelecareCard isTelecare={session.isTelecare} />
      ) : null}
      <DocumentButtons facts={facts} hasNoTargets={props.list.hasNoTargets} navigation={props.navigation} />
    </ScrollView>
  );
}

/**
 * Stands outside of a Card, so it brings its own bottom margin, the same as a Card has, to keep
 * the spacing of the column even.
 */
function ValidatingRow() {
  const palette = usePalette();
  return (
    <View style={styles.validating}>
      <Spinner size="small" color={palette.primary} />
      <Text style={[typography.subhead, { color: palette.textSecondary }]}>Validating…</Text>
    </View>
  );
}

/**
 * The narrow-window counterpart of the Telecare row in DetailsCard. Unlike that row, it is drawn
 * only if the session allows telehealth and the telecare flag is on.
 */
function TelecareCard({ isTelecare }: { readonly isTelecare: boolean }) {
  const palette = usePalette();
  return (
    <Card style={styles.telecare}>
      <Text style={[typography.callout, { color: palette.text }]}>Telecare Session</Text>
      <Text style={[typography.callout, { color: palette.textSecondary }]}>{isTelecare ? 'Yes' : 'No'}</Text>
    </Card>
  );
}

const styles = StyleSheet.create({
  // The column stays where it is on the other tabs.
  page: { scrollbarGutter: 'stable' },
  content: { paddingTop: spacing.md },
  validating: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: spacing.sm,
    marginBottom: spacing.smd,
  },
  telecare: { flexDirection: 'row', justifyContent: 'space-between' },
});
