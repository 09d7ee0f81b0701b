// The narrative as it was first submitted, with who signed it, when and where.
import { useMemo } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { LocalFlagMarker } from '../../../components/display/LocalFlagMarker';
import { usePalette } from '../../../components/hooks/usePalette';
import { DATE_TIME_FORMAT } from '../../../config/constants';
import { formatDate } from '../../../ground/dates/formatDates';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import type { SignedSessionNoteSnapshot } from '../../../queries/notes/signedNoteSnapshots';
import { classifyNoteLines } from '../../../services/notes/outline/classifyNoteLines';
import { parseNoteOutlineLoose } from '../../../services/notes/outline/storedNoteOutline';
import { toIsoUtc } from '../../../shared/time/dates';
import { NoteCard } from './NoteCard';
import { PrintedNoteLines } from './PrintedNoteLines';

/**
 * Printed in place of a narrative that is null, undefined or empty, so that the card never has a
 * blank body.
 */
export const NO_NARRATIVE_TEXT = 'No narrative available.';

/**
 * Shows who signed and when above the narrative. The text is classified against the outline that
 * was stored with it, so the lines are formatted by the snapshot's own data and not by the current
 * template.
 */
export function SnapshotCard({ snapshot }: { readonly snapshot: SignedSessionNoteSnapshot }) {
  const { narrativeText, narrativeJson } = snapshot;
  // `||` and not `??`: an empty string must fall back to the replacement text too. The memo hangs
  // on the two values instead of on `snapshot`, so a snapshot that is read again with equal
  // strings isn't classified anew.
  const lines = useMemo(
    () => classifyNoteLines(narrativeText || NO_NARRATIVE_TEXT, parseNoteOutlineLoose(narrativeJson)),
    [narrativeText, narrativeJson],
  );
  return (
    <NoteCard
      title="Original Signed Session Narrative"
      leading={<LocalFlagMarker flag="enablePreserveSignedNotes" />}
    >
      <View>
        {signingFacts(snapshot).map(([label, value]) => (
          <Fact key={label} label={label} value={value} />
        ))}
      </View>
      <PrintedNoteLines lines={lines} />
    </NoteCard>
  );
}

function Fact({ label, value }: { readonly label: string; readonly value: string }) {
  const palette = usePalette();
  return (
    <View style={styles.fact}>
      <Text style={[styles.label, { color: palette.textSecondary }]}>{label}</Text>
      <Text style={[styles.value, { color: palette.text }]}>{value}</Text>
    </View>
  );
}

/**
 * Lists the facts in the order they are shown. A label is also the React key of its row, so no two
 * may be the same.
 */
function signingFacts(snapshot: SignedSessionNoteSnapshot): [label: string, value: string][] {
  const { signedAt, locationCity, locationState, locationZip } = snapshot;
  // A signing time that gives no ISO date is shown as it was stored instead of being dropped.
  const signedOn = toIsoUtc(signedAt);
  // `filter(Boolean)` keeps stray commas out: 'Austin', null and '78701' become 'Austin, 78701'.
  // With all three missing the join gives '', which the last step drops like null.
  const facts: [string, string | null][] = [
    ['Signed by', snapshot.signedByName],
    ['Signed on', signedOn ? formatDate(signedOn, DATE_TIME_FORMAT) : signedAt],
    ['Location', snapshot.locationName],
    ['Address', snapshot.locationStreet],
    ['City / State / ZIP', [locationCity, locationState, locationZip].filter(Boolean).join(', ')],
    ['Start coordinates', coordinates(snapshot.startLatitude, snapshot.startLongitude)],
    ['End coordinates', coordinates(snapshot.endLatitude, snapshot.endLongitude)],
  ];
  return facts.flatMap(([label, value]) => (value ? [[label, value]] : []));
}

/**
 * Compared with null because 0 is a real coordinate: 0 and -30.5 give '0, -30.5'. With one half
 * missing there is no pair to show.
 */
const coordinates = (latitude: number | null, longitude: number | null): string | null =>
  latitude === null || longitude === null ? null : `${latitude}, ${longitude}`;

/**
 * The fixed label width makes the values of all rows begin at the same place, while `flexShrink`
 * lets a long value break within the card.
 */
const styles = StyleSheet.create({
  fact: { flexDirection: 'row', flexWrap: 'wrap', columnGap: spacing.smd, paddingVertical: 2 },
  label: { ...typography.footnote, width: 140 },
  value: { ...typography.subhead, flexShrink: 1 },
});
