// A session with its header, the present tab and its next action.
import { useFocusEffect, useIsFocused, useNavigation, useRoute } from '@react-navigation/native';
import { useCallback, useEffect } from 'react';
import { StyleSheet, View } from 'react-native';
import { FadingBottomBar } from '../../../components/buttons/FadingBottomBar';
import { PrimaryActionButton } from '../../../components/buttons/PrimaryActionButton';
import { useFooterGrowth } from '../../../components/hooks/useFooterGrowth';
import { CommonQuestionsButton } from '../../../components/modals/CommonQuestionsButton';
import { useIsDesktop, useReadableColumnStyle } from '../../../components/page/layoutHooks';
import { ABOVE_CARD_AREA_STYLE } from '../../../ground/theme/layoutConstants';
import { spacing } from '../../../ground/theme/themeTokens';
import { useDataCollectionStore } from '../../../stores/observations/useDataCollectionStore';
import { SessionNoteTab } from '../../notes/SessionNoteTab';
import { useActivityWarning } from './activity/useActivityWarning';
import { useSessionGuidance } from './activity/useSessionGuidance';
import { GeneralTab } from './general/GeneralTab';
import { HeaderControls } from './header/HeaderControls';
import { SessionHeader } from './header/SessionHeader';
import type { SessionNavigation, SessionRoute } from './lifecycle/FlowScreen';
import { type SessionFlows, useSessionFlows } from './lifecycle/useSessionFlows';
import { LocationValidationModal } from './location/LocationValidationModal';
import { useStartLocation } from './location/useStartLocation';
import { NoticeBanner } from './NoticeBanner';
import { useRefusedSignatureNotices } from './noteUpload/useRefusedSignatureNotices';
import { ObservationsTab } from './observations/ObservationsTab';
import { type SessionTargetList, useSessionTargetList } from './observations/sessionTargetList';
import { hiddenTargetsHelp } from './observations/targetsNotice';
import { useOpenTarget } from './observations/useOpenTarget';
import { useQuickEntry } from './observations/useQuickEntry';
import { useTargetLoading } from './observations/useTargetLoading';
import { primaryButton } from './primaryAction/primaryButton';
import { useCollectedData } from './primaryAction/useCollectedData';
import { usePrimaryAction } from './primaryAction/usePrimaryAction';
import { useValidationProgress } from './primaryAction/useValidationProgress';
import type { SessionStopwatches } from './stopwatches/SessionStopwatches';
import { useNoteTabHost } from './useNoteTabHost';
import type { SessionFacts } from './useSessionFacts';
import type { SessionTabs } from './useSessionTabs';

/**
 * The caller creates these outside this component and mounts it only once `facts` exists, so the
 * tab choice and the stopwatches are not lost when this component unmounts.
 */
export interface LoadedSessionProps {
  readonly facts: SessionFacts;
  readonly tabs: SessionTabs;
  readonly stopwatches: SessionStopwatches;
}

/** Of the bar at the bottom of a phone with its button. */
const FOOTER_HEIGHT = 80;

/**
 * Gathers what the session's hooks tell, settles one primary action from it and hands the results
 * to the header and the active tab. Only the active tab is mounted, so what several tabs share or
 * what must outlast a change of tab, such as `list`, `flows` and `quickEntry`, is created here and
 * passed down.
 */
