// On the desktop, lists all targets of the session beside the open one, so that a clinician moves between them without
// going back to the session.
import { type ReactNode, useRef, useState } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { usePalette } from '../../../components/hooks/usePalette';
import { useContentWidth } from '../../../components/page/layoutHooks';
import { COLUMN_FRAME } from '../../../ground/theme/edgeToEdge';
import { DESKTOP_CONTENT_MAX_WIDTH } from '../../../ground/theme/layoutConstants';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { isTarget } from '../../../services/observations/TargetListItem';
import { createSidePaneMemory } from '../../../stores/sidePaneMemory';
import {
  type CommentedTargets,
  targetCommentIndicatorState,
} from '../../notes/targetHelp/targetCommentIndicatorState';
import { formatTargetScore } from '../../sessions/details/targetRow/formatTargetScore';
import { observationPaneSections, type PaneSection } from './observationPaneSections';
import { PaneSectionHeader } from './PaneSectionHeader';
import { PaneTargetRow } from './PaneTargetRow';
import { useObservationsPaneVisible } from './useObservationsPaneVisible';
import { type ShownListItems, useShownListItems } from './useShownListItems';
import { useTargetCommentMarks } from './useTargetCommentMarks';

export interface SessionObservationsPaneProps {
  readonly encounterAssignmentId: string;
  readonly selectedTargetId: string;
  /**
   * Gets the id of a pressed row, but not while the pane shows a held list.
   */
  readonly onSelectTarget: (targetId: string) => void;
  /**
   * Dims the pane and blocks its headers and rows; the children are not touched by it.
   */
  readonly isDisabled: boolean;
  readonly isSessionInProgress: boolean;
  readonly sessionDurationMinutes: number;
  /**
   * Without a user, no comment marks are loaded and the rows show none.
   */
  readonly userId: string | null;
  /** Above the pane and the content. */
  readonly sessionHeader?: ReactNode;
  readonly children: ReactNode;
}

/**
 * The pane takes this share of the content width until the maximum stops it: a width of 700 gives
 * 224, while 1000 would give 320 and is cut to 248.
 */
const WIDTH_SHARE = 0.32;
const MAX_WIDTH = 248;
const SCROLL_EVENT_MS = 16;

/** Both by session. */
const collapsedSections = createSidePaneMemory<ReadonlySet<string>>();
/**
 * Like the collapsed sections, this lives outside the components, because the state of a pane is
 * lost whenever it unmounts.
 */
const scrollOffsets = createSidePaneMemory<number>();

/** The content keeps its place in the tree, and with it its state, when the pane comes or goes. */
export function SessionObservationsPane(props: SessionObservationsPaneProps) {
  const { encounterAssignmentId, sessionHeader, children } = props;
  // Needs a desktop layout and at least one section. The session header depends on the same
  // answer, so the two appear and go together.
  const isVisible = useObservationsPaneVisible(encounterAssignmentId);
  const shown = useShownListItems(encounterAssignmentId);
  return (
    <View style={styles.frame}>
      {isVisible ? sessionHeader : null}
      <View style={styles.columns}>
        {isVisible ? <Pane key={encounterAssignmentId} {...props} {...shown} /> : null}
        <View dataSet={COLUMN_FRAME} style={styles.frame}>
          <View testID={isVisible ? 'session-observations-content' : undefined} style={styles.content}>
            {children}
          </View>
        </View>
      </View>
    </View>
  );
}

type PaneProps = SessionObservationsPaneProps & ShownListItems;

/**
 * Mounted with the session as its key. Another session therefore gets a new pane, with its own
 * folded sections and a scroll position still to be restored; without the key, both would carry
 * over from the session before.
 */
function Pane(props: PaneProps) {
  const { encounterAssignmentId, isDisabled, listItems } = props;
  const palette = usePalette();
  const width = Math.min(Math.round(useContentWidth() * WIDTH_SHARE), MAX_WIDTH);
  // Headers are filtered out, since comments are looked up by target. The array is new on each
  // render, which the hook allows for by comparing the ids as text.
  const marks = useTargetCommentMarks(
    listItems.filter(isTarget).map(({ id }) => id),
    props.userId,
  );
  // Only the value of the first render counts here; later changes go through toggle.
  const [collapsed, setCollapsed] = useState(
    collapsedSections.get(encounterAssignmentId) ?? new Set<string>(),
  );
  const toggle = useEventCallback((sectionId: string) => {
    // A copy, because React skips the redraw when it is given the set it already holds, and
    // because the old set is also the one in collapsedSections.
    const next = new Set(collapsed);
    // delete answers whether the id was there, so this line works both ways: with h1 folded, h1
    // gives an empty set and h3 gives h1 and h3.
    if (!next.delete(sectionId)) next.add(sectionId);
    collapsedSections.set(encounterAssignmentId, next);
    setCollapsed(next);
  });
  return (
    <View
      testID="session-observations-pane"
      aria-disabled={isDisabled}
      style={[
        styles.pane,
        { width, backgroundColor: palette.surface, borderRightColor: palette.separator },
        isDisabled && styles.disabled,
      ]}
    >
      <Text accessibilityRole="header" style={[styles.heading, { color: palette.text }]}>
        Observations
      </Text>
      <ScrollView
        {...useRememberedScroll(encounterAssignmentId)}
        testID="session-observations-pane-list"
        contentContainerStyle={{ paddingBottom: useSafeAreaInsets().bottom + spacing.md }}
      >
        {observationPaneSections(listItems).map((section) => {
          // The set names the folded sections, so a section that is new to the list starts open.
          const isExpanded = !collapsed.has(section.id);
          return (
            <View key={section.id}>
              <PaneSectionHeader
                sectionId={section.id}
                title={section.title}
                isExpanded={isExpanded}
                isDisabled={isDisabled}
                onToggle={toggle}
              />
              {isExpanded ? <SectionItems {...props} section={section} marks={marks} /> : null}
            </View>
          );
        })}
      </ScrollView>
    </View>
  );
}

