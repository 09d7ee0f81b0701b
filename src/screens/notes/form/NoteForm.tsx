// The form in which a session note is written, over the button that opens its narrative for review.
import { useEffect, useMemo } from 'react';
import { Keyboard, Pressable, StyleSheet, View } from 'react-native';
import { FadingBottomBar } from '../../../components/buttons/FadingBottomBar';
import { PrimaryActionButton } from '../../../components/buttons/PrimaryActionButton';
import { CaretFollowingScrollView } from '../../../components/fields/CaretFollowingScrollView';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { useFooterGrowth } from '../../../components/hooks/useFooterGrowth';
import { KEYBOARD_SCROLL_PROPS } from '../../../components/page/keyboard';
import { useIsDesktop, useReadableColumnStyle } from '../../../components/page/layoutHooks';
import { spacing } from '../../../ground/theme/themeTokens';
import {
  FieldDetailsContext,
  type FieldDetailsRenderer,
} from '../../../services/notes/fields/FieldDetailsContext';
import { fieldPrintsSessionInsights } from '../../../services/notes/narrative/insightCategories';
import { SessionDataDetailsButton } from '../insights/SessionDataDetailsButton';
import { useShownNote } from '../model/NoteContext';
import { isPlainNote, type NoteState } from '../model/NoteState';
import { showsInsights } from '../model/useShownNoteValue';
import type { SessionNoteTabProps } from '../SessionNoteTabProps';
import { NoteSections } from './NoteSections';

export interface NoteFormProps extends Pick<SessionNoteTabProps, 'onReviewActionChange'> {
  /**
   * Space at the bottom that both the button bar and the end of the scrolled content have to
   * clear.
   */
  readonly tabBarHeight: number;
  readonly onReview: () => void;
}

/**
 * Room for the bar with the review button at its usual height; growth is added for a taller one.
 */
const FOOTER_SPACE = 80;

export function NoteForm({ tabBarHeight, onReview, onReviewActionChange }: NoteFormProps) {
  const { note, state, insights } = useShownNote();
  const column = useReadableColumnStyle();
  const { growth, onLayout } = useFooterGrowth();
  const fieldDetails = useFieldDetails();
  // The button moves out only if the window is wide and someone takes it; otherwise it stays in
  // the form. useIsDesktop has to stand first: after the && it would be skipped on some renders,
  // which breaks the rules of hooks.
  const isHandedOver = useIsDesktop() && onReviewActionChange !== undefined;
  // With a tab bar of 50 and a growth of 10 this is 140 plus spacing.lg. The covered height below
  // is 140 as well, or only 50 when the button is handed over and no bar lies over the form.
  const paddingBottom = tabBarHeight + spacing.lg + FOOTER_SPACE + growth;
  // Ends the naming of an entry when the press falls on empty space. The overlay that calls it
  // comes before the sections, so it lies beneath them and their own controls still get their
  // presses.
  const dismiss = () => {
    Keyboard.dismiss();
    note.commitInlineEntry();
  };
  return (
    <View style={styles.form}>
      <CaretFollowingScrollView
        {...KEYBOARD_SCROLL_PROPS}
        testID={testIdOf(state)}
        coveredHeight={isHandedOver ? tabBarHeight : tabBarHeight + FOOTER_SPACE + growth}
        contentContainerStyle={{ paddingTop: spacing.sm, paddingBottom }}
      >
        {state.inlineEntry ? (
          <Pressable
            testID="input-dismiss-overlay"
            accessible={false}
            tabIndex={-1}
            onPress={dismiss}
            style={StyleSheet.absoluteFill}
          />
        ) : null}
        <FieldDetailsContext.Provider value={fieldDetails}>
          <View style={column}>
            <NoteSections />
          </View>
        </FieldDetailsContext.Provider>
      </CaretFollowingScrollView>
      {isHandedOver ? (
        <ReviewActionHandover onReview={onReview} onReviewActionChange={onReviewActionChange} />
      ) : (
        <FadingBottomBar bottom={tabBarHeight}>
          <PrimaryActionButton
            label="Review Session Note"
            onPress={onReview}
            disabled={insights.loading}
            onLayout={onLayout}
          />
        </FadingBottomBar>
      )}
    </View>
  );
}

/** Fields that a direct treatment fills in offer the data behind their text. */
function useFieldDetails(): FieldDetailsRenderer | null {
  const { state, sections, insights } = useShownNote();
  // Both conditions are needed: another kind of note gets no details button even if it shows
  // insights.
  const isOffered = state.templateType === 'directTreatment' && showsInsights(state);
  // The renderer is a context value, so a new function on each render would render all its readers
  // again.
  return useMemo(() => {
    if (!isOffered) return null;
    // One such field in any section is enough, and every button is told the same.
    const summaryPrinted = sections.some(({ fields }) => fields.some(fieldPrintsSessionInsights));
    const details = { ...insights, summaryPrinted };
    return (field, name) => <SessionDataDetailsButton field={field} name={name} details={details} />;
  }, [isOffered, sections, insights]);
}

function testIdOf(state: NoteState): string {
  // Has to be asked before the template type, or a plain note would get one of the two other ids.
  if (isPlainNote(state)) return 'session-note-notemplate-scroll';
  return state.templateType === 'directTreatment' ? 'session-note-dt-scroll' : 'session-note-ndt-scroll';
}

/**
 * Both callbacks are required here, as the component is mounted only once the form knows that it
 * has a taker.
 */
type HandoverProps = Required<Pick<NoteFormProps, 'onReview' | 'onReviewActionChange'>>;

/** A wide window has the button in its toolbar. */
function ReviewActionHandover({ onReview, onReviewActionChange }: HandoverProps) {
  // The button in the toolbar is disabled while insights load, just like the one in the form.
  const { loading } = useShownNote().insights;
  const onPress = useEventCallback(onReview);
  const change = useEventCallback(onReviewActionChange);
  // Hands the action over after mounting and again when loading changes.
  useEffect(() => change({ onPress, disabled: loading }), [change, onPress, loading]);
  // Takes the action back when the form goes away, or the toolbar would keep a button for a form
  // that is gone. As the cleanup of the effect above, it would also send null at each change of
  // loading.
  useEffect(() => () => change(null), [change]);
  return null;
}

const styles = StyleSheet.create({ form: { flex: 1 } });
