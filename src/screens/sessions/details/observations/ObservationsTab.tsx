// The targets of a session under their headers, each with its quick controls, and above them the ABC observations that are
// still unfinished. What the session has addressed so far stays pinned over the list, where there is height for it.
import { memo, type RefObject, useEffect, useRef, useState } from 'react';
import { FlatList, StyleSheet, Text, View } from 'react-native';
import { PrimaryActionButton } from '../../../../components/buttons/PrimaryActionButton';
import { Spinner } from '../../../../components/display/Spinner';
import { usePalette } from '../../../../components/hooks/usePalette';
import { Icon } from '../../../../components/icons/Icon';
import { useIsLowWindow, useReadableColumnStyle } from '../../../../components/page/layoutHooks';
import { calculateSessionDurationMinutes } from '../../../../ground/dates/formatDates';
import { IS_WEB_LAYOUT, SCROLLBAR_GUTTER } from '../../../../ground/theme/layoutConstants';
import { spacing, typography } from '../../../../ground/theme/themeTokens';
import {
  type GroupHeaderItem,
  isTarget,
  type SessionListItem,
} from '../../../../services/observations/TargetListItem';
import { useDataCollectionStore } from '../../../../stores/observations/useDataCollectionStore';
import { SessionActivityCard } from '../activity/SessionActivityCard';
import { useActivityCard } from '../activity/useActivityCard';
import type { SessionNavigation } from '../lifecycle/FlowScreen';
import { NoticeBanner } from '../NoticeBanner';
import type { SessionStopwatches } from '../stopwatches/SessionStopwatches';
import { useTargetStopwatch } from '../stopwatches/useSessionStopwatches';
import { SessionTargetRow, type SessionTargetRowProps } from '../targetRow/SessionTargetRow';
import type { SessionFacts } from '../useSessionFacts';
import type { SessionTargetList } from './sessionTargetList';
import { emptyListText } from './targetsNotice';
import { UnfinishedAbcCards } from './UnfinishedAbcCards';
import { useCommentMarks } from './useCommentMarks';
import type { OpenTarget, QuickEntry } from './useQuickEntry';
import { discardUnfinishedAbc, useUnfinishedAbc } from './useUnfinishedAbc';

/**
 * What the session screen hands to the tab. The whole set is passed on to the list, its top and
 * its empty state, and each takes what it needs.
 */
export interface ObservationsTabProps {
  readonly facts: SessionFacts;
  readonly list: SessionTargetList;
  /**
   * Goes to the activity card alone; null is allowed as well as yes and no.
   */
  readonly isEvv: boolean | null;
  readonly guidance: string | null;
  /**
   * Passed on to the rows, each of which follows its own target in it. The list itself doesn't
   * follow running times.
   */
  readonly stopwatches: SessionStopwatches;
  readonly quickEntry: QuickEntry;
  /**
   * Narrowed to `navigate`, the one call made here: it opens the entry screen for an unfinished
   * ABC observation.
   */
  readonly navigation: Pick<SessionNavigation, 'navigate'>;
  /**
   * Becomes `onPress` of each target row.
   */
  readonly onOpenTarget: OpenTarget;
  /**
   * Called by the retry button that appears when loading failed and there is nothing to list.
   */
  readonly onReload: () => void;
}

const LOAD_FAILED_TEXT =
  'Targets could not be loaded right now. Your collected data is safe — tap Try Again.';

/**
 * The choice is made outside `TargetList`, so for a canceled session none of its hooks run: no
 * card is worked out and no comment marks are read.
 */
export function ObservationsTab(props: ObservationsTabProps) {
  return props.facts.displayStatus === 'canceled' ? (
    <Message icon="close-circle-outline" text="This session was canceled" />
  ) : (
    <TargetList {...props} />
  );
}

/**
 * Lays the pinned activity card over a `FlatList` of targets and group headers. In a low window
 * the card moves into the list's header and scrolls away with it. Values common to all rows are
 * gathered in `shared`, while each row gets its own started flag and comment marks by the target's
 * id.
 */
