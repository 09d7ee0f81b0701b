// Prompt levels to choose from: the organisation's and the clinician's own. Chosen ones are copied to the target.

import { type RouteProp, useRoute } from '@react-navigation/native';
import { useCallback, useState } from 'react';
import { Alert, ScrollView, StyleSheet, Text, View } from 'react-native';
import { InlineAddRow } from '../../../components/buttons/InlineAddRow';
import { Spinner } from '../../../components/display/Spinner';
import { SearchField } from '../../../components/fields/SearchField';
import { useInlineAddText } from '../../../components/hooks/useInlineAddText';
import { usePalette } from '../../../components/hooks/usePalette';
import { GroupedList } from '../../../components/lists/GroupedList';
import { ReadFailure } from '../../../components/lists/ReadFailure';
import { useReadableColumnStyle } from '../../../components/page/layoutHooks';
import { generateId } from '../../../ground/ids/ids';
import { logger } from '../../../ground/logger/logger';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import {
  addPromptLevels,
  insertPromptDefinition,
  listPromptDefinitions,
  listPromptLevelsForTarget,
  type PromptDefinition,
} from '../../../queries/targets/promptingWorkflow';
import type { StudentsParams } from '../../../routes/routes';
import { containsText } from '../../../shared/text/displayText';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { useFilteredLibrary } from '../../carePlan/libraries/useFilteredLibrary';
import { EditScreen } from './EditScreen';
import { CheckRow } from './pickers/CheckRow';

/**
 * A library prompt together with whether the target already has it. isTaken is worked out once at
 * load time, so it describes the target's levels as they were read, not as they become while this
 * screen is open.
 */
interface OfferedPrompt extends PromptDefinition {
  /** The target has a level of this name. */
  readonly isTaken: boolean;
}

/**
 * Serves as the logger's name, the library's failure label and the name given to EditScreen.
 */
const NAME = 'PromptLibraryScreen';
const log = logger.child(NAME);

/**
 * Ticking a row only collects its id; nothing is written to the target until EditScreen calls
 * save. Adding a new prompt is different: it goes into the library at once, whether or not the
 * screen is saved afterwards.
 */
export function PromptLibraryScreen() {
  const { targetId } = useRoute<RouteProp<StudentsParams, 'PromptLibrary'>>().params;
  const userId = useAuthStore((state) => state.userId);
  const palette = usePalette();
  const readableColumn = useReadableColumnStyle();
  // Holds just what was ticked here. Levels that the target already has show as ticked through
  // isTaken instead, so they don't make the screen dirty.
  const [chosenIds, setChosenIds] = useState<readonly string[]>([]);
  // The loader keeps its identity between renders and changes only with the target or the user.
  // The items it yields are searched by promptMatchesSearch.
  const library = useFilteredLibrary({
    failure: NAME,
    load: useCallback(() => loadOfferedPrompts(targetId, userId), [targetId, userId]),
    matchesFilter: promptMatchesSearch,
  });
  // Works on the latest ids rather than those of the render, so calls in quick succession build on
  // each other. With a and b chosen, toggling a leaves b, and toggling c then gives b, c.
  const toggle = (id: string) =>
    setChosenIds((ids) => (ids.includes(id) ? ids.filter((other) => other !== id) : [...ids, id]));
  // Filters all items and not the filtered ones, so a ticked prompt that the search hides is still
  // saved. They go in library order: with A, B, C listed, ticking C and then A passes A, C.
  const save = () =>
    addPromptLevels(
      targetId,
      library.items.filter(({ id }) => chosenIds.includes(id)),
    );
  /** It is there and chosen at once: who presses "OK" after the last letter wants it, too. */
  const add = async (name: string, authorId: string) => {
    // The id is made here and not by the insert, as the row, the choice and the stored definition
    // have to share it before the write ends.
    const prompt = { id: generateId(), name, description: null, scoreAsCorrect: false };
    library.setItems((items) => [...items, { ...prompt, isOwn: true, isTaken: false }]);
    toggle(prompt.id);
    try {
      await insertPromptDefinition(prompt, authorId);
    } catch (error) {
      // Takes back the row that was shown ahead of the write; going by id leaves alone other rows
      // that came in meanwhile.
      library.setItems((items) => items.filter(({ id }) => id !== prompt.id));
      toggle(prompt.id);
      // NewPromptRow tells the user and brings the text back, which it can do only if the failure
      // reaches it.
      throw error;
    }
  };
  return (
    <EditScreen name={NAME} title="Prompt Library" isDirty={chosenIds.length > 0} onSave={save}>
      <View style={[styles.fill, styles.content, readableColumn]}>
        <SearchField
          value={library.search}
          onChangeText={library.setSearch}
          placeholder="Search prompts"
          accessibilityLabel="Search prompts"
          theme={palette}
        />
        {library.isLoading && library.items.length === 0 ? (
          <Spinner size="large" color={palette.primary} style={styles.fill} />
        ) : library.isUnknown ? (
          <ReadFailure onRetry={library.readAgain} />
        ) : (
          <ScrollView keyboardShouldPersistTaps="handled">
            <GroupedList separatorHeight={0}>
              {library.filteredItems.map((item) => (
                <CheckRow
                  key={item.id}
                  label={item.name}
                  detail={item.description}
                  isChecked={item.isTaken || chosenIds.includes(item.id)}
                  disabled={item.isTaken}
                  onPress={() => toggle(item.id)}
                />
              ))}
              {library.filteredItems.length === 0 ? (
                <Text style={[styles.empty, { color: palette.textSecondary }]}>
                  {library.items.length > 0 ? 'No prompts match' : 'There are no prompts in the library yet.'}
                </Text>
              ) : null}
              {userId ? <NewPromptRow add={(name) => add(name, userId)} /> : null}
            </GroupedList>
          </ScrollView>
        )}
      </View>
    </EditScreen>
  );
}

