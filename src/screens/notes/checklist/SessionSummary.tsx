// The checklist of what was done in a session that is not a direct treatment. What stands under an item shows once the
// item is ticked.
import { Fragment } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { InlineAddRow } from '../../../components/buttons/InlineAddRow';
import { usePalette } from '../../../components/hooks/usePalette';
import { XCircleIcon } from '../../../components/icons/statusIcons';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { hasListChildren } from '../../../services/notes/narrative/checklistSentences';
import type { NoteChecklistItem } from '../../../services/notes/narrative/noteFormTypes';
import { NoteTextBox } from '../controls/NoteTextBox';
import { CheckboxRow } from '../form/CheckboxRow';
import { RowIconButton } from '../form/RowIconButton';
import { useShownNote } from '../model/NoteContext';
import {
  ADDITIONAL_ACTIVITY,
  removeListEntry,
  toggleActivity,
  toggleItem,
  toggleListEntry,
  typeItemDetail,
} from './checklistEdits';

/**
 * Keyed by the `source` of an automatic entry. An entry without a source gets no caption.
 */
const SOURCE_CAPTIONS = {
  own: 'You collected this today',
  overlapping: 'Another provider collected this during this session',
} as const;

export function SessionSummary() {
  // `state` is what gets drawn, `note` takes the changes. The handlers hand `note.edit` a function
  // and start from its `current`, not from the lists of this render, so a change does not rest on
  // a list that was captured earlier.
  const { note, state } = useShownNote();
  const { checklistItems, additionalActivities } = state;
  const palette = usePalette();
  // One element can stand in several places, as React elements are mere descriptions. The last
  // divider is drawn even when both lists are empty, to set off the row for additional activities.
  const divider = <View style={[styles.divider, { backgroundColor: palette.separator }]} />;
  return (
    <View>
      {checklistItems.length === 0 ? (
        <Text style={[typography.subhead, { color: palette.textSecondary }]}>
          Session summary activities will appear here based on session data.
        </Text>
      ) : null}
      {checklistItems.map((item, index) => (
        <Fragment key={item.id}>
          {index > 0 ? divider : null}
          <ChecklistItem item={item} />
        </Fragment>
      ))}
      {additionalActivities.length > 0 ? divider : null}
      {additionalActivities.map(({ id, label, checked }) => (
        <CheckboxRow
          key={id}
          label={label}
          checked={checked}
          onToggle={() =>
            note.edit((current) => ({
              additionalActivities: toggleActivity(current.additionalActivities, id),
            }))
          }
        >
          <RowIconButton
            icon={XCircleIcon}
            label="Remove"
            entry={label}
            onPress={() =>
              note.edit((current) => ({
                additionalActivities: current.additionalActivities.filter((activity) => activity.id !== id),
              }))
            }
          />
        </CheckboxRow>
      ))}
      {divider}
      <EntryRow
        parentId={ADDITIONAL_ACTIVITY}
        label="Additional activity"
        placeholder="Additional activity"
      />
    </View>
  );
}

interface ChecklistItemProps {
  readonly item: NoteChecklistItem;
  /**
   * Counts the levels above the item: 0 for a top item, 1 for its children and entries. The text
   * box and the "Other" row are indented by depth times spacing.lg.
   */
  readonly depth?: number;
}

/**
 * Draws itself again for each child, one level deeper. Unticking hides what stands under the item
 * but leaves it in the state, as toggleItem flips nothing but `checked`; ticking the item again
 * brings back its text and entries.
 */
function ChecklistItem({ item, depth = 0 }: ChecklistItemProps) {
  const { note } = useShownNote();
  const { id, label, checked, children = [] } = item;
  // Entries take the place of the text box: an item with `hasTextInput` shows the box as long as
  // this is false.
  const hasEntries = hasListChildren(item);
  // An item without children offers "Other" once it has entries; until then its text box serves.
  // So 'sup-1', which has both a box and an "Other" placeholder, starts with the box, while
  // 'sup-10', which has children, offers the row as soon as it is ticked.
  const offersOther = item.hasOtherButton && (hasEntries || children.length > 0);
  return (
    <View>
      <CheckboxRow
        label={label}
        checked={checked}
        depth={depth}
        onToggle={() => note.edit((current) => ({ checklistItems: toggleItem(current.checklistItems, id) }))}
      />
      {checked ? (
        <>
          <AutomaticEntries item={item} depth={depth + 1} />
          {item.hasTextInput && !hasEntries ? <ItemDetail item={item} depth={depth + 1} /> : null}
          {children.map((child) => (
            <ChecklistItem key={child.id} item={child} depth={depth + 1} />
          ))}
          <AddedEntries item={item} depth={depth + 1} />
          {offersOther ? (
            <View style={{ paddingLeft: (depth + 1) * spacing.lg }}>
              <EntryRow parentId={id} label="Other" placeholder={item.otherButtonPlaceholder ?? 'Other'} />
            </View>
          ) : null}
        </>
      ) : null}
    </View>
  );
}

