// Between the note form and the draft that is kept of it on the device.
import type { AccountKey } from '../../../config/environmentKeys';
import type { DraftChecklistItem, SessionNoteDraft } from '../../../services/notes/drafts/sessionNoteDrafts';
import type {
  CheckedEntry,
  NoteChecklistItem,
  ParticipantEntry,
} from '../../../services/notes/narrative/noteFormTypes';
import {
  BUILT_IN_PARTICIPANT_IDS,
  isContactParticipantId,
} from '../../../services/notes/narrative/participantIds';
import { templateSnapshotFields } from '../../../services/notes/template/templateSnapshot';
import type { NoteAnswers, NoteState } from './NoteState';

/**
 * Both fields are spread into the stored draft, so whatever is added here is written with it.
 */
export interface NoteDraftOwner {
  readonly encounterAssignmentId: string;
  readonly accountKey: AccountKey;
}

/** What a stored draft holds of a form whose contents could not be read; it stays in the draft as it is. */
export interface UnshownAnswers {
  readonly participants: readonly ParticipantEntry[];
  readonly checklistItems: readonly DraftChecklistItem[];
  /** None when the techniques are shown. */
  readonly techniques?: Pick<
    SessionNoteDraft,
    'interventionTechniqueIds' | 'deselectedInterventionTechniqueIds'
  >;
}

/**
 * Compares by id what the draft holds with what the form lists. If the form could list nothing,
 * everything in the draft counts as unshown; the result is handed to `toNoteDraft`, which would
 * otherwise write a draft without it.
 */
export function findUnshownAnswers(draft: SessionNoteDraft, state: NoteState): UnshownAnswers {
  const isShown = new Set([...state.participants, ...state.checklistItems].map(({ id }) => id));
  // Both lists are carried even when undefined. Spread over the new draft, an undefined
  // deselection replaces the empty one computed from a form without techniques; an empty one would
  // later be read as "nothing was deselected" and select everything.
  const { interventionTechniqueIds, deselectedInterventionTechniqueIds } = draft;
  return {
    participants: draft.participantEntries?.filter(({ id }) => !isShown.has(id)) ?? [],
    checklistItems: draft.checklistState?.filter(({ id }) => !isShown.has(id)) ?? [],
    ...(state.techniques.length === 0 && {
      techniques: { interventionTechniqueIds, deselectedInterventionTechniqueIds },
    }),
  };
}

export function toNoteDraft(
  state: NoteState,
  owner: NoteDraftOwner,
  unshown: UnshownAnswers | null = null,
): SessionNoteDraft {
  // Typed rows that were left blank are dropped. Unshown entries are added unfiltered, and since
  // the checked ids are derived from this joined list, they are counted there too.
  const participants = [...state.participants.filter(isNamed), ...(unshown?.participants ?? [])];
  // The order of the spreads matters: the unshown techniques come after the two lists computed
  // from the form and override them. With 'a', 'b', 'c' preselected and 'b', 'c' selected, the
  // deselected list is ['a']. The narrative is written even when empty, so that a cleared text
  // stays cleared, whereas empty preferences, barriers and responses are left out and come back as
  // their defaults.
  return {
    ...owner,
    templateType: state.templateType,
    ...templateSnapshotFields(state.template),
    narrative: state.narrativeText,
    ...(state.mode === 'noteForm' && { isUnfinished: true }),
    interventionTechniqueIds: state.selectedTechniqueIds,
    deselectedInterventionTechniqueIds: state.preselectedTechniqueIds.filter(
      (id) => !state.selectedTechniqueIds.includes(id),
    ),
    ...unshown?.techniques,
    interventionTechniqueEntries: state.addedTechniques.filter(isNamed),
    participantIds: participants.filter(({ checked }) => checked).map(({ id }) => id),
    participantEntries: participants,
    additionalNotes: state.settingEvents,
    checklistState: [...state.checklistItems.map(toDraftItem), ...(unshown?.checklistItems ?? [])],
    additionalActivities: state.additionalActivities,
    lastModified: new Date().toISOString(),
    ...(state.preferences && { preferences: state.preferences }),
    ...(state.barriersAnswer && { barriersAnswer: state.barriersAnswer }),
    ...(state.barriersText && { barriersText: state.barriersText }),
    ...(Object.keys(state.responses).length > 0 && { sectionFieldResponses: state.responses }),
  };
}

const isNamed = ({ name }: ParticipantEntry): boolean => name.trim() !== '';

/**
 * Keeps only what the user did to an item. Its label is not stored, since `mergeChecklist` takes
 * it from the current item; entries the user added are stored whole, as no other source has them.
 * An empty `textValue` is kept, and only undefined is left out.
 */
function toDraftItem(item: NoteChecklistItem): DraftChecklistItem {
  const { id, checked, textValue, children, autoPopulatedChildren, userAddedChildren } = item;
  return {
    id,
    checked,
    ...(textValue !== undefined && { textValue }),
    ...(children && { children: children.map(toDraftItem) }),
    ...(autoPopulatedChildren && { autoPopulatedChildren: autoPopulatedChildren.map(toMark) }),
    ...(userAddedChildren && { userAddedChildren }),
  };
}

