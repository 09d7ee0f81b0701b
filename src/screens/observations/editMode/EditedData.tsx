// The observation tab in edit mode: all recorded items, or all trials of a task analysis, with a way to add one.
import { type ComponentType, type ReactNode, useLayoutEffect, useRef } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { SmallButton } from '../../../components/buttons/SmallButton';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { animateNextLayout } from '../../../components/page/animateNextLayout';
import { announceForAccessibility } from '../../../components/page/announceForAccessibility';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import type { TargetListItem } from '../../../services/observations/TargetListItem';
import { isTaskAnalysis } from '../../../services/observations/targetRules';
import type { EntryKind } from '../../../shared/measures/entries';
import { measureOf } from '../../../shared/measures/MEASURES';
import type { EditActions } from '../../../stores/observations/DataCollectionState';
import { useDataCollectionStore } from '../../../stores/observations/useDataCollectionStore';
import { itemLabels, itemNoun } from '../cards/measureWords';
import { TaskAnalysisTrialCard } from '../taskAnalysis/TaskAnalysisTrialCard';
import { expectedTaTrials, withinTrialLevels } from '../taskAnalysis/taskAnalysisRules';
import type { ItemRowProps } from './EditedItemRow';
import { EditRowGroupContext, useEditRowGroup } from './EditRowGroup';
import { completionHint } from './editCompleteness';
import { DttRow, DurationRow, PeriodRateRow, PromptRow, TimeRow } from './itemRows';
import { RemovableRow } from './RemovableRow';
import type { EditSession } from './useEditSession';

interface EditedDataProps {
  readonly target: TargetListItem;
  /**
   * Read here for three things: whether there are changes, whether they are complete, and whether
   * they are being saved.
   */
  readonly edit: EditSession;
}

type ItemRow = ComponentType<ItemRowProps & { readonly target: TargetListItem; readonly number: number }>;
/**
 * Limits the table below to store actions named in this pattern, so a misspelt or unrelated action
 * doesn't compile.
 */
type AddAction = keyof EditActions & `addEdit${string}Component`;

const COUNTED = [TimeRow, 'addEditCountComponent'] as const;
/**
 * Pairs the row that draws an item with the store action that adds one. As a `Record` over all
 * entry kinds it stops compiling when a new kind has no pair.
 */
const ITEM_FORMS: Readonly<Record<EntryKind, readonly [Row: ItemRow, add: AddAction]>> = {
  event: COUNTED,
  episode: [DurationRow, 'addEditDurationComponent'],
  period: [PeriodRateRow, 'addEditRateComponent'],
  trial: [DttRow, 'addEditDttComponent'],
  promptedTrial: [PromptRow, 'addEditPromptComponent'],
  // Trials of steps have a list of their own.
  steps: COUNTED,
  choices: COUNTED,
};

/**
 * Chooses between the list of trials and the list of items, and gives the rows in either a common
 * group. The hint appears only once something was changed and the data is still incomplete. For a
 * task analysis it stands above the list; for items it is handed down to stand below the add
 * button. While a save runs the list is inert, so the data can't be changed under it.
 */
export function EditedData({ target, edit }: EditedDataProps) {
  const group = useEditRowGroup();
  const hint = edit.isDirty && !edit.isComplete ? <Hint text={completionHint(target)} /> : null;
  return (
    <EditRowGroupContext.Provider value={group}>
      {isTaskAnalysis(target) ? hint : null}
      <View inert={edit.isSaving} style={styles.list}>
        {isTaskAnalysis(target) ? (
          <EditedTrials target={target} />
        ) : (
          <EditedItems target={target} hint={hint} />
        )}
      </View>
    </EditRowGroupContext.Provider>
  );
}

interface EditedItemsProps {
  readonly target: TargetListItem;
  /** Stands where an item was just added: the top of a long list is out of sight. */
  readonly hint: ReactNode;
}

/**
 * Draws one row per item of the store's edit list, with the add button beneath. Row type, add
 * action and wording all follow from the target's measure.
 */
function EditedItems({ target, hint }: EditedItemsProps) {
  const items = useDataCollectionStore((state) => state.editComponents);
  const noun = itemNoun(target);
  const [Row, addAction] = ITEM_FORMS[measureOf(target).entry];
  // Worked out for the whole list at once and matched to the rows by index, so both must keep the
  // same order.
  const labels = itemLabels(target, items);
  const { ref, keepInPlace } = usePlaceUnderHand();
  return (
    <>
      <View style={styles.items}>
        {items.map((item, index) => (
          <Row key={item.id} target={target} item={item} number={index + 1} label={labels[index] ?? ''} />
        ))}
      </View>
      <View ref={ref} style={styles.list}>
        <SmallButton
          label={`Add ${noun}`}
          accessibilityLabel={Row === DurationRow ? 'Add occurrence' : undefined}
          onPress={() => {
            // Must come before the item is added, as it notes where the button stands now.
            keepInPlace();
            useDataCollectionStore.getState()[addAction]();
            // Reads the store again, because `items` still holds the list from before the press.
            // The new item is taken to be the last, and its label is what a screen reader
            // announces.
            const added = itemLabels(target, useDataCollectionStore.getState().editComponents).at(-1);
            announceForAccessibility(added ?? '');
          }}
        />
        {hint}
      </View>
    </>
  );
}

