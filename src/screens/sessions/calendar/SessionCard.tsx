// One session in a list of a day: when, whose, where, and how it stands.
import { type StyleProp, StyleSheet, Text, type TextStyle, View, type ViewStyle } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { Spinner } from '../../../components/display/Spinner';
import { Icon } from '../../../components/icons/Icon';
import {
  getSessionStatusColor,
  getSessionStatusLabel,
  getSessionStatusOpacity,
} from '../../../components/icons/sessionStatusDisplay';
import { SessionStatusIcon } from '../../../components/icons/statusIcons';
import { formatTime } from '../../../ground/dates/formatDates';
import { lightTheme, spacing, type ThemePalette, typography } from '../../../ground/theme/themeTokens';
import type { Session } from '../../../services/sessions/list/Session';
import {
  applyDeclinedOverride,
  hasSessionStarted,
  isAwaitingValidation,
} from '../../../services/sessions/status/sessionStatusRules';
import { sessionServiceName } from '../../../shared/sessions/sessionServiceName';
import type { SessionStatus } from '../../../shared/sessions/sessionStatusTypes';
import { type NameMode, sessionDisplayName } from './sessionDisplayName';

export interface SessionCardProps {
  readonly session: Session;
  readonly onPress: () => void;
  readonly nameMode?: NameMode;
  readonly theme?: ThemePalette;
  readonly style?: StyleProp<ViewStyle>;
}

/** These icons fill their square. */
const LARGE_ICONS: ReadonlySet<SessionStatus> = new Set(['scheduled', 'in-progress', 'declined', 'canceled']);

/**
 * Everything shown is worked out before the JSX: the status first, then the texts and flags of
 * describeSession, which need that status. The optional style comes last in the card's style list,
 * so a caller can override its margins and background. With no theme given the card is light,
 * whatever the app's colour scheme.
 */
export function SessionCard({
  session,
  onPress,
  nameMode = 'patient',
  theme = lightTheme,
  style,
}: SessionCardProps) {
  // Colour, icon, opacity, hint and strike-through all follow this one status, so the parts of a
  // card can't disagree. Reading session.status for one of them would bypass the override.
  const status = applyDeclinedOverride(session);
  const card = describeSession(session, status, nameMode);
  const color = getSessionStatusColor(status);
  // False unless the session is canceled, and React Native skips false in a style list. When set,
  // it brings its own colour as well as the line.
  const struck = status === 'canceled' && [styles.struck, { color: theme.textTertiaryStrong }];
  // struck has to stay last, since later styles win: on a canceled card the name, the detail and
  // both times lose their own colours to the one in struck.
  const textIn = (textColor: string): StyleProp<TextStyle> => [{ color: textColor }, struck];
  return (
    <Touchable
      testID="session-card"
      accessibilityRole="button"
      accessibilityLabel={card.label}
      accessibilityHint={getSessionStatusLabel(status)}
      onPress={onPress}
      style={[styles.card, { backgroundColor: theme.surface }, style]}
    >
      <View style={[styles.stripe, { backgroundColor: color }]} />
      <View style={[styles.icon, { opacity: getSessionStatusOpacity(status) }]}>
        {card.isWaiting ? (
          <Spinner size="small" color={color} style={styles.spinner} />
        ) : (
          <SessionStatusIcon status={status} size={LARGE_ICONS.has(status) ? 12 : 15} color={color} />
        )}
      </View>
      <View style={styles.times}>
        <Text style={[styles.time, styles.start, textIn(theme.textSecondary)]}>{card.start}</Text>
        {card.end ? <Text style={[styles.time, textIn(theme.textTertiaryStrong)]}>{card.end}</Text> : null}
      </View>
      <View style={styles.information}>
        <Text style={[typography.headline, textIn(theme.text)]}>{card.name}</Text>
        <Text style={[typography.caption1, textIn(theme.textSecondary)]}>{card.detail}</Text>
      </View>
      {card.isPlaceMissing ? (
        <Icon
          testID="session-card-missing-evv-location"
          name="location-outline"
          size={15}
          color={theme.warning}
          style={styles.mark}
        />
      ) : null}
    </Touchable>
  );
}

/**
 * Gathers the visible texts and the spoken label in one place, so that both use the same name and
 * times.
 */
function describeSession(session: Session, status: SessionStatus, nameMode: NameMode) {
  const start = formatTime(session.startDate);
  // Without an end the card leaves out its second time, and the label holds the start alone
  // instead of "start to end".
  const end = session.endDate ? formatTime(session.endDate) : null;
  const name = sessionDisplayName(session, nameMode);
  const isWaiting = isAwaitingValidation(status, session.validationStatus);
  // Three conditions must hold together: the session is marked for EVV with a real true, it has
  // started judging by its stored status and actual start, and no start latitude was kept. The
  // loose == null catches both null and undefined but lets 0 pass, which is a valid latitude.
  const isPlaceMissing =
    session.isEvvSession === true &&
    hasSessionStarted(session.status, session.actualStartTime) &&
    session.startLatitude == null;
  // A mark that doesn't apply is false here and is dropped by the filter when the label is joined.
  const marks = [isWaiting && 'waiting for validation', isPlaceMissing && 'EVV location was not recorded'];
  const who = nameMode === 'provider' ? `Session with provider ${name}` : `Session for ${name}`;
  // Empty parts are filtered out before joining, so no stray separator is left. With the name Ann,
  // times 9:00 and 10:00 and a session awaiting validation, the label reads "Session for Ann, 9:00
  // to 10:00, waiting for validation". A session without a location has only the service name as
  // its detail, with no slash.
  return {
    start,
    end,
    name,
    detail: [sessionServiceName(session), session.locationName].filter(Boolean).join(' / '),
    isWaiting,
    isPlaceMissing,
    label: [who, end ? `${start} to ${end}` : start, ...marks].filter(Boolean).join(', '),
  };
}

/**
 * The hidden overflow cuts the stripe to the card's rounded corners. The information column takes
 * the width left by the fixed columns, and its minWidth of 0 lets long names wrap instead of
 * pushing the location mark out.
 */
const styles = StyleSheet.create({
  card: {
    flexDirection: 'row',
    alignItems: 'center',
    minHeight: 60,
    marginVertical: 3,
    marginHorizontal: spacing.md,
    borderRadius: 12,
    overflow: 'hidden',
  },
  stripe: { alignSelf: 'stretch', width: 3 },
  icon: { width: 36, alignItems: 'center' },
  spinner: { transform: [{ scale: 0.8 }] },
  times: { width: 84 },
  time: { fontSize: 13, lineHeight: 18 },
  start: { fontWeight: '600' },
  information: { flex: 1, minWidth: 0, paddingVertical: spacing.sm, paddingRight: spacing.smd },
  mark: { marginRight: spacing.smd },
  struck: { textDecorationLine: 'line-through' },
});
