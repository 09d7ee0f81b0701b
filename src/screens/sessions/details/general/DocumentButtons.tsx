// The documents that a session offers: its submitted note, an assessment report and sheets for taking data on paper.
import { StyleSheet, View } from 'react-native';
import { SmallButton } from '../../../../components/buttons/SmallButton';
import { featureFlagService } from '../../../../ground/flags/featureFlagService';
import { spacing } from '../../../../ground/theme/themeTokens';
import { serviceTypeCode } from '../../../../shared/text/optionLabels';
import type { SessionNavigation } from '../lifecycle/FlowScreen';
import type { SessionFacts } from '../useSessionFacts';
import { PaperDataButton } from './PaperDataButton';

export interface DocumentButtonsProps {
  readonly facts: SessionFacts;
  /** The session is known to have no targets. */
  readonly hasNoTargets: boolean;
  readonly navigation: Pick<SessionNavigation, 'navigate'>;
}

/**
 * Keyed by the number that serviceTypeCode gives. The text goes to the report screen as its
 * reportType.
 */
const REPORT_TYPES: Readonly<Record<number, string>> = { 862590000: 'assessment', 862590001: 'reassessment' };

/**
 * Works out the conditions of the three buttons independently, so several can stand together or
 * none at all. The first two navigate to another screen, while the paper data button opens its own
 * dialog.
 */
export function DocumentButtons({ facts, hasNoTargets, navigation }: DocumentButtonsProps) {
  const { session, displayStatus, isTreatment } = facts;
  const { id: encounterAssignmentId, patientId, episodeOfCareId } = session;
  const isCanceled = displayStatus === 'canceled';
  // Only the submitted status qualifies, so a session in any other state has no note button,
  // whatever the flag says.
  const hasNote =
    displayStatus === 'submitted' && featureFlagService.isEnabled('enableSessionNoteSignatures');
  // Goes by the class of the session rather than its progress: an assessment that hasn't begun
  // qualifies too, and only cancellation rules it out. The button also needs a patient id, which
  // is checked where it is drawn.
  const hasReport =
    session.class === 'assessment' && !isCanceled && featureFlagService.isEnabled('enableReassessmentReport');
  // Drafts and canceled sessions get no sheets, nor does a session known to have no targets. While
  // it is still unknown whether there are targets, hasNoTargets is false and doesn't hold the
  // button back.
  const hasPaperData =
    isTreatment &&
    !isCanceled &&
    displayStatus !== 'draft' &&
    !hasNoTargets &&
    featureFlagService.isEnabled('enablePaperData');

  // The id is a parameter so that the button hands over the one it has just checked, instead of a
  // value that may be missing.
  const openReport = (learnerId: string) => {
    // Without a code both the report type and the service type are undefined. Code 862590001 gives
    // 'reassessment' and the string '862590001'; a code missing from REPORT_TYPES still goes along
    // as serviceType, with no report type.
    const code = serviceTypeCode(session.serviceType);
    navigation.navigate('ReassessmentReport', {
      patientId: learnerId,
      episodeOfCareId,
      reportType: code === null ? undefined : REPORT_TYPES[code],
      serviceType: code === null ? undefined : String(code),
    });
  };
  return (
    <View style={styles.buttons}>
      {hasNote ? (
        <SmallButton
          label="View note"
          testID="session-details-view-note"
          accessibilityHint="Opens the submitted session note as the server generated it"
          onPress={() => navigation.navigate('SubmittedSessionNote', { encounterAssignmentId })}
        />
      ) : null}
      {hasReport && patientId ? (
        <SmallButton
          label="Export Initial/Reassessment Report"
          accessibilityHint="Opens the initial or reassessment report for this student"
          onPress={() => openReport(patientId)}
        />
      ) : null}
      {hasPaperData ? <PaperDataButton session={session} /> : null}
    </View>
  );
}

const styles = StyleSheet.create({
  buttons: { gap: spacing.sm, marginHorizontal: spacing.md },
});
