// The actions of the observation form on the desktop, with the reason why it can't be saved yet.
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../../components/buttons/Touchable';
import { usePalette } from '../../../../components/hooks/usePalette';
import { accessibilityHintProps } from '../../../../components/page/accessibilityHintProps';
import { useReadableColumnStyle } from '../../../../components/page/layoutHooks';
import { EDGE_TO_EDGE } from '../../../../ground/theme/edgeToEdge';
import { borderRadius, spacing, typography } from '../../../../ground/theme/themeTokens';
import { ABC_SAVE_BLOCKED_REASON_ID } from '../../../../shared/observations/abcObservationEntry';
import { BlockedReason } from './BlockedReason';
import type { EntryAction, EntryActions } from './entryActions';

export interface EntryFooterProps {
  readonly actions: EntryActions;
  /**
   * Null when nothing stands in the way of saving. The same text feeds the visible line and the
   * hints of both save buttons.
   */
  readonly blockedReason: string | null;
}

/**
 * Finishing later is optional: without that action its button is left out. It gets no blocked
 * reason even when there is one, because the reason is about saving. The primary button comes last
 * and so stands at the right end of the row.
 */
export function EntryFooter({ actions, blockedReason }: EntryFooterProps) {
  const palette = usePalette();
  const readableColumn = useReadableColumnStyle();
  const { finishLater, saveAdd, saveBack } = actions;
  return (
    <View
      dataSet={EDGE_TO_EDGE}
      style={[styles.footer, { backgroundColor: palette.surface, borderTopColor: palette.separator }]}
    >
      <View style={[styles.column, readableColumn]}>
        <BlockedReason reason={blockedReason} />
        <View style={styles.buttons}>
          {finishLater ? <FooterButton action={finishLater} /> : null}
          <FooterButton action={saveAdd} blockedReason={blockedReason} />
          <FooterButton action={saveBack} blockedReason={blockedReason} isPrimary />
        </View>
      </View>
    </View>
  );
}

/**
 * The reason only explains, and doesn't disable the button: that hangs on the action's isEnabled
 * alone.
 */
interface FooterButtonProps {
  readonly action: EntryAction;
  readonly blockedReason?: string | null;
  readonly isPrimary?: boolean;
}

function FooterButton({ action, blockedReason, isPrimary = false }: FooterButtonProps) {
  const { id, title, isEnabled, run } = action;
  const palette = usePalette();
  // Links the button to the line that BlockedReason renders under the same id, so assistive
  // technology can tell why saving is blocked. That text exists only while there is a reason.
  const { hint, describedBy } = accessibilityHintProps(blockedReason, ABC_SAVE_BLOCKED_REASON_ID);
  // Both looks set a border colour, since the shared style draws a border of 1 on every button.
  // The primary one takes the colour of its fill, which hides the border yet keeps the buttons
  // equally high. The others have no fill, so the footer's surface shows through.
  const look = isPrimary
    ? { backgroundColor: palette.primaryFillStrong, borderColor: palette.primaryFillStrong }
    : { borderColor: palette.border };
  return (
    <Touchable
      accessibilityRole="button"
      accessibilityLabel={title}
      accessibilityHint={hint}
      aria-describedby={describedBy}
      accessibilityState={{ disabled: !isEnabled }}
      disabled={!isEnabled}
      testID={`abc-${id}`}
      onPress={run}
      style={[styles.button, look, !isEnabled && styles.disabled]}
    >
      <Text style={[typography.callout, { color: isPrimary ? '#FFFFFF' : palette.text }]}>{title}</Text>
    </Touchable>
  );
}

/**
 * The buttons wrap onto a further line when the column is too narrow for them, and stay aligned to
 * the right.
 */
const styles = StyleSheet.create({
  footer: { paddingVertical: spacing.smd, borderTopWidth: StyleSheet.hairlineWidth },
  column: { gap: spacing.sm, paddingHorizontal: spacing.md },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'flex-end', gap: spacing.smd },
  button: {
    minHeight: 44,
    justifyContent: 'center',
    paddingHorizontal: spacing.lg,
    borderWidth: 1,
    borderRadius: borderRadius.smd,
  },
  disabled: { opacity: 0.4 },
});
