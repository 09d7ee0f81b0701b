/*
 * Shows one saved guidance note with its title, author, date and text, leaving out the lines for
 * which there is nothing to show. The card decides through `hasMenu` whether a menu for editing
 * and deleting lies over the top right corner. A choice there goes back to the card's owner
 * together with the whole note; nothing is changed here.
 */
import { StyleSheet, Text, View } from 'react-native';
import { ActionMenu, type ActionMenuAction } from '../../../components/buttons/ActionMenu';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { spacing, tapTarget, typography } from '../../../ground/theme/themeTokens';
import type { CareTeamNote } from '../../../queries/learners/careTeamNotes';
import { formatDateAtTime } from '../../../shared/time/dates';

export interface GuidanceEntryProps {
  readonly note: CareTeamNote;
  /**
   * Also makes the entry keep room on its right side, so that long text doesn't run under the menu
   * button.
   */
  readonly hasMenu: boolean;
  readonly onEdit: (note: CareTeamNote) => void;
  readonly onDelete: (note: CareTeamNote) => void;
}

/**
 * The ids are what the menu's `onSelect` gets back.
 */
const ACTIONS: readonly ActionMenuAction[] = [
  { id: 'edit', title: 'Edit', image: 'pencil' },
  { id: 'delete', title: 'Delete', image: 'trash', destructive: true },
];

export function GuidanceEntry(props: GuidanceEntryProps) {
  const { note, hasMenu } = props;
  const palette = usePalette();
  // Empty parts are filtered out before joining, so no stray comma is left. Name 'Kim' with roles
  // 'BCBA' and 'Supervisor' gives 'Kim, BCBA · Supervisor'; without roles it is just 'Kim', and
  // with neither the line is dropped.
  const attribution = [note.authorName, note.authorRoles.join(' · ')].filter(Boolean).join(', ');
  // The creation date steps in when the update date can't be formatted, under the same 'Last
  // updated' label. Without either there is no line.
  const updated = formatDateAtTime(note.updatedAt) ?? formatDateAtTime(note.createdAt);
  const small = [typography.caption1, { color: palette.textSecondary }];
  return (
    <View
      testID={`care-team-note-${note.id}`}
      style={[styles.entry, { borderColor: palette.separator }, hasMenu && styles.besideMenu]}
    >
      {hasMenu ? <GuidanceEntryMenu {...props} /> : null}
      {note.title ? <Text style={[typography.headline, { color: palette.text }]}>{note.title}</Text> : null}
      {attribution ? <Text style={small}>{attribution}</Text> : null}
      {updated ? <Text style={small}>{`Last updated ${updated}`}</Text> : null}
      <Text style={[typography.body, styles.text, { color: palette.text }]}>{note.noteText}</Text>
    </View>
  );
}

/**
 * Every id other than 'edit' leads to `onDelete`, so a third action needs a branch of its own. The
 * trigger is a plain View and therefore carries the button role and the label itself.
 */
function GuidanceEntryMenu({ note, onEdit, onDelete }: GuidanceEntryProps) {
  const palette = usePalette();
  return (
    <View style={styles.menu}>
      <ActionMenu actions={ACTIONS} onSelect={(id) => (id === 'edit' ? onEdit(note) : onDelete(note))}>
        <View
          accessible
          accessibilityRole="button"
          accessibilityLabel={`More options for ${note.title ?? 'this guidance'}`}
          aria-haspopup="menu"
          style={[tapTarget, styles.menuButton]}
        >
          <Icon name="ellipsis-horizontal" size={18} color={palette.textSecondary} />
        </View>
      </ActionMenu>
    </View>
  );
}

/**
 * `menu` is taken out of the layout by its absolute position, which is why `besideMenu` has to
 * reserve the space for it.
 */
const styles = StyleSheet.create({
  entry: { gap: 2, padding: spacing.smd, borderWidth: 1, borderRadius: 12 },
  besideMenu: { paddingRight: spacing.xxl },
  text: { marginTop: spacing.sm },
  menu: { position: 'absolute', top: spacing.smd, right: spacing.smd, zIndex: 1 },
  menuButton: { cursor: 'pointer' },
});
