// What BCBAs want everyone on the learner's care team to know, and the form in which they write it.
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { Spinner } from '../../../components/display/Spinner';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { ReadFailure } from '../../../components/lists/ReadFailure';
import { spacing, typography, withAlpha } from '../../../ground/theme/themeTokens';
import type { CareTeamNote } from '../../../queries/learners/careTeamNotes';
import { ProfileSectionCard } from '../profile/ProfileSectionCard';
import { GuidanceEntry } from './GuidanceEntry';
import { GuidanceForm } from './GuidanceForm';
import { type GuidanceDraft, isOwnCareTeamNote } from './guidanceDraft';

/**
 * The card keeps no state of its own: the draft, the saving flag and the notes come in as props,
 * and every change goes out through a callback.
 */
export interface BcbaGuidanceCardProps {
  /** Null when they couldn't be read, absent until they are. */
  readonly notes: readonly CareTeamNote[] | null | undefined;
  /** What the learner is called. */
  readonly knownAs: string;
  /**
   * Governs the add buttons and the entry menus, but not the form, which shows whenever there is a
   * draft.
   */
  readonly canAdd: boolean;
  /**
   * Compared with a note's author to decide which entries get a menu.
   */
  readonly currentContactId: string | null;
  /**
   * At most one form is open. While it is, the add button and all entry menus are hidden, so a
   * second draft can't replace the first.
   */
  readonly draft: GuidanceDraft | null;
  readonly isSaving: boolean;
  readonly onAdd: () => void;
  readonly onEdit: (note: CareTeamNote) => void;
  readonly onDelete: (note: CareTeamNote) => void;
  readonly onDraftChange: (draft: GuidanceDraft) => void;
  readonly onCancel: () => void;
  readonly onSave: () => void;
  readonly onReload: () => Promise<unknown>;
}

/**
 * Notes have three states that must be kept apart: undefined shows the spinner, null shows the
 * failure with a retry, and an empty list shows the empty state. `?.` lets the list parts drop out
 * for the first two.
 */
export function BcbaGuidanceCard(props: BcbaGuidanceCardProps) {
  const { notes, canAdd, currentContactId, draft, onAdd } = props;
  const palette = usePalette();
  // Built once and placed in one of two spots below: in the list where the note with the draft's
  // `noteId` would stand, or else above the list. The key is the request id, so a draft that gets
  // a new one, as when a vanished note is turned into a new one, starts with a freshly mounted
  // form.
  const form = draft ? (
    <GuidanceForm
      key={draft.requestId}
      draft={draft}
      isSaving={props.isSaving}
      onChange={props.onDraftChange}
      onCancel={props.onCancel}
      onSave={props.onSave}
    />
  ) : null;
  // True only for an open draft of a new note. Without a draft the left side is undefined, not
  // null, so the empty state still shows; with a new draft the form stands there instead.
  const isNew = draft?.noteId === null;
  // The form of a listed note takes its place; any other stands first, also while the notes can't be read.
  return (
    <ProfileSectionCard
      staysOpen
      title="BCBA Guidance"
      action={
        canAdd && !draft ? (
          <GuidanceAddPill label="+ Add" accessibilityLabel="Add guidance note" onPress={onAdd} />
        ) : null
      }
    >
      {notes === undefined ? <Spinner size="small" color={palette.primary} /> : null}
      {notes === null ? <ReadFailure text="Guidance couldn’t be loaded." onRetry={props.onReload} /> : null}
      {notes?.length === 0 && !isNew ? <NoGuidance {...props} /> : null}
      {notes?.some(({ id }) => id === draft?.noteId) ? null : form}
      {notes?.map((note) =>
        note.id === draft?.noteId ? (
          form
        ) : (
          <GuidanceEntry
            key={note.id}
            note={note}
            hasMenu={canAdd && !draft && isOwnCareTeamNote(note, currentContactId)}
            onEdit={props.onEdit}
            onDelete={props.onDelete}
          />
        ),
      )}
    </ProfileSectionCard>
  );
}

/**
 * Takes the card's props whole. Those who may add are invited to write and get a button; the
 * others are told to check back later.
 */
function NoGuidance({ knownAs, canAdd, onAdd }: BcbaGuidanceCardProps) {
  const palette = usePalette();
  return (
    <View testID="guidance-empty-state" style={styles.empty}>
      <Icon name="document-text-outline" size={32} color={palette.textTertiary} />
      <Text style={[typography.headline, { color: palette.text }]}>No guidance yet</Text>
      <Text style={[styles.emptyText, { color: palette.textSecondary }]}>
        {canAdd
          ? `Share what the care team should know about ${knownAs}, like how they communicate, what works and what to avoid.`
          : `${knownAs}’s BCBA hasn’t added guidance yet. Check back later.`}
      </Text>
      {canAdd ? (
        <GuidanceAddPill label="+ Add guidance" accessibilityLabel="Add guidance" onPress={onAdd} />
      ) : null}
    </View>
  );
}

/**
 * The visible label starts with a plus sign, so the spoken one is given separately.
 */
interface GuidanceAddPillProps {
  readonly label: string;
  readonly accessibilityLabel: string;
  readonly onPress: () => void;
}

/**
 * Used in the card's header and in the empty state. The pill is only 28 high, and `hitSlop` widens
 * the area that reacts to a touch by 8 on each side.
 */
function GuidanceAddPill({ label, accessibilityLabel, onPress }: GuidanceAddPillProps) {
  const palette = usePalette();
  return (
    <Touchable
      accessibilityRole="button"
      accessibilityLabel={accessibilityLabel}
      hitSlop={8}
      onPress={onPress}
      style={[styles.pill, { backgroundColor: withAlpha(palette.primary, 0.12) }]}
    >
      <Text style={[typography.footnote, styles.pillLabel, { color: palette.primaryTextStrong }]}>
        {label}
      </Text>
    </Touchable>
  );
}

/**
 * The pill's radius is half its minimum height, which makes its ends round.
 */
const styles = StyleSheet.create({
  empty: { alignItems: 'center', gap: spacing.sm, paddingVertical: spacing.lg },
  emptyText: { ...typography.body, textAlign: 'center', maxWidth: 420 },
  pill: { minHeight: 28, paddingHorizontal: spacing.smd, borderRadius: 14, justifyContent: 'center' },
  pillLabel: { fontWeight: '600' },
});