function TargetList(props: ObservationsTabProps) {
  const { facts, list, stopwatches, quickEntry, onOpenTarget } = props;
  const { startDate, endDate, id: sessionId } = facts.session;
  const column = useReadableColumnStyle();
  const scroller = useRef<FlatList<SessionListItem>>(null);
  // Height of the pinned card as last measured, used as the list's top padding so that the first
  // row begins below the card. If the card measures 120, the padding is 120. An unpinned card
  // needs 0, as it stands in the list itself, and without a card the padding is `spacing.md`. A
  // measured height of 0 is ignored and the known one kept.
  const [cardHeight, setCardHeight] = useState(0);
  const card = useActivityCard(facts, list, props.isEvv);
  // Pinned, the card would take too much of a low window.
  const isPinned = !useIsLowWindow();
  const commentMarks = useCommentMarks(sessionId, list.targets);
  const isEmpty = list.listItems.length === 0;
  useEffect(() => {
    // A list that was scrolled down and then loses its items would keep its offset, and the text
    // for the empty list could lie out of view.
    if (isEmpty) scroller.current?.scrollToOffset({ offset: 0, animated: false });
  }, [isEmpty]);

  // Spread into each row as single props. This object is new at every render, but the memoized row
  // compares its values one by one, so it is drawn again only when one of them changes.
  const shared = {
    ...quickEntry.callbacks,
    onPress: onOpenTarget,
    isSessionInProgress: facts.displayStatus === 'in-progress',
    sessionDurationMinutes: calculateSessionDurationMinutes(startDate, endDate),
    flatListRef: scroller as RefObject<unknown>,
  };
  // The rows depend on more than `data`: whether the session runs, which targets are started, and
  // the comment marks. These are named in `extraData`, because `FlatList` would not redraw for
  // them otherwise.
  return (
    <View style={styles.tab}>
      {card && isPinned ? (
        <View style={styles.pinned}>
          <View style={[styles.seeThrough, column]}>
            <SessionActivityCard
              {...card}
              // Under another screen it has none; coming back, the rows would first stand too high.
              onLayout={({ nativeEvent: { layout } }) => setCardHeight((known) => layout.height || known)}
            />
          </View>
        </View>
      ) : null}
      <FlatList
        ref={scroller}
        testID="observations-scroll"
        style={styles.list}
        data={list.listItems}
        extraData={[shared.isSessionInProgress, quickEntry.startedIds, commentMarks]}
        keyExtractor={({ id }) => id}
        renderItem={({ item }) =>
          isTarget(item) ? (
            <TimedTargetRow
              {...shared}
              target={item}
              isStarted={quickEntry.startedIds.has(item.id)}
              commentMarks={commentMarks.get(item.id)}
              stopwatches={stopwatches}
            />
          ) : (
            <GroupHeader item={item} />
          )
        }
        ListHeaderComponent={
          <>
            {card && !isPinned ? <SessionActivityCard {...card} /> : null}
            <ListTop {...props} />
          </>
        }
        ListEmptyComponent={<EmptyList {...props} />}
        contentContainerStyle={[
          styles.content,
          column,
          { paddingTop: card ? (isPinned ? cardHeight : 0) : spacing.md },
        ]}
      />
    </View>
  );
}

/**
 * The row's own props plus the stopwatches, which are taken out before the rest reaches
 * `SessionTargetRow`.
 */
type TimedTargetRowProps = SessionTargetRowProps & { readonly stopwatches: SessionStopwatches };

/** Follows the target's own stopwatch, so that a running time redraws its row alone. */
const TimedTargetRow = memo(function TimedTargetRow({ stopwatches, ...props }: TimedTargetRowProps) {
  // The stopwatch values are spread last, so they win over props of the same name.
  return <SessionTargetRow {...props} {...useTargetStopwatch(stopwatches, props.target.id)} />;
});

function GroupHeader({ item }: { readonly item: GroupHeaderItem }) {
  const palette = usePalette();
  // Title and subtitle are independent: with `hideTitle` the subtitle still shows, and an empty
  // subtitle draws nothing.
  const { title, hideTitle, subtitle } = item;
  return (
    <View style={styles.group}>
      {hideTitle ? null : (
        <Text accessibilityRole="header" style={[styles.groupTitle, { color: palette.textTertiaryStronger }]}>
          {title}
        </Text>
      )}
      {subtitle ? <Text style={[typography.callout, { color: palette.text }]}>{subtitle}</Text> : null}
    </View>
  );
}

