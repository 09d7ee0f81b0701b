// Which sessions the calendar shows. Choices are a draft until they are applied.

import { useState } from 'react';
import { ScrollView, StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { PrimaryActionButton } from '../../../components/buttons/PrimaryActionButton';
import { Touchable } from '../../../components/buttons/Touchable';
import { SearchField } from '../../../components/fields/SearchField';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { getSessionStatusColor, getSessionStatusIcon } from '../../../components/icons/sessionStatusDisplay';
import { AppModal } from '../../../components/modals/AppModal';
import { SheetLayer } from '../../../components/modals/SheetLayer';
import { useIsDesktop, useModalPanelLayout } from '../../../components/page/layoutHooks';
import { borderRadius, spacing, typography } from '../../../ground/theme/themeTokens';
import type { SessionStatus } from '../../../shared/sessions/sessionStatusTypes';
import { containsText } from '../../../shared/text/displayText';
import { isNamedLike } from '../../../shared/text/personNames';
import type { ListedStudent } from '../../../stores/sessions/SessionsState';
import { FilterCheckboxRow, FilterSection } from './FilterSection';
import { SESSION_STATUS_FILTER_OPTIONS } from './sessionStatusFilterOptions';

/**
 * Places and services are held as the text that is shown, learners by id. The lists serve as sets:
 * neither toggling nor the comparison with the applied choices depends on their order.
 */
export interface FilterChoices {
  readonly statuses: readonly SessionStatus[];
  readonly places: readonly string[];
  readonly services: readonly string[];
  /** Ids. */
  readonly learners: readonly string[];
}

export interface SessionFiltersModalProps {
  readonly visible: boolean;
  readonly onClose: () => void;
  /**
   * Gets the whole draft, with all four kinds. The form does not call onClose after it, so closing
   * on Apply is up to the parent.
   */
  readonly onApply: (choices: FilterChoices) => void;
  /**
   * The draft starts from these, and Apply is disabled while the draft holds the same items.
   */
  readonly applied: FilterChoices;
  readonly availablePlaces: readonly string[];
  readonly availableServices: readonly string[];
  /**
   * Searched by name but chosen by id, so two learners of the same name stay separate choices.
   */
  readonly availableLearners: readonly ListedStudent[];
}

const MAX_HEIGHT = 720;
const NO_CHOICES: FilterChoices = { statuses: [], places: [], services: [], learners: [] };
/**
 * The checks over all kinds walk this list. A kind that is in FilterChoices but not here would
 * count neither for the select-all label nor for enabling Apply.
 */
const KINDS = ['statuses', 'places', 'services', 'learners'] as const;

/**
 * Draws the frame and leaves the choices to FilterForm, whose key is the JSON of the applied
 * choices. When their content changes, React mounts a new form, so the draft starts from the new
 * choices and the search text is cleared. A new object with equal content gives the same key and
 * keeps the draft.
 */
export function SessionFiltersModal(props: SessionFiltersModalProps) {
  const { visible, applied, onClose } = props;
  const isDesktop = useIsDesktop();
  const palette = usePalette();
  // The panel style comes last in the style list of the sheet, so whatever it sets wins over the
  // computed height and the rounded corners.
  const { panel } = useModalPanelLayout();
  const { height } = useWindowDimensions();
  // A share of the window up to a limit: a phone window of 800 gives 680, while a desktop window
  // of 1000 would give 800 and is held at 720.
  const sheetHeight = Math.min(height * (isDesktop ? 0.8 : 0.85), MAX_HEIGHT);
  return (
    <AppModal
      visible={visible}
      transparent
      animationType={isDesktop ? 'fade' : 'slide'}
      onRequestClose={onClose}
      aria-label="Filters"
    >
      <SheetLayer overlayColor={palette.modalOverlay} onDismiss={onClose}>
        <View style={[styles.sheet, { height: sheetHeight, backgroundColor: palette.background }, panel]}>
          <FilterForm key={JSON.stringify(applied)} {...props} />
        </View>
      </SheetLayer>
    </AppModal>
  );
}

/**
 * Owns the draft and the search text. Rows change the draft through FilterList, and the parent
 * hears of it when Apply is pressed; closing hands nothing over.
 */
function FilterForm({ applied, onClose, onApply, ...available }: SessionFiltersModalProps) {
  const palette = usePalette();
  // The initial value is read at mount only, which is why the form has to be mounted anew for
  // other applied choices to reach the draft.
  const [draft, setDraft] = useState(applied);
  const [search, setSearch] = useState('');
  // Looks at the whole draft, so choices that the search hides at the moment count as well.
  const hasChoices = KINDS.some((kind) => draft[kind].length > 0);
  // Taken from the full lists, not from the rows that the search leaves, so "Select all" also
  // chooses what is hidden.
  const everything: FilterChoices = {
    statuses: SESSION_STATUS_FILTER_OPTIONS.map(({ value }) => value),
    places: available.availablePlaces,
    services: available.availableServices,
    learners: available.availableLearners.map(({ id }) => id),
  };
  // One choice is enough for "Deselect all": getting from a few choices to all of them takes two
  // presses, the first to none and the second to all.
  const selectLabel = hasChoices ? 'Deselect all' : 'Select all';
  return (
    <>
      <View
        style={[styles.header, { backgroundColor: palette.surface, borderBottomColor: palette.separator }]}
      >
        <Touchable
          testID="filters-close-button"
          accessibilityRole="button"
          accessibilityLabel="Close filters"
          hitSlop={10}
          onPress={onClose}
        >
          <Icon name="close" size={24} color={palette.text} />
        </Touchable>
        <Text accessibilityRole="header" style={[typography.headline, { color: palette.text }]}>
          Filters
        </Text>
        <Touchable
          testID="filters-select-all-button"
          accessibilityRole="button"
          accessibilityLabel={`${selectLabel} filters`}
          hitSlop={10}
          onPress={() => setDraft(hasChoices ? NO_CHOICES : everything)}
        >
          <Text style={[typography.callout, { color: palette.primaryTextStrong }]}>{selectLabel}</Text>
        </Touchable>
      </View>
      <SearchField
        value={search}
        onChangeText={setSearch}
        placeholder="Search filters"
        accessibilityLabel="Search filters"
        theme={palette}
      />
      <FilterList {...available} search={search} draft={draft} onChange={setDraft} />
      <PrimaryActionButton
        label="Apply"
        disabled={KINDS.every((kind) => haveSameItems(draft[kind], applied[kind]))}
        onPress={() => onApply(draft)}
        style={styles.apply}
      />
    </>
  );
}

interface FilterListProps
  extends Pick<SessionFiltersModalProps, 'availablePlaces' | 'availableServices' | 'availableLearners'> {
  readonly search: string;
  readonly draft: FilterChoices;
  /**
   * Takes a complete new draft, not the one choice that changed.
   */
  readonly onChange: (draft: FilterChoices) => void;
}

/**
 * Narrows the four lists by the search text and makes a section of each. A list without a match
 * loses its section, as FilterSection draws nothing for an empty one. The search affects which
 * rows are shown and leaves the draft as it is.
 */
function FilterList(props: FilterListProps) {
  const { draft, onChange } = props;
  // Trimmed so that a space typed before or after a word does not spoil the match.
  const sought = props.search.trim();
  const isSought = (label: string) => containsText(label, sought);
  const statuses = SESSION_STATUS_FILTER_OPTIONS.filter(({ label }) => isSought(label));
  const services = props.availableServices.filter(isSought);
  const places = props.availablePlaces.filter(isSought);
  const learners = props.availableLearners.filter(({ name }) => isNamedLike([name], sought));
  // Ties a row to the draft. Kind links the value to the element type of the list it goes into, so
  // a value is checked against the kind that it is given with.
  const rowProps = <Kind extends keyof FilterChoices>(kind: Kind, value: FilterChoices[Kind][number]) => {
    // Widened to strings so that the same includes and toggled calls work for statuses and for the
    // other kinds.
    const chosen: readonly string[] = draft[kind];
    return {
      selected: chosen.includes(value),
      // Copies the draft and replaces one list. The first draft is the applied object itself, so
      // changing it in place would alter the choices of the parent.
      onToggle: () => onChange({ ...draft, [kind]: toggled(chosen, value) }),
    };
  };
  // NoMatch is for when all four lists are empty; one remaining row in one of them is enough to
  // keep the list.
  if (statuses.length + services.length + places.length + learners.length === 0) return <NoMatch />;
  return (
    <ScrollView style={styles.list} contentContainerStyle={styles.listContent}>
      <FilterSection
        title="STATUS"
        items={statuses}
        keyOf={({ value }) => value}
        renderRow={({ value, label }) => (
          <FilterCheckboxRow
            label={label}
            iconName={getSessionStatusIcon(value)}
            iconColor={getSessionStatusColor(value)}
            {...rowProps('statuses', value)}
          />
        )}
      />
      <FilterSection
        title="SERVICES"
        items={services}
        keyOf={String}
        renderRow={(name) => <FilterCheckboxRow label={name} {...rowProps('services', name)} />}
      />
      <FilterSection
        title="PLACES"
        items={places}
        keyOf={String}
        renderRow={(name) => <FilterCheckboxRow label={name} {...rowProps('places', name)} />}
      />
      <FilterSection
        title="LEARNERS"
        items={learners}
        keyOf={({ id }) => id}
        renderRow={({ id, name }) => <FilterCheckboxRow label={name} {...rowProps('learners', id)} />}
      />
    </ScrollView>
  );
}

function NoMatch() {
  const palette = usePalette();
  return (
    <View style={[styles.list, styles.noMatch]}>
      <Icon name="search" size={32} color={palette.textTertiary} />
      <Text style={[typography.body, { color: palette.textSecondary }]}>No matching filters</Text>
    </View>
  );
}

/**
 * Takes the item out if it is there, else appends it: "a" turns a, b into b, and a second "a"
 * gives b, a. The result is a new array, so React sees a change.
 */
const toggled = (items: readonly string[], item: string): string[] =>
  items.includes(item) ? items.filter((other) => other !== item) : [...items, item];

/**
 * Ignores order, so switching "a" off and on again, which turns a, b into b, a, disables Apply
 * again. It counts on no item being twice in a list, which toggled keeps up by appending only what
 * is absent.
 */
const haveSameItems = (first: readonly string[], second: readonly string[]): boolean =>
  first.length === second.length && first.every((item) => second.includes(item));

/**
 * The list and the no-match view share the flex of 1, so Apply stays at the bottom of the sheet
 * when a search leaves no rows.
 */
const styles = StyleSheet.create({
  sheet: {
    borderTopLeftRadius: borderRadius.lg,
    borderTopRightRadius: borderRadius.lg,
    overflow: 'hidden',
  },
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    minHeight: 52,
    paddingHorizontal: spacing.md,
    borderBottomWidth: StyleSheet.hairlineWidth,
  },
  list: { flex: 1 },
  listContent: { paddingBottom: spacing.md },
  noMatch: { alignItems: 'center', justifyContent: 'center', gap: spacing.sm },
  apply: { margin: spacing.md },
});
