// The supervisor's newest comment on the target, among the instructions.
import { useEffect, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { spacing, typography } from '../../../ground/theme/themeTokens';

export interface BcbaCommentCardProps {
  readonly note: {
    readonly noteText: string;
    /** As shown. */
    readonly date: string;
    /**
     * When empty, its line is left out.
     */
    readonly performerName: string;
  };
  /**
   * Includes the comment on the card: at 1 there is nothing more to see and no link, at 3 the link
   * reads "View all 3 comments".
   */
  readonly totalCount: number;
  readonly onOpenAll: () => void;
  /** Called once, when the card is first shown. */
  readonly onDisplayed: () => void;
  /**
   * Also the stem for the ids of the two buttons, which add "-toggle" and "-more"; changing it
   * changes all three.
   */
  readonly testID: string;
}

/**
 * Used both as the visible heading and as the toggle's spoken label, so that the two can't drift
 * apart.
 */
const BADGE = 'COMMENT FROM YOUR BCBA';

/**
 * Only the header toggles the card. The comment lies outside it, so selecting its text doesn't
 * collapse anything, and collapsing hides the name, the text and the link together.
 */
export function BcbaCommentCard({ note, totalCount, onOpenAll, onDisplayed, testID }: BcbaCommentCardProps) {
  const palette = usePalette();
  // Belongs to the mounted card, not to the note: if another note arrives in the same card, it
  // stays collapsed or expanded as it was.
  const [isExpanded, setIsExpanded] = useState(true);
  const tellDisplayed = useEventCallback(onDisplayed);
  // The effect depends on the wrapped callback and not on `onDisplayed`, which may be a new
  // function at each render. That it runs once rests on useEventCallback returning the same
  // function each time.
  useEffect(() => tellDisplayed(), [tellDisplayed]);
  return (
    <View testID={testID} style={[styles.card, { backgroundColor: palette.accentBackgroundSoft }]}>
      <Touchable
        accessibilityRole="button"
        accessibilityLabel={BADGE}
        accessibilityHint={`Tap to ${isExpanded ? 'collapse' : 'expand'} the comment`}
        accessibilityState={{ expanded: isExpanded }}
        testID={`${testID}-toggle`}
        onPress={() => setIsExpanded(!isExpanded)}
        style={styles.header}
      >
        <Text style={[styles.badge, { color: palette.accentTextStrong }]}>{BADGE}</Text>
        <Text style={[typography.caption1, { color: palette.textSecondary }]}>{note.date}</Text>
        <Icon name={isExpanded ? 'chevron-up' : 'chevron-down'} size={16} color={palette.accentTextStrong} />
      </Touchable>
      {isExpanded ? (
        <>
          {note.performerName ? (
            <Text style={[typography.footnote, { color: palette.textSecondary }]}>{note.performerName}</Text>
          ) : null}
          <Text selectable style={[typography.subhead, { color: palette.text }]}>
            {note.noteText}
          </Text>
          {totalCount > 1 ? (
            <Touchable
              accessibilityRole="button"
              accessibilityLabel={`View all ${totalCount} BCBA comments`}
              testID={`${testID}-more`}
              hitSlop={spacing.sm}
              onPress={onOpenAll}
              style={styles.more}
            >
              <Text style={[typography.callout, { color: palette.accentTextStrong }]}>
                {`View all ${totalCount} comments`}
              </Text>
            </Touchable>
          ) : null}
        </>
      ) : null}
    </View>
  );
}

/**
 * The badge takes the free width and so pushes date and chevron to the right edge. `more` is
 * aligned to the start because a column stretches its children: the press area would otherwise
 * span the card.
 */
const styles = StyleSheet.create({
  card: { gap: spacing.xs, padding: spacing.smd, borderRadius: 14 },
  header: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm, minHeight: 28 },
  badge: { ...typography.caption1, flex: 1, fontWeight: '700' },
  more: { alignSelf: 'flex-start' },
});