/**
 * `Required` makes the caller pass the depth, since there is no default here. An item whose list
 * was never filled in draws nothing.
 */
function AutomaticEntries({ item, depth }: Required<ChecklistItemProps>) {
  const toggle = useEntryToggle(item.id);
  return (item.autoPopulatedChildren ?? []).map(({ id, label, checked, source }) => (
    <CheckboxRow
      key={id}
      label={label}
      checked={checked}
      caption={source && SOURCE_CAPTIONS[source]}
      depth={depth}
      onToggle={() => toggle(id)}
    />
  ));
}

/**
 * These entries can be removed as well as unticked. The automatic ones above get no remove button,
 * so unticking is the way to leave one out.
 */
function AddedEntries({ item, depth }: Required<ChecklistItemProps>) {
  const { note } = useShownNote();
  const toggle = useEntryToggle(item.id);
  const remove = (id: string) =>
    note.edit((current) => ({ checklistItems: removeListEntry(current.checklistItems, item.id, id) }));
  return (item.userAddedChildren ?? []).map(({ id, label, checked }) => (
    <CheckboxRow key={id} label={label} checked={checked} depth={depth} onToggle={() => toggle(id)}>
      <RowIconButton icon={XCircleIcon} label="Remove" entry={label} onPress={() => remove(id)} />
    </CheckboxRow>
  ));
}

/**
 * Serves both kinds of entries, because toggleListEntry looks for the id in both lists of the
 * item. It reads the context and is therefore a hook: call it at the top of a component, not
 * inside the map over the entries.
 */
function useEntryToggle(itemId: string): (entryId: string) => void {
  const { note } = useShownNote();
  return (entryId) =>
    note.edit((current) => ({ checklistItems: toggleListEntry(current.checklistItems, itemId, entryId) }));
}

/**
 * The text is stored on the item itself, so the box is controlled by the note and shows an empty
 * string until something has been typed.
 */
function ItemDetail({ item, depth }: Required<ChecklistItemProps>) {
  const { note } = useShownNote();
  return (
    <View style={[styles.detail, { paddingLeft: depth * spacing.lg }]}>
      <NoteTextBox
        value={item.textValue ?? ''}
        onChangeText={(text) =>
          note.edit((current) => ({ checklistItems: typeItemDetail(current.checklistItems, item.id, text) }))
        }
        placeholder={item.textInputPlaceholder ?? 'Add detail…'}
        accessibilityLabel={`${item.label} detail`}
      />
    </View>
  );
}

interface EntryRowProps {
  /**
   * Id of the item that the new entry goes under, or ADDITIONAL_ACTIVITY for the list at the end.
   * It also tells the rows apart, so two rows on screen must not share it.
   */
  readonly parentId: string;
  readonly label: string;
  readonly placeholder: string;
}

/** One row is open at a time. */
function EntryRow({ parentId, label, placeholder }: EntryRowProps) {
  const { note, state } = useShownNote();
  // The note holds a single entry in the making, and a row is open if that entry bears its parent
  // id. With 'sup-8' in it, the row under 'sup-8' shows the text and the others are closed with an
  // empty one. Opening a second row puts a new entry in its place, which closes the first.
  const { inlineEntry } = state;
  const isActive = inlineEntry?.parentId === parentId;
  return (
    <InlineAddRow
      isActive={isActive}
      text={isActive ? inlineEntry.text : ''}
      label={label}
      placeholder={placeholder}
      onOpen={() => note.show({ inlineEntry: { parentId, text: '' } })}
      onChangeText={(text) => note.edit({ inlineEntry: { parentId, text } })}
      onSubmit={note.commitInlineEntry}
    />
  );
}

const styles = StyleSheet.create({
  divider: { height: StyleSheet.hairlineWidth },
  detail: { paddingBottom: spacing.sm },
});
