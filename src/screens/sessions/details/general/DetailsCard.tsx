// Who the session is with, for which service and where.
import { StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../../../components/hooks/usePalette';
import { useIsDesktop } from '../../../../components/page/layoutHooks';
import { spacing, typography } from '../../../../ground/theme/themeTokens';
import type { StoredDriveTimeRoute } from '../../../../queries/sessions/driveTime';
import type { Session } from '../../../../services/sessions/list/Session';
import { mileageDisplay, mileageState } from '../../../../shared/sessions/driveTime';
import { sessionServiceName } from '../../../../shared/sessions/sessionServiceName';
import { Card } from './Card';

export interface DetailsCardProps {
  readonly session: Session;
  /** Null for a session that is no drive. */
  readonly route: StoredDriveTimeRoute | null;
}

/**
 * Fills in for a missing first line of a row and for a route start that has neither name nor id.
 */
const NONE = '—';
/**
 * For a place that the route refers to by id but has no name for.
 */
const UNKNOWN_PLACE = 'Location not on this device';

/**
 * Builds one labelled row per fact. The Route row needs a route, and the Telecare row a wide
 * window; on a narrow one GeneralTab has a separate telecare card instead.
 */
export function DetailsCard({ session, route }: DetailsCardProps) {
  const isDesktop = useIsDesktop();
  return (
    <Card style={styles.card}>
      <DetailsRow label="Learner" lines={[session.patientName]} />
      <DetailsRow label="Provider" lines={[session.providerName]} />
      <DetailsRow label="Service" lines={[sessionServiceName(session)]} />
      <DetailsRow label="Location" lines={locationLines(session)} />
      {route ? <DetailsRow label="Route" lines={routeLines(route)} testID="session-route" /> : null}
      {isDesktop ? <DetailsRow label="Telecare" lines={[session.isTelecare ? 'Yes' : 'No']} /> : null}
    </Card>
  );
}

interface DetailsRowProps {
  readonly label: string;
  /** The first one has a sign in its place when it is missing. */
  readonly lines: readonly (string | undefined)[];
  readonly testID?: string;
}

/**
 * Takes the first line as the main value and the others as smaller text below it. A missing or
 * empty first line becomes a dash, so a label doesn't stand without a value, while missing others
 * are dropped without leaving a gap. The text of a further line is also its React key, so those
 * lines have to differ within a row.
 */
function DetailsRow({ label, lines: [first, ...others], testID }: DetailsRowProps) {
  const palette = usePalette();
  return (
    <View testID={testID} style={styles.row}>
      <Text style={[styles.label, { color: palette.textTertiaryStronger }]}>{label}</Text>
      <View style={styles.value}>
        <Text style={[typography.callout, { color: palette.text }]}>{first || NONE}</Text>
        {others.filter(Boolean).map((line) => (
          <Text key={line} numberOfLines={2} style={[typography.subhead, { color: palette.textSecondary }]}>
            {line}
          </Text>
        ))}
      </View>
    </View>
  );
}

function locationLines(session: Session): (string | undefined)[] {
  const { locationName, locationUnavailable, locationStreet, locationCityStateZip } = session;
  // The unavailable flag counts only when the name is null or undefined. An empty name is kept by
  // the ?? and ends up as the dash in DetailsRow, even with the flag set.
  const name = locationName ?? (locationUnavailable ? 'Location unavailable' : undefined);
  return [name, locationStreet, locationCityStateZip];
}

function routeLines(route: StoredDriveTimeRoute): string[] {
  // Each end of the route has three cases: a name, an id without a name, and neither. The last one
  // reads as a dash for the start but as "Not set" for the end, so a drive with only a named start
  // A shows "A → Not set".
  const start = route.startLocationName ?? (route.startLocationId ? UNKNOWN_PLACE : NONE);
  const end = route.endLocationName ?? (route.endLocationId ? UNKNOWN_PLACE : 'Not set');
  const { value, note } = mileageDisplay(
    mileageState(route.mileage, route.mileageSource, route.hasQueuedChange),
  );
  // The filter keeps the dot from standing alone: a value V with a note N gives "V · N", and V
  // without a note just "V". With neither, the line is empty and DetailsRow leaves it out.
  return [`${start} → ${end}`, [value, note].filter(Boolean).join(' · ')];
}

const styles = StyleSheet.create({
  card: { gap: spacing.smd },
  row: { flexDirection: 'row', gap: spacing.md },
  label: { ...typography.subhead, width: 80 },
  value: { flex: 1 },
});
