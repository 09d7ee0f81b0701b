// Finds the section of today's template that each section of a stored note was written in. Ids decide where the outline
// has them; otherwise titles, the order and what the rows say. A section of the template is given to one section only.
import { type SectionEntry, sectionEntries } from '../fields/noteFields';
import type { NoteResponses } from '../fields/noteResponses';
import type { ConfiguredSection } from '../template/configuredNoteTemplate';
import { alignSections } from './alignSections';
import { type NoteOutline, type OutlineSection, outlineId } from './NoteOutline';
import { isStructuralMatch, sameSectionIdentity } from './resolveOutlineField';
import { compareScores, fitSections, type ScoreVector, type SectionPairFit } from './scoreSectionPairs';

/** Positions of an outline section and of a template section. */
interface Pair {
  readonly row: number;
  readonly column: number;
}

/**
 * Each vector below needs this many entries, so that each position means the same thing in all of
 * them; newPairGain builds its results with nine entries too.
 */
const COMPONENTS = 9;
const NO_GAIN: ScoreVector = Array(COMPONENTS).fill(0);
const FIXED_GAIN_IN_ORDER: ScoreVector = [0, 1, 0, 0, 0, 0, 0, 0, 0];
/**
 * Position 6 belongs to pairs made before the alignment and position 8 to new ones; newPairGain
 * leaves 0 in position 6 for that reason.
 */
const FIXED_GAIN: ScoreVector = [0, 0, 0, 0, 0, 0, 1, 0, 0];

export function matchOutlineSections(
  templateSections: readonly ConfiguredSection[],
  outline: NoteOutline,
  responses: NoteResponses,
  allSections: readonly ConfiguredSection[] = templateSections,
): Map<OutlineSection, SectionEntry> {
  const ownIds = new Set(templateSections.map(({ id }) => id));
  // Sections of allSections whose ids the template lacks. With the default argument there are
  // none, and then seed makes no pair by systemKey.
  const added = allSections.filter(({ id }) => !ownIds.has(id));
  const entries = sectionEntries([...templateSections, ...added]);
  const matching = new SectionMatching(outline.sections, entries, responses);
  // The order of these four calls matters: a pair that was made is never undone, so the surest
  // evidence goes first and the leftovers take what remains. The set is compared by object, so the
  // entries must carry the same section objects.
  matching.seed(new Set(added));
  matching.pairUniqueCandidates();
  matching.align();
  matching.pairLeftovers();
  return matching.result();
}

class SectionMatching {
  /** By position of the outline section: that of its template section. */
  private readonly made = new Map<number, number>();
  /**
   * Pairs that an id or systemKey points to without doubt, whether or not they were made. They
   * still limit the order and serve as anchors.
   */
  private readonly identified: readonly Pair[];
  private readonly fits: readonly (readonly (SectionPairFit | null)[])[];
  private readonly isLive: boolean;
  /** Without answers to go by, pairs may not cross. */
  private readonly keepsOrder: boolean;

  constructor(
    private readonly rows: readonly OutlineSection[],
    private readonly entries: readonly SectionEntry[],
    responses: NoteResponses,
  ) {
    this.fits = rows.map((row) => entries.map((entry) => fitSections(row, entry, responses)));
    this.identified = rows.flatMap((section, row) => {
      const columns = indexesWhere(entries, (entry) => isIdentifiedWith(section, entry.section));
      // A section that fits several template sections by its key counts as not identified.
      return columns.length === 1 && columns[0] !== undefined ? [{ row, column: columns[0] }] : [];
    });
    this.isLive = Object.keys(responses).length > 0;
    // The order is given up as soon as there are answers, or when two identified pairs already
    // cross, which shows that sections were moved.
    this.keepsOrder =
      !this.isLive && !this.identified.some((pair) => this.identified.some((other) => cross(pair, other)));
  }

  result(): Map<OutlineSection, SectionEntry> {
    // Keyed by the outline's own section objects, in the order in which the pairs were made, not
    // in the order of the outline.
    return new Map(
      [...this.made].flatMap(([row, column]) => {
        const [section, entry] = [this.rows[row], this.entries[column]];
        return section && entry ? [[section, entry]] : [];
      }),
    );
  }

  seed(added: ReadonlySet<ConfiguredSection>): void {
    for (const { row, column } of this.identified) {
      const [section, entry] = [this.rows[row], this.entries[column]];
      // Two stored sections can point to the same template section; the first one gets it.
      if (!section || !entry || this.isTaken(column)) continue;
      // An id is enough alone. A systemKey needs a matching structure as well, and counts here
      // only for the added sections.
      if (section.i || (isStructuralMatch(section, entry) && added.has(entry.section)))
        this.made.set(row, column);
    }
  }

  pairUniqueCandidates(): void {
    // The strict test runs first because its pairs take columns away from the looser one below.
    // With answers keepsOrder is false, so both run; where the order is kept, neither does and
    // align decides.
    if (this.isLive) {
      this.pairUnique((fit) => fit.resolvesStrictly && fit.reproduces && fit.coversAnswered);
    }
    if (!this.keepsOrder) {
      this.pairUnique((fit) => fit.resolves && fit.coversRequired && fit.coversAnswered);
    }
  }

  align(): void {
    const fixed = new Map(this.made);
    const gain = (row: number, column: number): ScoreVector | undefined => {
      const fixedColumn = fixed.get(row);
      if (fixedColumn !== undefined) {
        // A row that is already paired may only meet its own column, so the alignment can't move
        // it.
        if (fixedColumn !== column) return undefined;
        return this.keepsOrder ? FIXED_GAIN_IN_ORDER : FIXED_GAIN;
      }
      const fit = this.freeFit(row, column);
      return fit ? this.newPairGain(fit.score) : undefined;
    };
    for (const [row, column] of alignSections(this.rows.length, this.entries.length, gain, NO_GAIN)) {
      this.made.set(row, column);
    }
  }

