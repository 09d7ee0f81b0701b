/*
 * Decides how the kinds of search hits are ranked, headed, marked with an icon and placed in the
 * library. The compiler demands a label and an icon for each kind, but not a rank: a kind left out
 * of the order array would still compile, and its hits would not be listed.
 */
import type { CarePlanSearchResult } from '../../../queries/carePlan/searchCarePlanLibrary';
import { placeText } from '../placeText';

type ResultType = CarePlanSearchResult['resultType'];

/** The order in which the kinds of hits are listed. */
export const CARE_PLAN_SEARCH_TYPE_ORDER: readonly ResultType[] = [
  'target',
  'goal',
  'subdomain',
  'domain',
  'behavior-item',
  'behavior',
];

export const CARE_PLAN_SEARCH_TYPE_LABELS: Readonly<Record<ResultType, string>> = {
  target: 'Targets',
  goal: 'Goals',
  subdomain: 'Subdomains',
  domain: 'Domains',
  'behavior-item': 'Behaviors',
  behavior: 'Behavior Categories',
};

/** Glyphs of the icon font. */
export const CARE_PLAN_SEARCH_TYPE_ICONS: Readonly<Record<ResultType, string>> = {
  target: 'checkmark-circle-outline',
  goal: 'ribbon-outline',
  subdomain: 'folder-outline',
  domain: 'folder-outline',
  'behavior-item': 'pulse-outline',
  behavior: 'pulse-outline',
};

/** Where in the library a hit stands. */
export function searchResultPlace(result: CarePlanSearchResult): string {
  const { domainName, subDomainName, goalName } = result;
  switch (result.resultType) {
    case 'target':
      return placeText(domainName, subDomainName, goalName);
    case 'goal':
      return placeText(domainName, subDomainName);
    // For a behaviour the sub-domain field holds its category, the same field from which the
    // behaviours of that category are opened.
    case 'behavior-item':
      return subDomainName;
    default:
      return domainName;
  }
}