export function LoadedSession({ facts, tabs, stopwatches }: LoadedSessionProps) {
  const { session, displayStatus } = facts;
  const { id: sessionId } = session;
  const { activeTab } = tabs;
  const navigation = useNavigation<SessionNavigation>();
  const isFocused = useIsFocused();
  const isDesktop = useIsDesktop();
  // True as long as the route still names a tab to open first. The general tab is then rendered
  // with `isSilent`, as it may not be the tab that was asked for.
  const isTabWaiting = useRoute<SessionRoute>().params.initialTab !== undefined;

  // The order follows the data: `openTarget` feeds `quickEntry`, and `location` feeds `flows`,
  // which serves the route requests. As hooks they must all run on each render, whichever tab is
  // shown.
  const list = useSessionTargetList(sessionId);
  const reload = useTargetLoading(session);
  const openTarget = useOpenTarget(facts);
  const quickEntry = useQuickEntry(sessionId, stopwatches, openTarget);
  const location = useStartLocation(session, sessionId);
  const flows = useSessionFlows(facts, tabs, stopwatches, location);
  useRouteRequests(flows);

  const guidance = useSessionGuidance(facts, list);
  const activityWarning = useActivityWarning(facts, list);
  const refusedSignatures = useRefusedSignatureNotices(sessionId);
  const progress = useValidationProgress(facts);
  const hasCollectedData = useCollectedData(facts, list);
  const note = useNoteTabHost(session, tabs);
  const { isEvv } = location;
  const { isUploading } = progress;
  const explained = usePrimaryAction({
    ...{ facts, list, activeTab, isDesktop, isEvv, hasCollectedData, isUploading },
  });
  // Null when there is no button to show. Otherwise its props go to the header controls and, off
  // the desktop, also to the bottom bar.
  const primary = primaryButton({ explained, flows, tabs, note, isDesktop });
  // Without a primary button this is null and the note tab shows no such notice, while the general
  // tab gets `explained.notice` either way.
  const noteNotice = primary && explained.notice?.text;
  const column = useReadableColumnStyle();
  const footer = useFooterGrowth();
  const hasFooter = primary !== null && !isDesktop;
  // The room that the tabs are told the bar takes up: with a growth of 20 it is 100, and without a
  // bar it is 0.
  const footerHeight = hasFooter ? FOOTER_HEIGHT + footer.growth : 0;
  return (
    <>
      <SessionHeader
        {...tabs}
        isDesktop={isDesktop}
        status={displayStatus}
        statusText={progress.statusText}
        isBusy={progress.isAwaited}
        location={location.indicator}
        help={
          activeTab === 'observations' && displayStatus !== 'canceled' ? <TargetsHelp list={list} /> : null
        }
        actions={
          <HeaderControls
            {...{ facts, activeTab, note, isDesktop, primary, navigation }}
            onEdit={flows.edit}
          />
        }
        onBack={flows.back}
      />
      <View style={styles.tab}>
        {activeTab === 'general' ? (
          <GeneralTab
            {...{ facts, list, guidance, activityWarning, refusedSignatures, footerHeight, navigation }}
            statusText={progress.statusText}
            isAwaitingValidation={progress.isAwaited}
            hasPrimaryAction={explained.action !== null}
            submitNotice={explained.notice}
            isSilent={isTabWaiting}
          />
        ) : null}
        {activeTab === 'observations' ? (
          <ObservationsTab
            {...{ facts, list, isEvv, guidance, stopwatches, quickEntry, navigation }}
            onOpenTarget={openTarget}
            onReload={reload}
          />
        ) : null}
        {activeTab === 'session-note' ? (
          <>
            {noteNotice || guidance ? (
              <View style={ABOVE_CARD_AREA_STYLE}>
                <View style={[styles.notices, column]}>
                  <NoticeBanner text={guidance} flag="enableInSessionClinicalGuidance" />
                  <NoticeBanner text={noteNotice} />
                </View>
              </View>
            ) : null}
            <SessionNoteTab
              {...note.tabProps}
              encounterAssignmentId={sessionId}
              session={session}
              hasCollectedObservations={hasCollectedData}
              isOwner={facts.isOwner}
              tabBarHeight={footerHeight}
            />
          </>
        ) : null}
        {hasFooter ? (
          <FadingBottomBar>
            <PrimaryActionButton {...primary} onLayout={footer.onLayout} />
          </FadingBottomBar>
        ) : null}
      </View>
      {location.dialog && isFocused ? <LocationValidationModal {...location.dialog} /> : null}
    </>
  );
}

/** What other screens ask of this one through its route: to end the session, or to leave at once. */
function useRouteRequests({ end, leave }: Pick<SessionFlows, 'end' | 'leave'>): void {
  // Both requests are route params meant to be used once: each is cleared before it is carried
  // out, so that a later render or focus doesn't repeat it.
  const navigation = useNavigation<SessionNavigation>();
  const { leaveOnReturn, endSessionOnOpen } = useRoute<SessionRoute>().params;
  // Waits for focus, so that the screen leaves when it is in front again and not while another one
  // covers it.
  useFocusEffect(
    useCallback(() => {
      if (!leaveOnReturn) return;
      // Clearing the param makes a new callback, which runs the focus effect again; that run stops
      // at the check above.
      navigation.setParams({ leaveOnReturn: undefined });
      leave();
    }, [leaveOnReturn, navigation, leave]),
  );
  // Needs no focus, unlike the one above: the end begins once the screen is mounted with the
  // param, or receives it later.
  useEffect(() => {
    // The effect also runs whenever `end` changes identity; with the param already cleared, such a
    // run does nothing.
    if (!endSessionOnOpen) return;
    navigation.setParams({ endSessionOnOpen: undefined });
    end();
  }, [endSessionOnOpen, navigation, end]);
}

/**
 * Subscribes to the inclusion in a component of its own, so that this subscription re-renders only
 * the button. For a list flagged `isOtherSession` it passes null instead of help derived from the
 * inclusion.
 */
function TargetsHelp({ list }: { readonly list: SessionTargetList }) {
  const inclusion = useDataCollectionStore((state) => state.targetInclusion);
  return <CommonQuestionsButton items={list.isOtherSession ? null : hiddenTargetsHelp(inclusion)} />;
}

const styles = StyleSheet.create({ tab: { flex: 1 }, notices: { paddingTop: spacing.md } });
