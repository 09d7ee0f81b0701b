// The last step of a session: the clinician looks at what is being submitted, agrees to it, signs and submits.
import { type RouteProp, useNavigation, useRoute } from '@react-navigation/native';
import { useRef, useState } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { useConnectivity } from '../../../components/hooks/useConnectivity';
import { useFeatureFlagRevision } from '../../../components/hooks/useFeatureFlagRevision';
import { usePalette } from '../../../components/hooks/usePalette';
import { useReadableColumnStyle } from '../../../components/page/layoutHooks';
import { ModalToastHost } from '../../../components/toasts/ModalToastHost';
import { formatDate } from '../../../ground/dates/formatDates';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { EDGE_TO_EDGE } from '../../../ground/theme/edgeToEdge';
import { CARD_AREA_STYLE } from '../../../ground/theme/layoutConstants';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import type { SessionsParams } from '../../../routes/routes';
import type { Session } from '../../../services/sessions/list/Session';
import { isColleaguesSession } from '../../../services/sessions/status/sessionStatusRules';
import { PROVIDER_ONLY_TEXT } from '../../../services/sessions/status/sessionStatusTexts';
import { collapseWhitespace } from '../../../shared/observations/observationNotes';
import { givenNameFromDisplayName } from '../../../shared/text/personNames';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { useSessionsStore } from '../../../stores/sessions/useSessionsStore';
import { AttestationStatements } from '../AttestationStatements';
import { SIGNING_DOCUMENT_MESSAGES, VIEWING_DOCUMENT_MESSAGES } from '../documentMessages';
import { returnToSession, type SessionStepNavigation } from '../returnToSession';
import { DocumentPreview } from './DocumentPreview';
import { SignaturesBlock } from './SignaturesBlock';
import { SignaturesSheet } from './SignaturesSheet';
import { SubmitFooter, SubmitHeader } from './SubmitFrame';
import { ChangeBanner, SubmitSummary } from './SubmitSummary';
import { signaturesNote, submitBlockReason } from './signatureRules';
import { UPLOAD_HELD_TEXT, useHeldUpload } from './useHeldUpload';
import { usePadLayout } from './usePadLayout';
import { useRecordedDataMark } from './useRecordedDataMark';
import { useSessionSubmit } from './useSessionSubmit';
import { useSignatureRequirements } from './useSignatureRequirements';
import { useSigningDocument } from './useSigningDocument';
import { useSubmitSignatures } from './useSubmitSignatures';
import { useSubmitStatements } from './useSubmitStatements';

/**
 * Shown in the footer in place of the other reasons when the session turns out to be submitted
 * already and nothing on this screen has to be explained first.
 */
const SUBMITTED_TEXT = 'This session has already been submitted.';

/**
 * The session id doubles as the React key, so a change of the route parameter mounts a fresh
 * screen body. Without the key, the change banner and other local state of one session would carry
 * over to the next.
 */
export function SignAndSubmitSessionScreen() {
  const { encounterAssignmentId } = useRoute<RouteProp<SessionsParams, 'SignAndSubmitSession'>>().params;
  return <SignAndSubmit key={encounterAssignmentId} sessionId={encounterAssignmentId} />;
}

/**
 * Joins the hooks of the submit step. The note text, its times and its recorded data go into the
 * document and the signatures; the document's state decides whether the pads are locked; pads,
 * signatures and session status together give the reason that the footer shows. The session may be
 * null, so what is read from it falls back to null, undefined or an empty string.
 */