/**
 * Scrolls with the list as part of its header, so it is also there when the list has no targets.
 */
function ListTop({ facts, guidance, navigation }: ObservationsTabProps) {
  // The entry screen is given a `patientId` in any case; a session without one passes an empty
  // string.
  const { id: encounterAssignmentId, status, patientId = '' } = facts.session;
  // The cards built from these are read-only for anyone but the owner, and for the owner too once
  // the session is submitted. In any other status the owner can finish or discard them.
  const unfinished = useUnfinishedAbc(encounterAssignmentId);
  return (
    <>
      <NoticeBanner text={guidance} flag="enableInSessionClinicalGuidance" />
      <UnfinishedAbcCards
        items={unfinished}
        readOnly={!facts.isOwner || status === 'submitted'}
        onFinish={({ goalId, behaviorName, observationId }) =>
          navigation.navigate('AbcCapture', {
            screen: 'AbcObservationEntry',
            params: { encounterAssignmentId, patientId, goalId, behaviorName, observationId },
          })
        }
        onDiscard={(item) => void discardUnfinishedAbc(item, encounterAssignmentId)}
      />
    </>
  );
}

/**
 * Shown by `FlatList` only while there are no items. A reload or a failure with targets still
 * listed therefore doesn't replace them.
 */
function EmptyList({ list, onReload }: ObservationsTabProps) {
  const palette = usePalette();
  // The wording for an empty list depends on which targets are set to be included.
  const inclusion = useDataCollectionStore((state) => state.targetInclusion);
  // Loading comes before failure, so a retry shows the spinner even if the earlier failure is
  // still marked.
  if (list.isLoading) {
    return (
      <View testID="observations-loading" style={styles.message}>
        <Spinner size="large" color={palette.primary} />
      </View>
    );
  }
  // Neither loading nor failed: the list really is empty, and a reload button would be of no use.
  if (!list.hasFailed) {
    return <Message icon="clipboard-outline" text={emptyListText(inclusion)} />;
  }
  // The one state with a way out: the button calls `onReload`.
  return (
    <Message icon="cloud-offline-outline" text={LOAD_FAILED_TEXT}>
      <PrimaryActionButton
        label="Try Again"
        testID="observations-retry"
        accessibilityLabel="Try again"
        accessibilityHint="Reloads the targets for this session"
        onPress={onReload}
      />
    </Message>
  );
}

interface MessageProps {
  readonly icon: string;
  readonly text: string;
  /**
   * Placed below the text, as the retry button is.
   */
  readonly children?: React.ReactNode;
}

/**
 * Common look of the canceled, empty and failed states: an icon, a text and whatever the caller
 * adds.
 */
function Message({ icon, text, children }: MessageProps) {
  const palette = usePalette();
  return (
    <View style={styles.message}>
      <Icon name={icon} size={48} color={palette.textTertiary} />
      <Text style={[styles.messageText, { color: palette.textSecondary }]}>{text}</Text>
      {children}
    </View>
  );
}

/**
 * The pinned layer lies over the list. With 'box-none' on it and on the column inside, touches
 * beside the card reach the rows beneath. The stable scrollbar gutter keeps the list's width the
 * same with and without a scroll bar, and `flexGrow` lets short content fill the height.
 */
const styles = StyleSheet.create({
  tab: { flex: 1 },
  // As wide as the list beside its scroll bar, so that both columns line up.
  pinned: {
    position: 'absolute',
    top: 0,
    left: 0,
    right: IS_WEB_LAYOUT ? SCROLLBAR_GUTTER : 0,
    zIndex: 1,
    pointerEvents: 'box-none',
  },
  seeThrough: { pointerEvents: 'box-none' },
  list: { scrollbarGutter: 'stable' },
  content: { flexGrow: 1, paddingBottom: spacing.xl },
  group: { paddingHorizontal: spacing.md, paddingTop: spacing.md, paddingBottom: spacing.sm, gap: 2 },
  groupTitle: { ...typography.caption1, fontWeight: '700', letterSpacing: 0.8 },
  message: { alignItems: 'center', justifyContent: 'center', gap: spacing.md, padding: spacing.xl },
  messageText: { ...typography.body, textAlign: 'center', maxWidth: 420 },
});
