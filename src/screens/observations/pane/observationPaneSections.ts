// The targets of a session under their headings, as the pane beside the data entry lists them. Headers that repeat a title
// go on in its section.
import {
  type GroupHeaderItem,
  isGroup,
  isTarget,
  type SessionListItem,
} from '../../../services/observations/TargetListItem';

export interface PaneSection {
  readonly id: string;
  readonly title: string;
  /** Targets, and headers that name their goal. */
  readonly items: readonly SessionListItem[];
}

const UNGROUPED = { id: 'ungrouped', title: 'Observations' };

export function observationPaneSections(listItems: readonly SessionListItem[]): PaneSection[] {
  const sections: (PaneSection & { readonly items: SessionListItem[] })[] = [];
  for (const item of listItems) {
    if (isGroup(item) && !item.hideTitle) {
      sections.push({ id: item.id, title: item.title, items: namesGoal(item) ? [item] : [] });
      continue;
    }
    if (sections.length === 0) sections.push({ ...UNGROUPED, items: [] });
    if (isTarget(item) || namesGoal(item)) sections.at(-1)?.items.push(item);
  }
  return sections;
}

const namesGoal = ({ subtitle }: GroupHeaderItem): boolean => Boolean(subtitle);