function SignAndSubmit({ sessionId }: { readonly sessionId: string }) {
  // The flag below is read by a plain call on each render, not by a hook. This call is made for
  // its effect on the component, as its result isn't used.
  useFeatureFlagRevision();
  const navigation = useNavigation<SessionStepNavigation>();
  const palette = usePalette();
  const column = useReadableColumnStyle();
  const isConnected = useConnectivity();
  const userId = useAuthStore((state) => state.userId);
  const session = useSessionsStore((state) => state.getSessionById(sessionId));
  const isSigningOn = featureFlagService.isEnabled('enableSessionNoteSignatures');
  // Null means that no change has been reported. Any array shows the banner, even an empty one,
  // because the render tests for a value and not for a length.
  const [changedFields, setChangedFields] = useState<readonly string[] | null>(null);
  const start = session?.startDate;
  const end = session?.endDate;
  const dateLabel = start ? formatDate(start, 'EEEE, MMM d') : null;

  // What is signed: the text of the note, and the times and data that it tells.
  const { data, hasDataChanged } = useRecordedDataMark(sessionId);
  // A session without narrative text counts as an empty note. Runs of whitespace are collapsed, so
  // that a difference in spacing alone doesn't make a different text.
  const noteText = collapseWhitespace(session?.narrativeText ?? '');
  // One string that holds both times and the recorded data, so a change in any of them gives a
  // different value. While the data is null, the template writes the word "null" at its end; the
  // document and the submit therefore each check for null before they rely on this string.
  const timesAndData = `${timesOfNote(session)} ${data}`;
  // The document is enabled only with signing on and the recorded data at hand. Its last argument
  // covers everything that is signed, so an edit of the note, of a time or of the data changes it.
  const document = useSigningDocument(sessionId, isSigningOn && data !== null, `${timesAndData} ${noteText}`);
  const asked = useSignatureRequirements(sessionId, session, isSigningOn, isConnected);
  const signatures = useSubmitSignatures({
    ...asked,
    sessionId,
    noteText,
    timesAndData,
    isEnabled: isSigningOn,
  });
  const { pads, signerState, isDrawing } = signatures;
  // Pads can be asked for while the flag is off, so both are tested. The result also picks the
  // wording: signing messages if there is something to sign, viewing messages otherwise.
  const hasPads = isSigningOn && pads.padCount > 0;
  const messages = hasPads ? SIGNING_DOCUMENT_MESSAGES : VIEWING_DOCUMENT_MESSAGES;
  // Null either when signing is off or when the document is ready. In every other state the
  // message is looked up by the name of that state.
  const message = isSigningOn && document.state !== 'ready' ? messages[document.state] : null;
  // A null hint means that the pads are open. Any string locks them, and the same string takes
  // their place on screen and goes into the block reason, so the user reads one explanation in
  // both places.
  const lockHint = message?.padHint ?? null;
  // What is left after the sheet parts are taken out is spread into SignaturesBlock, which gets
  // its open state and its callbacks from there.
  const { sheet, isInSheet, ...sections } = usePadLayout(pads, hasPads, lockHint !== null);
  // Held here because the scroll view belongs to SignaturesSheet, while the calls that scroll it
  // come from SignaturesBlock.
  const sheetScroll = useRef<ScrollView>(null);

  const statements = useSubmitStatements();
  // Null tells the submit that something isn't there: no times and data until both the start and
  // the recorded data are known, and no signatures while signing is off.
  const { isSubmitting, hasTried, submit } = useSessionSubmit({
    sessionId,
    isConnected,
    dateLabel,
    timesAndData: start && data !== null ? timesAndData : null,
    signatures: isSigningOn ? signatures : null,
    onChanged: setChangedFields,
    hasNoteChanged: document.hasChanged,
    // The order matters: changes are brought in and awaited first, so that the comparison after it
    // sees them. Without a caregiver's signature the comparison is made at once, on what the
    // device already has.
    async hasDataChanged() {
      // A caregiver may be gone before the next sync tells what others have changed.
      if (signatures.isCaregiverSigned) await document.bringChanges();
      return hasDataChanged();
    },
    leave: () => returnToSession(navigation, sessionId, { initialTab: 'general' }),
  });
  const isHeld = useHeldUpload(sessionId, isSubmitting);
  // Submitted from another tab or device. Whoever has a caregiver's signature here may press, and reads that it wasn't saved.
  const isDone = session?.status === 'submitted' && !signatures.isCaregiverSigned && !hasTried;
  // Submitted sessions are left out here, while isDone requires that status, so the two outside
  // reasons can't hold at once. A missing session counts as not given away.
  const isGivenAway =
    session !== null && session.status !== 'submitted' && isColleaguesSession(session, userId);
  // Gives a text or false, and false lets the footer go on to its next reason. For a colleague's
  // session that isn't submitted, isDone is false, so the result is PROVIDER_ONLY_TEXT.
  const outsideReason = (isDone && SUBMITTED_TEXT) || (isGivenAway && PROVIDER_ONLY_TEXT);
  const blockReason = isSigningOn ? submitBlockReason(pads, signerState, lockHint) : null;
  // One element for two places: in the page, or in the sheet if isInSheet is set. A move from one
  // to the other mounts it anew, so whatever has to survive the move is passed in from the hooks
  // above and not kept inside the block.
  const signaturesBlock = (
    <SignaturesBlock
      {...sections}
      signatures={signatures}
      lockHint={lockHint}
      isSubmitting={isSubmitting}
      sheet={
        isInSheet
          ? {
              raise: sheet.raise,
              // The ref is null until the sheet's scroll view is mounted; a call before that does
              // nothing.
              scrollTo: (y) => sheetScroll.current?.scrollTo({ y, animated: true }),
              scrollToEnd: () => sheetScroll.current?.scrollToEnd({ animated: true }),
            }
          : undefined
      }
    />
  );
  // With the pads in the page, scrolling stops during a stroke, or the page would move under the
  // finger; with the pads in the sheet, the page stays scrollable. The footer takes the first
  // reason that applies: an outside reason, then a held upload, then what the signatures lack.
  // With a held upload and a missing signature, for example, the user reads about the upload.
  return (
    <ModalToastHost isModal>
      <View style={[styles.screen, { backgroundColor: palette.background }]}>
        <SubmitHeader isSubmitting={isSubmitting} onClose={navigation.goBack} />
        <ScrollView
          dataSet={EDGE_TO_EDGE}
          tabIndex={0}
          testID="sign-and-submit-scroll"
          scrollEnabled={isInSheet || !isDrawing}
          onLayout={sheet.onPageLayout}
          style={[styles.page, CARD_AREA_STYLE]}
          contentContainerStyle={[styles.content, column]}
        >
          {changedFields ? <ChangeBanner fields={changedFields} /> : null}
          {start && dateLabel ? <SubmitSummary dateLabel={dateLabel} start={start} end={end} /> : null}
          <AttestationStatements
            signerFirstName={signerFirstName(session)}
            buttonLabel="Submit"
            statements={statements}
          />
          {isSigningOn ? (
            <View style={styles.section}>
              <Text accessibilityRole="header" style={[typography.headline, { color: palette.text }]}>
                Full session note export
              </Text>
              <DocumentPreview {...document} message={message} />
              <Text style={[typography.caption1, { color: palette.textSecondary }]}>
                {signaturesNote(asked.requirements, asked.supervisorNames)}
              </Text>
            </View>
          ) : null}
          {hasPads && !isInSheet ? (
            <View role="group" accessibilityLabel="Signatures" style={styles.section}>
              {signaturesBlock}
            </View>
          ) : null}
        </ScrollView>
        {isInSheet ? (
          <SignaturesSheet
            sheet={sheet}
            held={lockHint !== null}
            isDrawing={isDrawing}
            pads={pads}
            scrollRef={sheetScroll}
          >
            {signaturesBlock}
          </SignaturesSheet>
        ) : null}
        <SubmitFooter
          blockReason={outsideReason || (isHeld ? UPLOAD_HELD_TEXT : blockReason)}
          isSubmitting={isSubmitting}
          isUnderSheet={isInSheet}
          onSubmit={submit}
        />
      </View>
    </ModalToastHost>
  );
}

/** When the session began and ended, to the minute, as its note tells it. */
const timesOfNote = (session: Session | null): string =>
  [session?.startDate, session?.endDate]
    .map((time) => (time ? formatDate(time, 'yyyy-MM-dd HH:mm') : ''))
    .join(' ');

/**
 * The fallback uses || and not ??, so a first name of blanks also counts as missing: "  " is
 * trimmed to "" and the name is then taken from the display name.
 */
const signerFirstName = (session: Session | null): string =>
  session?.providerFirstName?.trim() || givenNameFromDisplayName(session?.providerName);

const styles = StyleSheet.create({
  screen: { flex: 1 },
  page: { flex: 1 },
  content: { gap: spacing.md, paddingVertical: spacing.md },
  section: { gap: spacing.sm, marginHorizontal: spacing.md },
});
