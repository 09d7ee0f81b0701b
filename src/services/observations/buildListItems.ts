// The order of a session's list: what has priority first, then the skills by domain, sub-domain and goal, then the
// behaviours; every group under its header.
import { compareTexts } from '../../shared/text/sortByText';
import {
  type GroupHeaderItem,
  isGroup,
  isTarget,
  type SessionListItem,
  type TargetListItem,
} from './TargetListItem';

/**
 * Whether a title is hidden depends on the headers before it, so hideRepeatedTitles adds that once
 * the whole list is in order.
 */
type Header = Omit<GroupHeaderItem, 'hideTitle'>;

const HIGH_PRIORITY_TITLE = 'HIGH PRIORITY';
const DEFAULT_DOMAIN = 'Skill Acquisition';

/** Anything but white space, Latin letters and common signs. */
const OTHER_CHARACTERS = /[^\s\u0020-\u024F]/gu;
const MIN_LABEL_LENGTH = 2;

export function buildListItems(
  skillTargets: readonly TargetListItem[],
  behaviorTargets: readonly TargetListItem[],
): SessionListItem[] {
  // The four groups split the targets by priority and type, so none is listed twice. Titles are
  // compared over all of them together: HIGH PRIORITY appears once, even if several goals and the
  // behaviours have headers under it.
  return hideRepeatedTitles([
    ...groupTargets(
      skillTargets.filter(isHighPriority),
      (target) => [targetGoalLabel(target)],
      ([goal = '']) => ({
        id: `group-hp-${goal || 'untitled'}`,
        title: HIGH_PRIORITY_TITLE,
        ...(goal && { subtitle: goal }),
        type: 'header',
      }),
    ),
    ...groupTargets(
      behaviorTargets.filter(isHighPriority),
      () => [],
      () => ({
        id: 'behaviors-hp-header',
        title: HIGH_PRIORITY_TITLE,
        subtitle: 'Problem Behaviors',
        type: 'header',
      }),
    ),
    ...groupTargets(
      skillTargets.filter((target) => !isHighPriority(target)),
      (target) => [domainLabel(target), target.subDomainName ?? '', targetGoalLabel(target)],
      ([domain = '', subDomain = '', goal = '']) => ({
        id: `group-skill-${domain}|||${subDomain}|||${goal}`,
        title: domain.toUpperCase(),
        ...(subDomain && { subDomainLabel: subDomain }),
        ...(goal && { subtitle: goal }),
        type: 'header',
      }),
    ),
    ...groupTargets(
      behaviorTargets.filter((target) => !isHighPriority(target)),
      () => [],
      () => ({ id: 'behaviors-header', title: 'PROBLEM BEHAVIORS', type: 'behaviors_header' }),
    ),
  ]);
}

/** For a list from which targets were removed. */
export function pruneEmptyGroupHeaders(items: readonly SessionListItem[]): SessionListItem[] {
  // The titles are worked out anew, because the removed header may have been the one that showed
  // the title for those after it.
  return hideRepeatedTitles(
    items.filter((item, index) => {
      // The neighbour is looked up in the list as it came in. A header stays only with a target
      // directly after it; one followed by another header or by the end of the list goes.
      const next = items[index + 1];
      return !isGroup(item) || (next !== undefined && isTarget(next));
    }),
  );
}

export function targetGoalLabel(target: Pick<TargetListItem, 'goalName' | '_carePlanTitle'>): string {
  return target.goalName || target._carePlanTitle || '';
}

/** Empty when too little is left to read. */
export function sanitizeDomainLabel(text: string | null | undefined): string {
  // An emoji before a name is removed, and the gap it leaves is closed: "🧩 Motor  Skills" becomes
  // "Motor Skills". A name in a script outside the Latin range ends up empty.
  const label = (text ?? '')
    .replace(OTHER_CHARACTERS, '')
    .replace(/\s{2,}/g, ' ')
    .trim();
  return label.length < MIN_LABEL_LENGTH ? '' : label;
}

const isHighPriority = (target: TargetListItem): boolean => target._priorityCode === 'high-priority';

/**
 * A domain that is empty after cleaning borrows the sub-domain's name, so every skill group has a
 * title.
 */
const domainLabel = (target: TargetListItem): string =>
  sanitizeDomainLabel(target.domainName) || sanitizeDomainLabel(target.subDomainName) || DEFAULT_DOMAIN;

/** The groups in the order of their labels, the targets of each by name. */
function groupTargets(
  targets: readonly TargetListItem[],
  labelsOf: (target: TargetListItem) => string[],
  headerOf: (labels: readonly string[]) => Header,
): (Header | TargetListItem)[] {
  // Without targets there are no groups and so no header. Behaviours have no labels, which puts
  // them all under the one key "[]".
  const groups = new Map<string, { labels: string[]; targets: TargetListItem[] }>();
  for (const target of targets) {
    const labels = labelsOf(target);
    // Written as JSON, the labels can't run into each other, whatever characters they contain, as
    // they could if simply joined.
    const key = JSON.stringify(labels);
    const group = groups.get(key);
    if (group) group.targets.push(target);
    else groups.set(key, { labels, targets: [target] });
  }
  // Sorting in place is harmless here: both the list of groups and the targets of each are arrays
  // made in this function, so the caller's order is untouched.
  return [...groups.values()]
    .sort((first, second) => compareLabels(first.labels, second.labels))
    .flatMap((group) => [
      headerOf(group.labels),
      ...group.targets.sort((first, second) => compareTexts(first.name, second.name)),
    ]);
}

function compareLabels(first: readonly string[], second: readonly string[]): number {
  // The first label that differs decides: domain before sub-domain before goal. Groups of one call
  // have equally many labels.
  for (const [index, label] of first.entries()) {
    const order = compareTexts(label, second[index] ?? '');
    if (order !== 0) return order;
  }
  return 0;
}

function hideRepeatedTitles(items: readonly (Header | SessionListItem)[]): SessionListItem[] {
  // Titles are remembered for the whole list, not just for the header directly before. Two goals
  // in the domain MOTOR give two headers, the second with its title hidden but its own subtitle.
  const titles = new Set<string>();
  return items.map((item) => {
    if ('formOfMeasure' in item) return item;
    const hideTitle = titles.has(item.title);
    titles.add(item.title);
    // Headers are copied, and a hideTitle from an earlier run is overwritten.
    return { ...item, hideTitle };
  });
}
