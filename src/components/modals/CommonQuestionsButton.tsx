// The help button of screens that have something to explain about what they show, and the sheet with its answers.
import { useEffect, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { featureFlagService } from '../../ground/flags/featureFlagService';
import { spacing, typography } from '../../ground/theme/themeTokens';
import { Touchable } from '../buttons/Touchable';
import { LocalFlagMarker } from '../display/LocalFlagMarker';
import { useFeatureFlagRevision } from '../hooks/useFeatureFlagRevision';
import { usePalette } from '../hooks/usePalette';
import { Icon } from '../icons/Icon';
import { BottomSheet } from './BottomSheet';
import { HelpAnswer } from './HelpAnswer';
import { type HelpNow, HelpNowBox } from './HelpNowBox';

/**
 * Shows a help button while there are items and the feature flag is on, and otherwise renders
 * nothing. A press sets local state that opens a BottomSheet, which lists each question with an
 * optional live summary and its laid-out answer. Questions serve as React keys, so they must
 * differ within one list.
 */
export interface HelpItem {
  readonly question: string;
  readonly now?: HelpNow | null;
  /** Paragraphs separated by a blank line; one that begins with "• " is a rule. */
  readonly answer: string;
  /**
   * Matched by position to the paragraphs after the last rule: the first name goes to the first
   * note. Notes beyond the list get a default icon, and an answer without rules uses none of them.
   */
  readonly noteIcons?: readonly string[];
}

export interface CommonQuestionsButtonProps {
  /** Null while the screen has nothing to explain. */
  readonly items: readonly HelpItem[] | null;
  readonly title?: string;
  /**
   * Also the stem of the ids inside the sheet: "help-button" yields "help-button-close",
   * "help-button-now" and "help-button-rules". With several items the last two can occur more than
   * once.
   */
  readonly testID?: string;
  readonly color?: string;
}

const FLAG = 'enableHiddenTargetsNotice';

export function CommonQuestionsButton(props: CommonQuestionsButtonProps) {
  const { items, title = 'Common questions', testID = 'help-button', color } = props;
  // Called for its effect on rendering, as its result is unused. `isEnabled` below is a plain
  // call, not a hook, so it subscribes this component to nothing.
  useFeatureFlagRevision();
  const palette = usePalette();
  const [isOpen, setIsOpen] = useState(false);
  // An empty list still counts as shown; null alone hides the button. TypeScript also narrows
  // `items` through this constant, which is why `items.map` below needs no further null check.
  const shown = items !== null && featureFlagService.isEnabled(FLAG);
  // Returning null does not unmount this component, so `isOpen` would survive while the button is
  // hidden and the sheet would open by itself once items came back. The effect has to stay above
  // the early return, because hooks must run in the same order in every render.
  useEffect(() => {
    if (!shown) setIsOpen(false);
  }, [shown]);
  if (!shown) return null;
  const close = () => setIsOpen(false);
  return (
    <View style={styles.row}>
      <LocalFlagMarker flag={FLAG} />
      <Touchable
        accessibilityRole="button"
        accessibilityLabel={title}
        accessibilityHint="Opens answers to common questions about this screen"
        testID={testID}
        onPress={() => setIsOpen(true)}
        style={styles.button}
      >
        <Icon name="help-circle-outline" size={22} color={color ?? palette.primary} />
      </Touchable>
      <BottomSheet
        visible={isOpen}
        title={title}
        onClose={close}
        closeLabel="Done"
        closeTestID={`${testID}-close`}
        theme={palette}
      >
        {items.map((item) => (
          <View key={item.question} style={styles.item}>
            <Text
              accessibilityRole="header"
              aria-level={2}
              style={[typography.headline, { color: palette.text }]}
            >
              {item.question}
            </Text>
            {item.now ? <HelpNowBox now={item.now} testID={`${testID}-now`} theme={palette} /> : null}
            <HelpAnswer answer={item.answer} noteIcons={item.noteIcons} testID={testID} theme={palette} />
          </View>
        ))}
      </BottomSheet>
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center' },
  button: { width: 44, height: 44, alignItems: 'center', justifyContent: 'center' },
  item: { gap: spacing.smd, paddingBottom: spacing.md },
});