const toMark = ({ id, checked }: CheckedEntry) => ({ id, checked });

// --- Back into the form ----------------------------------------------------------------------------

/** What the form would hold without a draft. */
export type FreshAnswers = Pick<NoteAnswers, 'narrativeText' | 'participants' | 'checklistItems'>;

/** The techniques are restored with their catalogue. */
export function restoreAnswers(
  draft: SessionNoteDraft | null,
  fresh: FreshAnswers,
  isConfigurable: boolean,
): Omit<NoteAnswers, 'selectedTechniqueIds' | 'addedTechniques'> {
  // `??` lets an empty string from the draft win over the fresh value. The responses use `||`
  // instead, so that a form that is not configurable and a draft without responses both give an
  // empty object.
  return {
    narrativeText: draft?.narrative ?? fresh.narrativeText,
    settingEvents: draft?.additionalNotes ?? '',
    preferences: draft?.preferences ?? '',
    barriersAnswer: draft?.barriersAnswer ?? null,
    barriersText: draft?.barriersText ?? '',
    responses: (isConfigurable && draft?.sectionFieldResponses) || {},
    participants: mergeParticipants(fresh.participants, draft?.participantEntries),
    checklistItems: mergeChecklist(fresh.checklistItems, draft?.checklistState),
    additionalActivities: draft?.additionalActivities ?? [],
  };
}

/** Techniques that were set up on the targets since the draft was written come selected. */
export function restoreTechniqueIds(
  draft: SessionNoteDraft | null,
  preselected: readonly string[],
): readonly string[] {
  const { deselectedInterventionTechniqueIds: deselected, interventionTechniqueIds: selected } = draft ?? {};
  // An empty list counts too: it says that nothing was deselected. With 'a' deselected and 'a',
  // 'b', 'd' preselected now, the result is 'b' and 'd', even if 'd' is new.
  if (deselected) return preselected.filter((id) => !deselected.includes(id));
  // Drafts without a deselected list name only the selected ids, so a technique added later stays
  // unselected here. An empty selection is taken as no record, and all come selected.
  return selected?.length ? selected.filter((id) => preselected.includes(id)) : preselected;
}

/** Roles and people that are no longer expected at the session go; those typed in stay. The others are named as on record. */
function mergeParticipants(
  defaults: readonly ParticipantEntry[],
  stored: readonly ParticipantEntry[] | undefined,
): readonly ParticipantEntry[] {
  if (!stored) return defaults;
  const isExpected = new Set(defaults.map(({ id }) => id));
  // What is left is neither expected now, nor built in, nor a contact. A contact missing from the
  // defaults is thus dropped, while a person typed in is kept with name and check.
  const others = stored.filter(
    ({ id }) => !isExpected.has(id) && !BUILT_IN_PARTICIPANT_IDS.includes(id) && !isContactParticipantId(id),
  );
  const isChecked = new Map(stored.map(({ id, checked }) => [id, checked]));
  // `??` keeps a stored false. An entry that the draft does not know keeps its default check.
  const expected = defaults.map((entry) => ({ ...entry, checked: isChecked.get(entry.id) ?? entry.checked }));
  return [...expected, ...others];
}

/** The items as they are now, with what was answered in them. */
export function mergeChecklist(
  items: readonly NoteChecklistItem[],
  stored: readonly DraftChecklistItem[] = [],
): readonly NoteChecklistItem[] {
  // The current items set the order and the contents; a stored item without a current counterpart
  // does not appear in the result.
  return items.map((item) => {
    const kept = stored.find(({ id }) => id === item.id);
    if (!kept) return item;
    // Without stored children the map is empty, and each entry below keeps its current check.
    const isChecked = new Map(kept.autoPopulatedChildren?.map(({ id, checked }) => [id, checked]));
    // `listTypedText` has to come after the two spreads before it, because it replaces both the
    // text and the added entries. It applies only when the current item has a non-empty list.
    // Children go through the same merge, and those without stored answers stay as they are.
    return {
      ...item,
      checked: kept.checked,
      ...(kept.textValue !== undefined && { textValue: kept.textValue }),
      ...(kept.userAddedChildren && { userAddedChildren: kept.userAddedChildren }),
      ...(item.autoPopulatedChildren?.length && listTypedText(kept)),
      ...(item.children && { children: mergeChecklist(item.children, kept.children) }),
      ...(item.autoPopulatedChildren && {
        autoPopulatedChildren: item.autoPopulatedChildren.map((entry) => ({
          ...entry,
          checked: isChecked.get(entry.id) ?? entry.checked,
        })),
      }),
    };
  });
}

/** An item shows no text beside a list. What was typed before the day's activity was known becomes an entry of it. */
function listTypedText({ id, textValue, userAddedChildren = [] }: DraftChecklistItem) {
  const label = textValue?.trim();
  // Spreading an empty object changes nothing, so blank text leaves the values set before it.
  if (!label) return {};
  const entry = { id: `${id}-typed`, label, checked: true };
  // The text is emptied in the same step. A draft written after this holds the entry and no text,
  // so restoring it does not add the entry a second time.
  return { textValue: '', userAddedChildren: [...userAddedChildren, entry] };
}