interface SectionItemsProps extends PaneProps {
  readonly section: PaneSection;
  readonly marks: CommentedTargets;
}

function SectionItems(props: SectionItemsProps) {
  const { section, marks, selectedTargetId, isDisabled, isSessionInProgress, sessionDurationMinutes } = props;
  const { textSecondary } = usePalette();
  const select = useEventCallback((targetId: string) => {
    // While the list is held, the store has no list to offer for this session. The rows stay in
    // sight, but a press must not choose from them.
    if (!props.isHeld) props.onSelectTarget(targetId);
  });
  return section.items.map((item) => {
    if (!isTarget(item)) {
      return (
        <Text key={item.id} numberOfLines={2} style={[styles.goal, { color: textSecondary }]}>
          {item.subtitle}
        </Text>
      );
    }
    // One target can have a note and a comment at once, so both are passed on separately.
    const { note, comment } = targetCommentIndicatorState(item.id, marks);
    return (
      <PaneTargetRow
        key={item.id}
        target={item}
        value={formatTargetScore(item, isSessionInProgress, sessionDurationMinutes)}
        note={note}
        hasComment={comment}
        isSelected={item.id === selectedTargetId}
        isDisabled={isDisabled}
        onSelect={select}
      />
    );
  });
}

/** Another target of the same session opens with the list where it was, unless that leaves the chosen one out of sight. */
function useRememberedScroll(encounterAssignmentId: string) {
  const list = useRef<ScrollView>(null);
  // A ref, as setting it needs no redraw. It limits the restoring to once per mount; otherwise
  // each folding or unfolding, which changes the content size too, would throw the list back.
  const isRestored = useRef(false);
  return {
    ref: list,
    scrollEventThrottle: SCROLL_EVENT_MS,
    // Writes to the memory and not to state, so scrolling doesn't redraw the pane.
    onScroll: ({ nativeEvent }: { nativeEvent: { contentOffset: { y: number } } }) => {
      scrollOffsets.set(encounterAssignmentId, nativeEvent.contentOffset.y);
    },
    // Waits for the content to have a size, because a list without content can't scroll to the
    // offset.
    onContentSizeChange: () => {
      if (isRestored.current) return;
      isRestored.current = true;
      const offset = scrollOffsets.get(encounterAssignmentId);
      // No offset and an offset of 0 both need no scrolling, as a new list starts at the top.
      // Without animation the list is already in place when the next line measures it.
      if (offset) list.current?.scrollTo({ y: offset, animated: false });
      revealChosenRow(list.current?.getScrollableNode());
    },
  };
}

function revealChosenRow(area: unknown): void {
  if (!(area instanceof HTMLElement)) return;
  const row = area.querySelector('[aria-pressed="true"]');
  // A folded section doesn't mount its rows, so there may be nothing to reveal; the restored
  // offset then stands.
  if (!row) return;
  const [shown, { top, bottom }] = [area.getBoundingClientRect(), row.getBoundingClientRect()];
  // A row that is fully in view leaves the remembered position alone; one that is cut off at an
  // edge does not.
  if (top >= shown.top && bottom <= shown.bottom) return;
  // Moves by the distance between the two middles, which centres the row. With the list from 100
  // to 500 and the row from 620 to 660, that is (1280 - 600) / 2 = 340, and the row ends up from
  // 280 to 320.
  area.scrollTop += (top + bottom - shown.top - shown.bottom) / 2;
}

const styles = StyleSheet.create({
  frame: { flex: 1 },
  columns: { flex: 1, flexDirection: 'row' },
  pane: { borderRightWidth: StyleSheet.hairlineWidth },
  disabled: { opacity: 0.45 },
  heading: { ...typography.headline, paddingHorizontal: spacing.md, paddingVertical: spacing.smd },
  goal: { ...typography.caption2, paddingHorizontal: spacing.smd, paddingTop: spacing.sm, paddingBottom: 2 },
  content: { flex: 1, width: '100%', maxWidth: DESKTOP_CONTENT_MAX_WIDTH, marginHorizontal: 'auto' },
});
