// What the rows of the pickers are called, and what else tells them apart.
import { namesakeText } from '../../../learners/learnerName';

/** A learner or a location. */
export interface PickerItem {
  readonly id: string;
  readonly firstName?: string | null;
  readonly lastName?: string | null;
  readonly namesakeBirthdate?: string | null;
  /** Of a location; of a learner without a first name. */
  readonly name?: string | null;
  readonly addressLine1?: string | null;
  readonly addressLine2?: string | null;
  readonly city?: string | null;
  readonly state?: string | null;
  readonly postalCode?: string | null;
  /** Items of one group stand next to each other. */
  readonly groupLabel?: string | null;
}

type Text = string | null | undefined;

export function displayName({ firstName, lastName, name }: Omit<PickerItem, 'id'>): string {
  return firstName ? joinPresent(' ', firstName, lastName) : name || lastName || '';
}

/** The street and the town of a place, the birth date of a learner who has a namesake. */
export function detailLines(item: PickerItem): string[] {
  const street = joinPresent(' ', item.addressLine1, item.addressLine2).trim();
  const town = joinPresent(' ', joinPresent(', ', item.city, item.state), item.postalCode).trim();
  return [street, town, namesakeText(item) ?? ''].filter(Boolean);
}

export function searchText(item: PickerItem): string {
  const { firstName, lastName, name, addressLine1, addressLine2, city, state, postalCode, groupLabel } = item;
  return joinPresent(
    ' ',
    firstName,
    lastName,
    name,
    addressLine1,
    addressLine2,
    city,
    state,
    postalCode,
    groupLabel,
  );
}

const joinPresent = (separator: string, ...texts: readonly Text[]) => texts.filter(Boolean).join(separator);
