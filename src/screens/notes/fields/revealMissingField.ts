// Leads to the first field that still has to be answered: it comes into view and takes the focus. The fields are found by the
// names under which people are told of them.
import { Alert, type ScrollView } from 'react-native';
import { REQUIRED_FIELDS_TITLE, requiredFieldsMessage } from './requiredFields';

const SECTION = 'expandable-section-';
const CONTROLS = 'input, textarea, [role="radio"], [role="checkbox"]';

export function tellMissingFields(
  names: readonly string[],
  action: 'saving' | 'reviewing',
  onRead: (names: readonly string[]) => void,
): void {
  Alert.alert(REQUIRED_FIELDS_TITLE, requiredFieldsMessage(names, action), [
    { text: 'OK', onPress: () => onRead(names) },
  ]);
}

export function revealMissingField(area: ScrollView | null, names: readonly string[]): void {
  const page: unknown = area?.getScrollableNode();
  if (!(page instanceof HTMLElement)) return;
  const [first] = names
    .flatMap((name) => findControl(page, name) ?? [])
    .toSorted((one, other) =>
      one.compareDocumentPosition(other) & Node.DOCUMENT_POSITION_FOLLOWING ? -1 : 1,
    );
  first?.scrollIntoView?.({ block: 'center' });
  first?.focus({ preventScroll: true });
}

/** A name is that of a section, of a field in one, or of something to tick. */
function findControl(page: HTMLElement, name: string): HTMLElement | undefined {
  const sections = [...page.querySelectorAll<HTMLElement>(`[data-testid^="${SECTION}"]`)];
  const titleOf = ({ dataset }: HTMLElement) => dataset.testid?.slice(SECTION.length) ?? '';
  const section = sections.find((card) => name === titleOf(card) || name.startsWith(`${titleOf(card)} — `));
  const label = section ? name.slice(titleOf(section).length + ' — '.length) || name : name;
  const labelled = [...(section ?? page).querySelectorAll<HTMLElement>('[aria-label]')];
  const place = labelled.find(({ ariaLabel }) => isNamed(label, ariaLabel ?? '')) ?? section;
  if (place?.matches(CONTROLS)) return place;
  // A folded section has only the button that opens it.
  return place?.querySelector<HTMLElement>(CONTROLS) ?? place?.querySelector('[aria-expanded]') ?? undefined;
}

/** What can be ticked is read out with its state. */
const isNamed = (label: string, spoken: string): boolean =>
  `${spoken}, `.toLowerCase().startsWith(`${label}, `.toLowerCase());
