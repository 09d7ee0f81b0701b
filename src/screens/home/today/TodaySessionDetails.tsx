// What the card says about its session: how it stands in time, with whom and where, and the way to open it.
import { isToday, parseISO } from 'date-fns';
import { useMemo } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { useNarrowColumnStyle } from '../../../components/page/layoutHooks';
import { setAriaDescription } from '../../../components/page/setAriaDescription';
import { formatDayAndTime, formatTime } from '../../../ground/dates/formatDates';
import { borderRadius, spacing, typography } from '../../../ground/theme/themeTokens';
import type { Session } from '../../../services/sessions/list/Session';
import { sessionServiceName } from '../../../shared/sessions/sessionServiceName';
import { useDataCollectionStore } from '../../../stores/observations/useDataCollectionStore';
import type { SessionTab } from '../todos/HomeTodoGroup';
import { useOverlappingProviders } from '../useOverlappingProviders';
import { collectionProgress } from './collectionProgress';
import { formatCountdown, formatElapsed } from './todayTexts';

/**
 * Lays out the session that the card has picked, in one of two forms chosen by the state. A
 * running session shows the time since its start, the progress of its data collection and a button
 * to resume it; one that is up next shows a countdown, its place and a button that opens the
 * general tab. The caller passes in the present time, so the countdown and the elapsed time move
 * on only when it renders again with a new one.
 */
interface DetailsProps {
  readonly session: Session;
  readonly state: 'in-progress' | 'up-next';
  readonly now: Date;
}

interface TodaySessionDetailsProps extends DetailsProps {
  readonly onOpenSession: (id: string, tab?: SessionTab) => void;
}

export function TodaySessionDetails({ session, state, now, onOpenSession }: TodaySessionDetailsProps) {
  const palette = usePalette();
  const narrowColumn = useNarrowColumnStyle();
  const isRunning = state === 'in-progress';
  return (
    <View testID={`home-session-card-${state}`} style={styles.details}>
      <StateLine session={session} state={state} now={now} />
      <Text style={[typography.title3, { color: palette.text }]}>{session.patientName}</Text>
      <Text style={[typography.subhead, { color: palette.textSecondary }]}>
        {`${sessionServiceName(session)} · ${timesOf(session, isRunning)}`}
      </Text>
      <OtherProviders session={session} />
      {isRunning ? <Progress sessionId={session.id} /> : <Place session={session} />}
      <Touchable
        testID="home-session-card-cta"
        accessibilityRole="button"
        onPress={() => onOpenSession(session.id, isRunning ? undefined : 'general')}
        style={[styles.button, { backgroundColor: palette.primaryFillStrong }, narrowColumn]}
      >
        <Text style={styles.buttonText}>{isRunning ? 'Resume session' : 'View session'}</Text>
      </Touchable>
    </View>
  );
}

/**
 * A running session gives its start alone, the actual one before the planned one, and adds the day
 * when that start is not today, as with a session left running overnight. Otherwise the planned
 * times are given; without an end the dash is dropped too.
 */
function timesOf({ startDate, endDate, actualStartTime }: Session, isRunning: boolean): string {
  const start = actualStartTime ?? startDate;
  if (isRunning) return `Started ${isToday(parseISO(start)) ? formatTime(start) : formatDayAndTime(start)}`;
  return `${formatTime(startDate)}${endDate ? ` – ${formatTime(endDate)}` : ''}`;
}

function StateLine({ session, state, now }: DetailsProps) {
  const palette = usePalette();
  // The state decides here, not the clock: a session past its planned start can still be up next.
  // With a start at 9:00 and the time at 9:10 its countdown reads "10 min late".
  if (state === 'up-next') {
    return (
      <View style={styles.stateLine}>
        <Text style={[styles.state, { color: palette.primaryTextStrong }]}>UP NEXT</Text>
        <Text style={[typography.footnote, { color: palette.textSecondary }]}>
          {formatCountdown(parseISO(session.startDate), now)}
        </Text>
      </View>
    );
  }
  // Counts from the actual start, and from the planned one only where no actual start is recorded.
  // A start still ahead of now shows as 0:00:00.
  return (
    <View style={styles.stateLine}>
      <View style={[styles.dot, { backgroundColor: palette.success }]} />
      <Text style={[styles.state, { color: palette.successTextOnTint }]}>IN PROGRESS</Text>
      <Text ref={hintElapsed} style={[styles.elapsed, { color: palette.text }]}>
        {formatElapsed(parseISO(session.actualStartTime ?? session.startDate), now)}
      </Text>
    </View>
  );
}

/**
 * Kept outside the component so that the ref is the same function on each render. React detaches
 * and attaches a ref again when its function changes, which here would happen with every tick of
 * the clock.
 */
const hintElapsed = (node: Text | null) => setAriaDescription(node, 'Elapsed time');

function OtherProviders({ session }: { readonly session: Session }) {
  // The hook takes a list, so the one session is wrapped. The memo keeps the same array from tick
  // to tick; without it the hook would get a new list each second while a session runs.
  const providers = useOverlappingProviders(useMemo(() => [session], [session]));
  const names = providers.get(session.id) ?? [];
  return names.length > 0 ? <Fact icon="person-outline" text={`BT: ${names.join(', ')}`} /> : null;
}

function Progress({ sessionId }: { readonly sessionId: string }) {
  // The store's items belong to the assignment it names. If that is another session, its progress
  // must not appear under this one, so the result is null and the line is left out. The selector
  // gives a text or null, which compare by value, so new items that lead to the same text count as
  // no change.
  const progress = useDataCollectionStore(({ encounterAssignmentId, listItems }) =>
    encounterAssignmentId === sessionId ? collectionProgress(listItems) : null,
  );
  return progress ? (
    <Fact testID="home-session-card-progress" icon="checkmark-circle-outline" text={progress} />
  ) : null;
}

function Place({ session }: { readonly session: Session }) {
  const { isTelecare, locationName, locationStreet, locationCityStateZip } = session;
  // Missing parts are dropped before each join, so no stray comma or dot is left: a name "A"
  // without a street but with a city "B" gives "A · B".
  const address = [locationStreet, locationCityStateZip].filter(Boolean).join(', ');
  const place = [locationName, address].filter(Boolean).join(' · ');
  // A telecare session shows no place, even if its record holds an address.
  return isTelecare || !place ? null : <Fact icon="location-outline" text={place} />;
}

interface FactProps {
  readonly icon: string;
  readonly text: string;
  readonly testID?: string;
}

function Fact({ icon, text, testID }: FactProps) {
  const palette = usePalette();
  return (
    <View testID={testID} style={styles.fact}>
      <Icon name={icon} size={16} color={palette.textTertiaryStrong} />
      <Text style={[typography.subhead, styles.factText, { color: palette.textSecondary }]}>{text}</Text>
    </View>
  );
}

/**
 * Digits of equal width keep the elapsed time, which the auto margin pushes to the right edge,
 * from jittering as its seconds change.
 */
const styles = StyleSheet.create({
  details: { gap: spacing.xs, padding: spacing.md },
  stateLine: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  state: { ...typography.caption1, fontWeight: '700', letterSpacing: 0.6 },
  dot: { width: 8, height: 8, borderRadius: 4 },
  elapsed: { ...typography.headline, marginLeft: 'auto', fontVariant: ['tabular-nums'] },
  fact: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  factText: { flex: 1, minWidth: 0 },
  button: {
    alignItems: 'center',
    justifyContent: 'center',
    minHeight: 48,
    marginTop: spacing.sm,
    borderRadius: borderRadius.smd,
  },
  buttonText: { ...typography.headline, color: '#FFFFFF' },
});