/** Who adds several presses on where the hand rests: the page moves by as much as the button would. */
function usePlaceUnderHand() {
  // Points at the view around the add button and the hint. On the web this is a DOM element, hence
  // the casts.
  const ref = useRef<View>(null);
  // The button's distance from the top of the window at the press, or null when no press is
  // pending. A ref, since noting it needs no render: the added item causes one.
  const pressedAt = useRef<number | null>(null);
  const readTop = () => (ref.current as unknown as HTMLElement).getBoundingClientRect().top;
  // Runs after each render, but goes on only when a press is pending. A layout effect comes before
  // the browser paints, so the button isn't seen to jump.
  useLayoutEffect(() => {
    const button = ref.current as unknown as HTMLElement;
    // What scrolls (see restingHand.ts).
    const page = button.closest('[data-records]');
    const { current: top } = pressedAt;
    if (top === null || !page) return;
    // Cleared so that a later render, for instance after typing in a row, doesn't scroll the page
    // again.
    pressedAt.current = null;
    // Down to the lower edge, or a short page couldn't move.
    button.style.minHeight = `${page.getBoundingClientRect().bottom - top}px`;
    // If the button stood at 500 and the new row pushed it to 560, the page scrolls on by 60 and
    // the button is back at 500. With the page's lower edge at 800, the view was made at least 300
    // high just before, so there is enough below it to scroll that far.
    page.scrollTop += readTop() - top;
  });
  const keepInPlace = () => {
    pressedAt.current = readTop();
  };
  return { ref, keepInPlace };
}

/**
 * Draws the trials of a task analysis, fully expanded, and an add button if the target has steps.
 */
function EditedTrials({ target }: { readonly target: TargetListItem }) {
  const trials = useDataCollectionStore((state) => state.editTrials);
  const { removeEditTrial, setEditStepResult, addEditTrial } = useDataCollectionStore.getState();
  // The hint above the trials needs a number greater than 0 here. With 3 expected it appears from
  // the fourth trial on; it only informs, and trials can still be added.
  const expected = expectedTaTrials(target);
  return (
    <>
      {expected > 0 && trials.length > expected ? (
        <Hint text={`Trial count exceeds the target's expected trials (${expected}).`} />
      ) : null}
      {trials.map((trial) => (
        <RemovableRow
          key={trial.id}
          id={trial.id}
          name={`Trial ${trial.trialNumber}`}
          onDelete={() => {
            animateNextLayout();
            // The card's own remove control calls `askDelete`, so a trial leaves the store only
            // when its row reports the deletion.
            removeEditTrial(trial.id);
          }}
        >
          {(askDelete) => (
            <TaskAnalysisTrialCard
              trial={trial}
              isExpanded
              isEditMode
              isLiveMode={false}
              sdInstructions={target.sdInstructions}
              allSteps={target.taAllSteps}
              promptLevels={withinTrialLevels(target)}
              onSetEditStepResult={setEditStepResult}
              onRemoveTrial={askDelete}
            />
          )}
        </RemovableRow>
      ))}
      {target.taskAnalysisSteps?.length ? (
        <SmallButton
          label="Add Trial"
          accessibilityLabel="Add trial"
          onPress={() => {
            animateNextLayout();
            addEditTrial();
            // `trials` in this closure is the list from before the press, so the new trial's
            // number comes from the store itself.
            const added = useDataCollectionStore.getState().editTrials.at(-1);
            announceForAccessibility(`Trial ${added?.trialNumber}`);
          }}
        />
      ) : null}
    </>
  );
}

/**
 * The `status` role makes this a polite live region: screen readers can read the hint out without
 * the focus moving to it.
 */
function Hint({ text }: { readonly text: string }) {
  const palette = usePalette();
  return (
    <View role="status" style={[styles.hint, { backgroundColor: palette.warningBackgroundSoft }]}>
      <Icon name="alert-circle" size={20} color={palette.statusIncomplete} />
      <Text style={[styles.hintText, { color: palette.text }]}>{text}</Text>
    </View>
  );
}

/**
 * The rows of `items` lie 1 apart in a rounded box, and `overflow` cuts their corners to its
 * shape.
 */
const styles = StyleSheet.create({
  list: { gap: spacing.smd },
  // Room for the row that is added last, above the button that stays where it is.
  items: { gap: 1, borderRadius: 14, overflow: 'hidden', minHeight: 52, justifyContent: 'flex-end' },
  hint: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    padding: spacing.smd,
    borderRadius: 12,
  },
  hintText: { ...typography.footnote, flex: 1 },
});
