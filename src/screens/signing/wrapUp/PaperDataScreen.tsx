// Takes over what was written on a paper data sheet.
import { type RouteProp, useNavigation, useRoute } from '@react-navigation/native';
import { memo, useRef } from 'react';
import { FlatList, StyleSheet, Text, TextInput, View } from 'react-native';
import { PrimaryActionButton } from '../../../components/buttons/PrimaryActionButton';
import { Spinner } from '../../../components/display/Spinner';
import { ScreenHeader } from '../../../components/headers/ScreenHeader';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { usePalette } from '../../../components/hooks/usePalette';
import { ReadFailure } from '../../../components/lists/ReadFailure';
import { KEYBOARD_SCROLL_PROPS, useKeyboardInset } from '../../../components/page/keyboard';
import { useReadableColumnStyle } from '../../../components/page/layoutHooks';
import { isDesktopLikePlatform } from '../../../components/page/platformChecks';
import { EDGE_TO_EDGE } from '../../../ground/theme/edgeToEdge';
import { borderRadius, spacing, typography } from '../../../ground/theme/themeTokens';
import type { SessionsParams } from '../../../routes/routes';
import { formOfMeasureLabel } from '../../../shared/targets/measureRules';
import { type PaperDataRow, usePaperData } from './usePaperData';

/**
 * Shows one card with a text field for each target of the session, while usePaperData holds the
 * rows, the typed texts and the save. The order of the cases below matters: loading comes first,
 * because missing rows are otherwise taken for a failed read and offered again, and an empty list
 * is a successful read without targets.
 */
export function PaperDataScreen() {
  const navigation = useNavigation();
  const { params } = useRoute<RouteProp<SessionsParams, 'PaperData'>>();
  const palette = usePalette();
  const column = useReadableColumnStyle();
  // Refers to the area below the header, which useKeyboardInset gets to work out the inset. That
  // inset is added to the bottom padding of the list, so the last card and the save button can be
  // scrolled clear of the keyboard.
  const body = useRef<View>(null);
  const keyboardInset = useKeyboardInset(body);
  // The hook gets goBack as well, so closing after a save is its decision and not that of the
  // button.
  const { rows, isLoading, readAgain, isSaving, setText, save } = usePaperData(
    params.encounterAssignmentId,
    navigation.goBack,
  );
  // One callback goes to all cards, which is why it takes the id of the row along with the text.
  const changeText = useEventCallback(setText);
  return (
    <View style={[styles.screen, { backgroundColor: palette.background }]}>
      <ScreenHeader
        flat
        title="Paper Data"
        onBack={navigation.goBack}
        applyTopInset={isDesktopLikePlatform()}
      />
      <View ref={body} style={styles.screen}>
        {isLoading ? (
          <View style={styles.middle}>
            <Spinner size="large" color={palette.primary} />
          </View>
        ) : !rows ? (
          <ReadFailure onRetry={readAgain} />
        ) : rows.length === 0 ? (
          <View style={styles.middle}>
            <Text style={[typography.body, { color: palette.textSecondary }]}>
              No active targets found for this session.
            </Text>
          </View>
        ) : (
          <FlatList
            {...KEYBOARD_SCROLL_PROPS}
            dataSet={EDGE_TO_EDGE}
            testID="paper-data-list"
            data={rows}
            keyExtractor={({ id }) => id}
            renderItem={({ item }) => <PaperDataCard row={item} onChangeText={changeText} />}
            contentContainerStyle={[styles.list, column, { paddingBottom: spacing.lg + keyboardInset }]}
            ListFooterComponent={
              <PrimaryActionButton
                label="Save Data"
                accessibilityLabel="Save paper data"
                loading={isSaving}
                onPress={save}
                style={styles.save}
              />
            }
          />
        )}
      </View>
    </View>
  );
}

/**
 * A card holds no text of its own: it shows row.text and reports each change with the id, so what
 * is typed stays in the hook when the list unmounts a card that was scrolled away.
 */
interface PaperDataCardProps {
  readonly row: PaperDataRow;
  readonly onChangeText: (id: string, text: string) => void;
}

/**
 * Memoized, so that typing in one card need not render the others. This works only as long as the
 * rows that did not change keep their identity and onChangeText stays the same function.
 */
const PaperDataCard = memo(function PaperDataCard({ row, onChangeText }: PaperDataCardProps) {
  // The text is passed on as typed. The numeric keyboard is only a hint to the platform and does
  // not keep other characters out, for instance when pasting.
  const { id, name, formOfMeasure, text } = row;
  const palette = usePalette();
  return (
    <View style={[styles.card, { backgroundColor: palette.surface }]}>
      <View style={styles.texts}>
        <Text style={[typography.body, { color: palette.text }]}>{name}</Text>
        <Text style={[typography.caption1, { color: palette.textSecondary }]}>
          {formOfMeasureLabel(formOfMeasure)}
        </Text>
      </View>
      <TextInput
        value={text}
        onChangeText={(next) => onChangeText(id, next)}
        keyboardType="numeric"
        placeholder="Enter value"
        placeholderTextColor={palette.textTertiaryStrong}
        accessibilityLabel={`Value for ${name}`}
        style={[styles.input, { color: palette.text, borderColor: palette.border }]}
      />
    </View>
  );
});

/**
 * The input keeps a fixed width of 120 and the texts take what remains. The minWidth of 0 lets a
 * long target name shrink and wrap instead of pushing the input out of the card.
 */
const styles = StyleSheet.create({
  screen: { flex: 1 },
  middle: { flex: 1, alignItems: 'center', justifyContent: 'center', padding: spacing.lg },
  list: { gap: spacing.sm, padding: spacing.md },
  card: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.smd,
    padding: spacing.md,
    borderRadius: 14,
  },
  texts: { flex: 1, minWidth: 0 },
  input: {
    ...typography.body,
    width: 120,
    minHeight: 44,
    paddingHorizontal: spacing.smd,
    borderWidth: 1,
    borderRadius: borderRadius.sm,
  },
  save: { marginTop: spacing.md },
});
