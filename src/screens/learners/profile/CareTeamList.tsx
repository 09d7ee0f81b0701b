/*
 * Lists the members of a care team, each with an avatar, a name, roles and, for a supervisor, a
 * mark. The entries arrive ready and in order: nothing is sorted or merged here, and the group of
 * an entry decides the avatar's color and where a line is drawn. The rows are returned without a
 * container, so the spacing between them is up to the parent.
 */
import { Fragment } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Avatar } from '../../../components/display/Avatar';
import { usePalette } from '../../../components/hooks/usePalette';
import { spacing, type ThemeColorKey, typography, withAlpha } from '../../../ground/theme/themeTokens';
import { ProfileRowSeparator } from './ContactList';
import type { CareTeamGroup, CareTeamListEntry } from './careTeamEntries';

/**
 * Holds keys of the palette and not colors, so the avatars follow the current theme. The Record
 * type makes a new group fail to compile until it has a color here.
 */
const GROUP_COLORS: Readonly<Record<CareTeamGroup, ThemeColorKey>> = {
  analyst: 'primaryTextStrong',
  technician: 'accentTextStrong',
  other: 'text',
};

/** A line stands between two groups. */
export function CareTeamList({ entries }: { readonly entries: readonly CareTeamListEntry[] }) {
  // Compares each entry with the one before it, so the entries of a group must stand together.
  // Analyst, analyst, technician gives one line, before the third; a group split in two would get
  // extra lines. The Fragment is written out because the short form can't take a key.
  return entries.map((entry, index) => (
    <Fragment key={entry.key}>
      {index > 0 && entries[index - 1]?.group !== entry.group ? <ProfileRowSeparator /> : null}
      <CareTeamRow entry={entry} />
    </Fragment>
  ));
}

function CareTeamRow({ entry }: { readonly entry: CareTeamListEntry }) {
  // A member without roles gets no second line, rather than an empty one that would push the name
  // off center.
  const { key, name, roles, group, supervising } = entry;
  const palette = usePalette();
  return (
    <View testID={`care-team-member-${key}`} style={styles.row}>
      <Avatar name={name} size={36} color={palette[GROUP_COLORS[group]]} />
      <View style={styles.texts}>
        <Text style={[typography.body, { color: palette.text }]}>{name}</Text>
        {roles.length > 0 ? (
          <Text style={[typography.subhead, { color: palette.textSecondary }]}>{roles.join(' · ')}</Text>
        ) : null}
      </View>
      {supervising ? (
        <View
          role="group"
          accessibilityLabel="Supervising BCBA"
          style={[styles.mark, { backgroundColor: withAlpha(palette.primary, 0.12) }]}
        >
          <Text style={[styles.markText, { color: palette.primaryTextStrong }]}>Supervising</Text>
        </View>
      ) : null}
    </View>
  );
}

/**
 * `minWidth: 0` lets long names and roles wrap within the space left, so the mark isn't pushed out
 * of the row.
 */
const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: spacing.smd },
  texts: { flex: 1, minWidth: 0 },
  mark: { paddingHorizontal: spacing.sm, paddingVertical: 3, borderRadius: 10 },
  markText: { ...typography.caption1, fontWeight: '600' },
});