/**
 * Reads definitions and levels side by side. If either read fails the whole load fails, so no
 * prompt is offered without knowing whether it is taken.
 */
async function loadOfferedPrompts(targetId: string, userId: string | null): Promise<OfferedPrompt[]> {
  const [definitions, levels] = await Promise.all([
    listPromptDefinitions(userId),
    listPromptLevelsForTarget(targetId),
  ]);
  // Names are compared in lower case, so a level "Verbal" also takes the definition "verbal".
  // Deleted levels don't count: a prompt whose level was removed from the target can be chosen
  // again.
  const taken = new Set(levels.filter(({ isDeleted }) => !isDeleted).map(({ name }) => name.toLowerCase()));
  return definitions.map((definition) => ({
    ...definition,
    isTaken: taken.has(definition.name.toLowerCase()),
  }));
}

/**
 * A hit in either the name or the description is enough.
 */
function promptMatchesSearch({ name, description }: PromptDefinition, text: string): boolean {
  return [name, description].some((value) => containsText(value, text));
}

/** Adds a prompt of the clinician's own to the library. */
function NewPromptRow({ add }: { readonly add: (name: string) => Promise<void> }) {
  // The hook holds the typed name and whether the row is open; submit closes the row first and
  // opens it again only if the write fails.
  const { name, close, reopen, row } = useInlineAddText();
  const submit = () => {
    close();
    // An empty name just closes the row, with no write and no message.
    if (!name) return;
    // The name is the one from this render, so it is still at hand for reopen after close. Nothing
    // waits for the promise, hence the catch here: otherwise the rejection would go unhandled.
    add(name).catch((error: unknown) => {
      log.error('Failed to add a prompt to the library', error);
      reopen(name);
      Alert.alert('Error', 'Could not add the prompt. Please try again.');
    });
  };
  return (
    <View style={styles.add}>
      <InlineAddRow
        {...row}
        label="Add prompt"
        placeholder="Name of the prompt"
        onSubmit={submit}
        hideDivider
      />
    </View>
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  content: { paddingTop: spacing.sm },
  empty: { ...typography.subhead, padding: spacing.lg, textAlign: 'center' },
  add: { paddingHorizontal: spacing.md },
});
