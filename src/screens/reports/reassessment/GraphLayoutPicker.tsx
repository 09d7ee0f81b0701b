// How many graphs a page of the report holds, and which way round it lies. Each choice is drawn as a small page.
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { type Segment, SegmentedControl } from '../../../components/fields/SegmentedControl';
import { usePalette } from '../../../components/hooks/usePalette';
import { GRAPHS_PER_PAGE_OPTIONS, type GraphLayout, type GraphOrientation } from '../../../config/constants';
import { borderRadius, spacing, typography } from '../../../ground/theme/themeTokens';
import { useAppColorScheme } from '../../../stores/useAppearanceStore';

/**
 * The owner holds the layout. onChange gets orientation and count together, so neither can be
 * stored without the other fitting it.
 */
export interface GraphLayoutPickerProps {
  readonly value: GraphLayout;
  readonly onChange: (layout: GraphLayout) => void;
}

const ORIENTATION_SEGMENTS: readonly Segment<GraphOrientation>[] = [
  { key: 'Portrait', label: 'Portrait', accessibilityLabel: 'Portrait orientation' },
  { key: 'Landscape', label: 'Landscape', accessibilityLabel: 'Landscape orientation' },
];

/** A US Letter sheet: its proportions, its margin and the room around each graph. */
const PAGES = {
  Portrait: { aspectRatio: 8.5 / 11, padding: '2.8%', slotPadding: '1.5%' },
  Landscape: { aspectRatio: 11 / 8.5, padding: '2.16%', slotPadding: '1.16%' },
} as const;

/**
 * Turning the page goes through layoutFor, as the two orientations offer different counts. Passing
 * the old count on unchanged could leave a layout for which no option is marked as chosen.
 */
export function GraphLayoutPicker({ value, onChange }: GraphLayoutPickerProps) {
  const palette = usePalette();
  const isDark = useAppColorScheme() === 'dark';
  const { graphsPerPage, orientation } = value;
  return (
    <View style={styles.picker}>
      <Text style={[typography.footnote, { color: palette.text }]}>Orientation</Text>
      <View style={styles.orientation}>
        <SegmentedControl
          accessibilityRole="button"
          dark={isDark}
          segments={ORIENTATION_SEGMENTS}
          value={orientation}
          onChange={(next) => onChange(layoutFor(next, graphsPerPage))}
        />
      </View>
      <Text style={[typography.caption1, { color: palette.textSecondary }]}>
        Choose how many graphs print on each page.
      </Text>
      <View style={styles.options}>
        {GRAPHS_PER_PAGE_OPTIONS[orientation].map((count) => (
          <PageOption
            key={count}
            layout={{ graphsPerPage: count, orientation }}
            isChosen={count === graphsPerPage}
            onPress={() => onChange({ graphsPerPage: count, orientation })}
          />
        ))}
      </View>
    </View>
  );
}

/** Keeps the number of graphs, or takes the nearest that the orientation offers. */
export function layoutFor(orientation: GraphOrientation, graphsPerPage: number): GraphLayout {
  // Sorts a copy by distance, so the shared options keep their order. Four graphs in landscape are
  // 1 away from three and 2 away from six, which gives three. The sort is stable: at equal
  // distance the option listed first wins. With no options at all the count stays as it was.
  const [nearest = graphsPerPage] = GRAPHS_PER_PAGE_OPTIONS[orientation].toSorted(
    (first, second) => Math.abs(first - graphsPerPage) - Math.abs(second - graphsPerPage),
  );
  return { graphsPerPage: nearest, orientation };
}

/**
 * Columns of the small drawing; PageOption derives the rows from them. Six graphs lie 3 by 2 in
 * landscape and 2 by 3 in portrait, eight make 2 columns of 4 rows, and other counts are stacked
 * in one column.
 */
function graphColumns({ graphsPerPage, orientation }: GraphLayout): number {
  if (graphsPerPage === 6) return orientation === 'Landscape' ? 3 : 2;
  // A count added to the options lands in the single column unless it gets a case here. Its
  // columns must divide it evenly: 5 graphs in 2 columns would give 2.5 rows, drawn as 2, and one
  // graph would be missing.
  return graphsPerPage === 8 ? 2 : 1;
}

interface PageOptionProps {
  readonly layout: GraphLayout;
  readonly isChosen: boolean;
  readonly onPress: () => void;
}

/**
 * Draws the page as nested boxes: rows share the height, slots share the width of their row, and
 * each slot pads one filled graph. The test ids carry the count, so the rows of one option can be
 * told from those of another.
 */
function PageOption({ layout, isChosen, onPress }: PageOptionProps) {
  const palette = usePalette();
  const { graphsPerPage: count, orientation } = layout;
  const page = PAGES[orientation];
  const columns = graphColumns(layout);
  // Used for the page's border and for its graphs, so the whole drawing changes colour with the
  // choice.
  const color = isChosen ? palette.primary : palette.separator;
  return (
    <Touchable
      testID={`graph-layout-option-${count}`}
      accessibilityRole="button"
      accessibilityLabel={`${count} graph${count === 1 ? '' : 's'} per page`}
      accessibilityState={{ selected: isChosen }}
      onPress={onPress}
      style={styles.option}
    >
      <View
        testID={`graph-layout-page-${count}`}
        style={[
          styles.page,
          { aspectRatio: page.aspectRatio, padding: page.padding, borderColor: color },
          { backgroundColor: isChosen ? palette.surfaceHighlight : palette.surface },
        ]}
      >
        {indexes(count / columns).map((row) => (
          <View key={row} testID={`graph-layout-row-${count}`} style={styles.row}>
            {indexes(columns).map((column) => (
              <View
                key={column}
                testID={`graph-layout-slot-${count}`}
                style={[styles.slot, { padding: page.slotPadding }]}
              >
                <View
                  testID={`graph-layout-graph-${count}`}
                  style={[styles.graph, { backgroundColor: color }]}
                />
              </View>
            ))}
          </View>
        ))}
      </View>
      <Text
        style={[
          styles.label,
          { color: isChosen ? palette.primaryTextStrong : palette.textSecondary },
          isChosen && styles.chosenLabel,
        ]}
      >
        {`${count} per page`}
      </Text>
    </Touchable>
  );
}

/**
 * Numbers from 0, used as keys too; that is enough, since rows and slots have no state and no
 * order to lose. A length of 3 gives 0, 1, 2.
 */
const indexes = (count: number): number[] => Array.from({ length: count }, (_, index) => index);

/**
 * The page has a width but no height, which follows from its aspect ratio: at the full 96 a
 * portrait page is about 124 high and a landscape one about 74. The options share the row equally,
 * so pages get narrower than 96 when many stand side by side.
 */
const styles = StyleSheet.create({
  picker: { gap: spacing.sm, padding: spacing.md },
  // The control keeps a margin of its own.
  orientation: { maxWidth: 260 + 2 * spacing.md, marginHorizontal: -spacing.md },
  options: { flexDirection: 'row', gap: spacing.sm, marginTop: spacing.xs },
  option: { flex: 1, alignItems: 'center', gap: spacing.xs, minHeight: 44 },
  page: { width: '100%', maxWidth: 96, borderWidth: 2, borderRadius: borderRadius.xs },
  row: { flex: 1, flexDirection: 'row' },
  slot: { flex: 1 },
  graph: { flex: 1, borderRadius: 1 },
  label: { ...typography.caption2, textAlign: 'center' },
  chosenLabel: { fontWeight: '600' },
});