  pairLeftovers(): void {
    // Collected once, so the pairs made in this loop don't become anchors for later rows.
    const anchors = [
      ...this.identified,
      ...[...this.made]
        .filter(([row, column]) => this.fits[row]?.[column]?.dataResolves)
        .map(([row, column]) => ({ row, column })),
    ];
    for (const row of this.rows.keys()) {
      if (this.made.has(row)) continue;
      let best: { column: number; score: ScoreVector } | undefined;
      for (const column of this.entries.keys()) {
        const score = this.isTaken(column) ? undefined : this.fits[row]?.[column]?.score;
        if (!score || (this.keepsOrder && !this.mayLeaveOrder({ row, column }, anchors))) continue;
        // On equal scores the earlier column stays. Rows choose in turn, so an earlier row can
        // take a column that a later one would also have scored.
        if (!best || compareScores(score, best.score) > 0) best = { column, score };
      }
      if (best) this.made.set(row, best.column);
    }
  }

  private isTaken(column: number): boolean {
    return [...this.made.values()].includes(column);
  }

  /** The fit of a pair that may still be made. */
  private freeFit(row: number, column: number): SectionPairFit | null {
    return this.isTaken(column) || this.isBlocked({ row, column })
      ? null
      : (this.fits[row]?.[column] ?? null);
  }

  private isBlocked(pair: Pair): boolean {
    // Where the order is kept, a pair may cross neither a made pair nor an identified one that is
    // still open.
    if (!this.keepsOrder) return false;
    const made = [...this.made].map(([row, column]) => ({ row, column }));
    return [...this.identified, ...made].some((other) => cross(pair, other));
  }

  /** Makes the pairs that leave no choice, until none is left. */
  private pairUnique(isCandidate: (fit: SectionPairFit) => boolean): void {
    // Each round makes one pair and counts again, as that pair can leave another row with a single
    // choice. If row 0 fits column 0 and row 1 fits columns 0 and 1, the first round makes 0-0 and
    // the second 1-1. The loop ends because each round uses up a row.
    for (;;) {
      const only = new Map<number, number>();
      for (const row of this.rows.keys()) {
        if (this.made.has(row)) continue;
        const columns = indexesWhere(this.entries, (_entry, column) => {
          const fit = this.freeFit(row, column);
          return fit !== null && isCandidate(fit);
        });
        if (columns.length === 1 && columns[0] !== undefined) only.set(row, columns[0]);
      }
      const columns = [...only.values()];
      // Two rows whose single choice is the same column block each other, and neither is paired
      // here.
      const pair = [...only].find(([, column]) => columns.filter((other) => other === column).length === 1);
      if (!pair) return;
      this.made.set(...pair);
    }
  }

  private newPairGain([s1 = 0, s2 = 0, s3 = 0, s4 = 0, s5 = 0, s6 = 0, s7 = 0]: ScoreVector): ScoreVector {
    // In order, position 1 is 1 as in FIXED_GAIN_IN_ORDER, so new and fixed pairs count alike
    // there, directly behind s1. Otherwise new pairs are counted last. Missing scores count as 0.
    return this.keepsOrder ? [s1, 1, s2, s3, s4, s5, s6, s7, 0] : [s1, s2, s3, s4, s5, s6, 0, s7, 1];
  }

  /** A section that is the only one of its kind on both sides may have been moved. */
  private mayLeaveOrder(pair: Pair, anchors: readonly Pair[]): boolean {
    const [section, entry] = [this.rows[pair.row], this.entries[pair.column]];
    if (!section || !entry) return false;
    const isOnly =
      this.rows.filter((other) => sameSectionIdentity(entry.section, other)).length === 1 &&
      this.entries.filter((other) => sameSectionIdentity(other.section, section)).length === 1;
    if (!isOnly) return false;
    if (!anchors.some((anchor) => cross(pair, anchor))) return true;
    const before = anchors.filter(({ row }) => row < pair.row).map(({ column }) => column);
    const after = anchors.filter(({ row }) => row > pair.row).map(({ column }) => column);
    // The free columns between the nearest anchors are where the section would stand in order.
    // With anchors 0-0 and 2-2, the pair 1-3 crosses the second; it is refused while column 1 is
    // free and allowed once that is taken.
    const [low, high] = [Math.max(-1, ...before), Math.min(this.entries.length, ...after)];
    return ![...this.entries.keys()].some((column) => column > low && column < high && !this.isTaken(column));
  }
}

function isIdentifiedWith({ i, systemKey }: OutlineSection, section: ConfiguredSection): boolean {
  // With an id the systemKey is not consulted, even if the id is found nowhere.
  if (i) return outlineId(section.id) === i;
  return Boolean(systemKey) && section.systemKey === systemKey;
}

/**
 * Pairs that share a row or a column give 0 and don't cross. For 0-2 and 1-1 the product is -1 *
 * 1, so they do.
 */
const cross = (first: Pair, second: Pair): boolean =>
  (first.row - second.row) * (first.column - second.column) < 0;

function indexesWhere<Item>(
  items: readonly Item[],
  isWanted: (item: Item, index: number) => boolean,
): number[] {
  return [...items.keys()].filter((index) => {
    const item = items[index];
    return item !== undefined && isWanted(item, index);
  });
}
