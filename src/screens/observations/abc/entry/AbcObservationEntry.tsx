// Records one observation of a behaviour: what came before it, what came after it, and what else is worth noting. Also
// opens a stored observation again, and takes one that is entered later, outside a session.
import { type RouteProp, useNavigation, useRoute } from '@react-navigation/native';
import { format } from 'date-fns';
import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { SavingOverlay } from '../../../../components/display/SavingOverlay';
import { Spinner } from '../../../../components/display/Spinner';
import { CaretFollowingScrollView } from '../../../../components/fields/CaretFollowingScrollView';
import { ScreenHeader } from '../../../../components/headers/ScreenHeader';
import { usePalette } from '../../../../components/hooks/usePalette';
import { ReadFailure } from '../../../../components/lists/ReadFailure';
import { DatePickerModal } from '../../../../components/modals/DatePickerModal';
import { useIsDesktop, useReadableColumnStyle } from '../../../../components/page/layoutHooks';
import { RECORDING_PAGE } from '../../../../components/page/restingHand';
import { ABC_COMMENT_MAX_LENGTH } from '../../../../config/codeSystems';
import { MEDIUM_DATE_FORMAT } from '../../../../config/constants';
import { formatTime } from '../../../../ground/dates/formatDates';
import { EDGE_TO_EDGE } from '../../../../ground/theme/edgeToEdge';
import { spacing, typography } from '../../../../ground/theme/themeTokens';
import type { AbcCaptureParams } from '../../../../routes/routes';
import { useAuthStore } from '../../../../stores/auth/useAuthStore';
import { AbcSectionHeader } from '../../inputs/AbcSectionHeader';
import { SessionDateField } from '../../inputs/SessionDateField';
import { BlockedReason } from './BlockedReason';
import { CapturedBehaviorCard } from './CapturedBehaviorCard';
import { EntryCard } from './EntryCard';
import { EntryFooter } from './EntryFooter';
import { EntrySections } from './EntrySections';
import { EntryTextField } from './EntryTextField';
import { desktopHeaderActions, narrowHeaderActions } from './entryActions';
import { type AbcEntry, useAbcEntry } from './useAbcEntry';
import { useEntryActions } from './useEntryActions';

/**
 * Passed on only when the observation itself can't be read. When just the template fails,
 * ReadFailure gets no text from here.
 */
const UNREADABLE_TEXT = 'This observation could not be loaded. What was saved has not changed.';

/**
 * Reads the entry once and hands that same object to the actions, the form and the saving overlay,
 * so all of them work on one state. What shows in the body follows a fixed order: a failed read
 * first, then the spinner until the entry is ready, then the form. On the desktop the actions and
 * the blocked reason sit in the footer, else in the header.
 */
export function AbcObservationEntry() {
  const { params } = useRoute<RouteProp<AbcCaptureParams, 'AbcObservationEntry'>>();
  const navigation = useNavigation();
  const palette = usePalette();
  const isDesktop = useIsDesktop();
  const entry = useAbcEntry(params);
  // Built from the entry above, so that the header's and the footer's buttons act on what the form
  // is editing.
  const actions = useEntryActions(entry);
  const {
    blockedReason,
    isManual,
    isUnreadable,
    isTemplateUnreadable,
    sessionDate,
    observedAtIso,
    lateAtIso,
  } = entry;
  // Chooses what stands after the name in the subtitle. A manual entry takes its session date,
  // even if a late time is there too; any other takes its late time, if it has one. With neither,
  // the day is empty and the time of observing is shown instead. So an observation at 14:05 in a
  // session shows just that time, while a manual one for 3 May shows that date.
  const day = isManual ? sessionDate : lateAtIso;
  const when = day ? format(day, MEDIUM_DATE_FORMAT) : formatTime(observedAtIso);
  // Stands after all the hooks, as React needs the same hooks in every render, and before the
  // check for readiness, so a failed read offers a retry and not an endless spinner. If both reads
  // fail, the text about the observation wins. The same retry serves both cases, and this view has
  // no save actions, so an entry that was never read can't be saved from it.
  if (isUnreadable || isTemplateUnreadable) {
    return (
      <View style={[styles.screen, { backgroundColor: palette.background }]}>
        <ScreenHeader
          flat
          title="ABC observation"
          subtitle={entry.behavior.shownName}
          onBack={navigation.goBack}
          backLabel="Back"
        />
        <View role="status" style={styles.centre}>
          <ReadFailure text={isUnreadable ? UNREADABLE_TEXT : undefined} onRetry={entry.readAgain} />
        </View>
      </View>
    );
  }
  // Header and form are siblings that are both keyed by the observation, so the header's key has a
  // prefix: with the id "a1" they are "header a1" and "a1". Equal keys under one parent would
  // clash in React. BlockedReason is rendered either in the header or in the footer, never in
  // both, because it carries a fixed id that the buttons refer to.
  return (
    <View style={[styles.screen, { backgroundColor: palette.background }]}>
      <ScreenHeader
        // With the next observation the focus begins at its title, as on a new screen.
        key={`header ${entry.observationId}`}
        flat
        title="ABC observation"
        subtitle={`${entry.behavior.shownName} · ${when}`}
        onBack={navigation.goBack}
        backLabel="Back"
        trailingActions={
          isDesktop ? desktopHeaderActions(actions) : narrowHeaderActions(actions, blockedReason)
        }
      >
        {isDesktop ? null : <BlockedReason reason={blockedReason} />}
      </ScreenHeader>
      {entry.isReady ? (
        // The next observation begins at the top again.
        <EntryForm key={entry.observationId} entry={entry} />
      ) : (
        <View testID="abc-entry-loading" style={styles.centre}>
          <Spinner size="large" color={palette.primary} />
        </View>
      )}
      {isDesktop ? <EntryFooter actions={actions} blockedReason={blockedReason} /> : null}
      <SavingOverlay visible={entry.isSaving} label="Saving" theme={palette} />
    </View>
  );
}

