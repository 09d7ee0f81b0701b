// Where the sections of a template stand among the boxes of a narrative.
import { sectionEntries } from '../fields/noteFields';
import type { ConfiguredSection } from '../template/configuredNoteTemplate';

/** By section id. A section that no box holds stands half a step behind the one before it. */
export function sectionPositions(
  templateSections: readonly ConfiguredSection[],
  sectionsByBox: ReadonlyMap<number, ConfiguredSection>,
): ReadonlyMap<string, number> {
  const boxes = [...sectionsByBox].toSorted(([first], [second]) => first - second);
  const indexes = sectionEntries(templateSections).map(({ section }) => ({
    id: section.id,
    index: boxes.find(([, held]) => held.id === section.id)?.[0],
  }));
  return new Map(
    indexes.map(({ id, index }, at) => {
      if (index !== undefined) return [id, index];
      const hasIndex = (entry: { index: number | undefined }) => entry.index !== undefined;
      const before = indexes.slice(0, at).findLast(hasIndex)?.index;
      const after = indexes.slice(at).find(hasIndex)?.index;
      if (before !== undefined) return [id, before + 0.5];
      return [id, after === undefined ? Number.POSITIVE_INFINITY : after - 0.5];
    }),
  );
}
