// One session on the timeline, as high as it is long.
import { memo } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import {
  getSessionStatusColor,
  getSessionStatusLabel,
  getSessionStatusOpacity,
  readableStatusColor,
} from '../../../components/icons/sessionStatusDisplay';
import { SessionStatusIcon } from '../../../components/icons/statusIcons';
import { useFontScale } from '../../../components/page/layoutHooks';
import { formatTime } from '../../../ground/dates/formatDates';
import { HEADER_MAX_FONT_SCALE } from '../../../ground/theme/layoutConstants';
import { lightTheme, typography, withAlpha } from '../../../ground/theme/themeTokens';
import type { Session } from '../../../services/sessions/list/Session';
import { sessionServiceName } from '../../../shared/sessions/sessionServiceName';
import { type NameMode, sessionDisplayName } from '../calendar/sessionDisplayName';
import { fitSessionBlock } from './fitSessionBlock';
import type { PlacedSession } from './layoutOverlapColumns';

export interface SessionBlockProps {
  /**
   * Its minutes count from the start of the day and are used directly as layout units.
   */
  readonly placed: PlacedSession;
  readonly columnWidth: number;
  readonly compact: boolean;
  readonly nameMode: NameMode;
  readonly onPress: (session: Session) => void;
}

const GAP = 1;
/**
 * 20 / 255, a tint of about 8 percent.
 */
const FILL_OPACITY = 0x14 / 0xff;

/**
 * One minute is one unit high: a session from 9:00 to 9:50 has its top at 540 and a height of 50.
 * The height decides how much text fits, and the text is chosen accordingly.
 */
export const SessionBlock = memo(function SessionBlock(props: SessionBlockProps) {
  const { placed, columnWidth, nameMode, onPress } = props;
  const { session, startMin, endMin, totalCols } = placed;
  // Capped just as the texts below are, so that the fit is worked out for the size in which they
  // are really drawn.
  const fontScale = Math.min(useFontScale(), HEADER_MAX_FONT_SCALE);
  const height = endMin - startMin;
  // Sessions that share the width with others are fitted as compact ones, even when a single day
  // is shown.
  const { form, nameLines, hasDetail } = fitSessionBlock(height, props.compact || totalCols > 1, fontScale);
  const color = getSessionStatusColor(session.status);
  // Taken from the session itself and not from the placed minutes, which set the height. Without
  // an end, the start stands alone.
  const time = `${formatTime(session.startDate)}${session.endDate ? ` – ${formatTime(session.endDate)}` : ''}`;
  // Built once and put into whichever form is chosen below. Beside the icon it may shrink, so that
  // a long name is cut instead of pushing out of the row.
  const name = (
    <Text
      numberOfLines={nameLines}
      maxFontSizeMultiplier={HEADER_MAX_FONT_SCALE}
      style={[form === 'full' ? styles.name : styles.compactName, form === 'inline' && styles.beside]}
    >
      {sessionDisplayName(session, nameMode)}
    </Text>
  );
  const icon = (
    <View style={{ opacity: getSessionStatusOpacity(session.status) }}>
      <SessionStatusIcon status={session.status} size={10} color={color} />
    </View>
  );
  // The tint is a layer of its own over the opaque background of the block. As the background
  // colour itself it would let the hour lines shine through.
  return (
    <Touchable
      accessibilityRole="button"
      accessibilityLabel={
        nameMode === 'provider'
          ? `Session with provider ${session.providerName ?? ''}, ${time}`
          : `Session with ${session.patientName}, ${time}`
      }
      accessibilityHint={getSessionStatusLabel(session.status)}
      onPress={() => onPress(session)}
      style={[styles.block, sidesOf(placed, columnWidth), { top: startMin, height, borderLeftColor: color }]}
    >
      <View style={[StyleSheet.absoluteFill, { backgroundColor: withAlpha(color, FILL_OPACITY) }]} />
      {form === 'full' ? (
        <>
          <View style={styles.row}>
            {icon}
            <Text
              numberOfLines={1}
              maxFontSizeMultiplier={HEADER_MAX_FONT_SCALE}
              style={[typography.caption2, styles.beside, { color: readableStatusColor(color, lightTheme) }]}
            >
              {time}
            </Text>
          </View>
          {name}
        </>
      ) : null}
      {form === 'inline' ? (
        <View style={styles.row}>
          {icon}
          {name}
        </View>
      ) : null}
      {form === 'compact' ? name : null}
      {hasDetail ? (
        <Text numberOfLines={1} maxFontSizeMultiplier={HEADER_MAX_FONT_SCALE} style={styles.detail}>
          {sessionServiceName(session)}
        </Text>
      ) : null}
    </Touchable>
  );
});

/**
 * With a column of 100 and two sessions side by side, each is (100 - 1) / 2 = 49.5 wide. The first
 * has left 1 and right 49.5; the second starts at 1 * 50.5 + 1 = 51.5, where right would be -1 and
 * is raised to the gap of 1. The last one is therefore slightly narrower than the others, but
 * stays inside the column.
 */
function sidesOf({ colIndex, totalCols }: PlacedSession, columnWidth: number) {
  if (totalCols === 1) return { left: GAP, right: GAP };
  const width = (columnWidth - (totalCols - 1) * GAP) / totalCols;
  const left = colIndex * (width + GAP) + GAP;
  return { left, right: Math.max(columnWidth - left - width, GAP) };
}

const styles = StyleSheet.create({
  block: {
    position: 'absolute',
    paddingVertical: 2,
    paddingHorizontal: 4,
    borderLeftWidth: 3,
    borderRadius: 6,
    // Covers the lines of the hours.
    backgroundColor: lightTheme.surface,
    overflow: 'hidden',
  },
  row: { flexDirection: 'row', alignItems: 'center', gap: 3 },
  beside: { flexShrink: 1 },
  name: { ...typography.caption1, marginTop: 1, fontWeight: '600', color: lightTheme.text },
  compactName: { fontSize: 10, lineHeight: 13, fontWeight: '600', color: lightTheme.text },
  detail: { ...typography.caption2, marginTop: 1, color: lightTheme.textSecondary },
});