/**
 * Mounted only once the entry is ready, and anew for each observation id, which resets the scroll
 * position and an open date picker. The selections and the comment aren't lost by this, as they
 * live in the entry and not here.
 */
function EntryForm({ entry }: { readonly entry: AbcEntry }) {
  // EntrySections and the comment field both write through setContent. The comment passes an
  // updater that spreads the current content, so it replaces only its own part; built from the
  // content of this render, it could undo a selection made just before.
  const { isManual, behavior, template, content, setContent, reopened } = entry;
  const palette = usePalette();
  const { bottom } = useSafeAreaInsets();
  // Placed last in the list of container styles, so it wins over the form's own padding wherever
  // the two set the same property.
  const readableColumn = useReadableColumnStyle();
  return (
    <CaretFollowingScrollView
      testID="abc-entry-scroll"
      dataSet={{ ...EDGE_TO_EDGE, ...RECORDING_PAGE }}
      contentContainerStyle={[styles.form, { paddingBottom: spacing.lg + bottom }, readableColumn]}
    >
      {isManual ? <DateCard entry={entry} /> : null}
      {entry.hasObjective ? null : (
        <Notice
          text="This behavior is added for ABC review when you save its first observation."
          testID="abc-first-save-notice"
        />
      )}
      {reopened ? (
        <Notice
          text={
            reopened.wasFinished
              ? 'Editing an observation you already saved.'
              : 'Continuing an unfinished observation.'
          }
          testID="abc-resuming-notice"
        />
      ) : null}
      {behavior.isCaptured ? <CapturedBehaviorCard behavior={behavior} isEditable={!isManual} /> : null}
      <EntrySections template={template} content={content} onChange={setContent} />
      <EntryCard>
        <AbcSectionHeader title="Comment" tag="Optional" theme={palette} />
        <EntryTextField
          label="Comment"
          value={content.comment}
          onChangeText={(comment) => setContent((current) => ({ ...current, comment }))}
          placeholder="Add detail that supports these selections — what you saw, what you tried."
          maxLength={ABC_COMMENT_MAX_LENGTH}
          isTall
          caption={
            isManual
              ? "Shown with this observation in the objective's history."
              : 'Visible to your BCBA alongside this observation.'
          }
          testID="abc-comment"
        />
      </EntryCard>
    </CaretFollowingScrollView>
  );
}

/**
 * The session date can change in two ways: the field writes each change straight to the entry,
 * while the picker writes only when confirmed. Both get the same upper limit. The store hook among
 * the picker's props runs in every render, also while the picker is hidden; moved behind a
 * condition, it would break the order of hooks.
 */
function DateCard({ entry: { sessionDate, setSessionDate } }: { readonly entry: AbcEntry }) {
  const palette = usePalette();
  const [isPicking, setIsPicking] = useState(false);
  // Taken anew in each render, so a form left open past midnight allows the new day from its next
  // render on.
  const today = new Date();
  return (
    <EntryCard testID="abc-date-card">
      <SessionDateField
        date={sessionDate}
        onPress={() => setIsPicking(true)}
        onChange={setSessionDate}
        maximumDate={today}
        theme={palette}
      />
      <DatePickerModal
        visible={isPicking}
        weekStartsOn={useAuthStore((state) => state.weekStartsOn)}
        value={sessionDate}
        maximumDate={today}
        onConfirm={(day) => {
          // Confirming stores the day and closes the picker; cancelling only closes it and leaves
          // the earlier date as it was.
          setSessionDate(day);
          setIsPicking(false);
        }}
        onCancel={() => setIsPicking(false)}
      />
    </EntryCard>
  );
}

function Notice({ text, testID }: { readonly text: string; readonly testID: string }) {
  const palette = usePalette();
  return (
    <Text testID={testID} style={[styles.notice, { color: palette.textSecondary }]}>
      {text}
    </Text>
  );
}

/**
 * The centred style grows to fill what the header leaves free, and serves both the failed read and
 * the spinner.
 */
const styles = StyleSheet.create({
  screen: { flex: 1 },
  centre: { flex: 1, alignItems: 'center', justifyContent: 'center', padding: spacing.md },
  form: { gap: spacing.smd, padding: spacing.md },
  notice: { ...typography.subhead, paddingHorizontal: spacing.xs },
});
