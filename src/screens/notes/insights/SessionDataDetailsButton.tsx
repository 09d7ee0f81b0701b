// Under a field that the session data fill in: opens the data behind its text.
import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { DetailsIcon } from '../../../components/icons/statusIcons';
import { BottomSheet } from '../../../components/modals/BottomSheet';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import type { InsightCategory } from '../../../services/notes/insights/CategorizedInsight';
import {
  INSIGHT_CATEGORIES,
  INSIGHT_CATEGORIES_BY_DATA_ITEM,
  SCORE_INSIGHT_CATEGORIES,
} from '../../../services/notes/narrative/insightCategories';
import type { ConfiguredField } from '../../../services/notes/template/configuredNoteTemplate';
import { type SessionInsights, SessionInsightsList } from './SessionInsightsList';

/**
 * Spread as a whole into the list in the sheet, so the list gets its insights, loading and
 * inProgress from here.
 */
export interface SessionDataDetails extends SessionInsights {
  /** Some field of the note prints the scores. */
  readonly summaryPrinted: boolean;
}

export interface SessionDataDetailsButtonProps {
  readonly field: ConfiguredField;
  /** Under which the field is shown. */
  readonly name: string;
  readonly details: SessionDataDetails;
}

/**
 * Renders the button together with its sheet, which shows only the insight categories that the
 * field's data parts map to. The open state is local, so each field opens its own sheet.
 */
export function SessionDataDetailsButton({ field, name, details }: SessionDataDetailsButtonProps) {
  const palette = usePalette();
  const [isOpen, setIsOpen] = useState(false);
  const categories = categoriesOf(field);
  // Fields of another type, and session data fields whose parts map to no category, get no button.
  // The return has to stay below the hooks, which React needs in the same order on every render.
  if (categories.length === 0) return null;
  // Both must hold: some field of the note prints the scores, and this field covers at least one
  // score category. It decides only the sentence at the foot of the sheet, not which insights are
  // listed.
  const isPrinted =
    details.summaryPrinted && categories.some((category) => SCORE_INSIGHT_CATEGORIES.includes(category));
  return (
    <View>
      <Touchable
        accessibilityRole="button"
        accessibilityLabel={`Details for ${name}`}
        onPress={() => setIsOpen(true)}
        style={styles.button}
      >
        <DetailsIcon size={16} color={palette.statusInProgress} />
        <Text style={[typography.callout, { color: palette.primaryTextStrong }]}>Details</Text>
      </Touchable>
      <BottomSheet
        visible={isOpen}
        title={name}
        onClose={() => setIsOpen(false)}
        closeTestID="session-data-details-close"
        theme={palette}
      >
        <SessionInsightsList {...details} categories={categories} />
        <Text style={[typography.caption1, { color: palette.textSecondary }]}>
          {isPrinted
            ? 'Shown for reference. Only a summary of this is printed in the note.'
            : 'Shown for reference. This is never printed in the note.'}
        </Text>
      </BottomSheet>
    </View>
  );
}

/**
 * Filtering the full category list, rather than collecting categories per part, keeps its order
 * and yields each category once: two parts that both map to the same category still give one
 * group. A code without an entry in the map adds nothing, and a field without dataParts counts as
 * having none.
 */
function categoriesOf({ type, dataParts = [] }: ConfiguredField): InsightCategory[] {
  if (type !== 'sessionData') return [];
  return INSIGHT_CATEGORIES.filter((category) =>
    dataParts.some((code) => INSIGHT_CATEGORIES_BY_DATA_ITEM[code]?.includes(category)),
  );
}

const styles = StyleSheet.create({
  button: {
    flexDirection: 'row',
    alignItems: 'center',
    alignSelf: 'flex-start',
    gap: spacing.xs,
    minHeight: 40,
  },
});
