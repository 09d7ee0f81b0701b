// The ABC observations that were begun in a session and not finished. They hold up the end of the session, so each card
// offers to finish or to discard its observation.

import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../../components/buttons/Touchable';
import { usePalette } from '../../../../components/hooks/usePalette';
import { borderRadius, cardShadow, spacing, typography } from '../../../../ground/theme/themeTokens';
import type { AbcSessionObservation } from '../../../../services/behaviors/abcObservations';
import { abcStartedSuffix } from './abcStartedSuffix';

/**
 * The contract between the list and its caller. Nothing is changed here: a finished or discarded
 * card goes away only when the caller passes items without it.
 */
export interface UnfinishedAbcCardsProps {
  readonly items: readonly AbcSessionObservation[];
  /**
   * When true the cards still show, but without either button, so neither callback can be called
   * from here.
   */
  readonly readOnly: boolean;
  readonly onFinish: (item: AbcSessionObservation) => void;
  readonly onDiscard: (item: AbcSessionObservation) => void;
}

/**
 * Every prop but the items goes on to each card as it is, so a prop added to the interface reaches
 * the cards without a change here. An empty list draws nothing at all, not even a heading.
 */
export function UnfinishedAbcCards({ items, ...props }: UnfinishedAbcCardsProps) {
  return items.map((item) => <UnfinishedAbcCard key={item.observationId} item={item} {...props} />);
}

/**
 * Derived from the list's props so that the two can't drift apart.
 */
type UnfinishedAbcCardProps = Omit<UnfinishedAbcCardsProps, 'items'> & {
  readonly item: AbcSessionObservation;
};

/**
 * The line under the name joins the captured labels and adds the start: labels "A" and "B" give "A
 * · B · started " and the time. An empty list joins to an empty string, which is why || picks the
 * fallback. The brackets around that choice matter: + binds tighter than ||, so without them the
 * start would be lost whenever there are labels.
 */
function UnfinishedAbcCard({ item, readOnly, onFinish, onDiscard }: UnfinishedAbcCardProps) {
  const { observationId, behaviorName, capturedLabels } = item;
  const palette = usePalette();
  return (
    <View
      testID={`abc-unfinished-${observationId}`}
      style={[styles.card, { backgroundColor: palette.card, borderLeftColor: palette.warning }]}
    >
      <Text style={[styles.overline, { color: palette.warningTextOnTint }]}>UNFINISHED</Text>
      <Text style={[typography.headline, { color: palette.text }]}>{behaviorName}</Text>
      <Text style={[typography.subhead, { color: palette.textSecondary }]}>
        {(capturedLabels.join(' · ') || 'Nothing captured yet') + abcStartedSuffix(item)}
      </Text>
      {readOnly ? null : (
        <View style={styles.buttons}>
          <CardButton
            label="Finish"
            accessibilityLabel={`Finish the unfinished ABC observation for ${behaviorName}`}
            testID={`abc-finish-${observationId}`}
            color={palette.primaryTextStrong}
            onPress={() => onFinish(item)}
          />
          <CardButton
            label="Discard"
            accessibilityLabel={`Discard the unfinished ABC observation for ${behaviorName}`}
            testID={`abc-discard-${observationId}`}
            color={palette.errorTextStrong}
            onPress={() => onDiscard(item)}
          />
        </View>
      )}
    </View>
  );
}

/**
 * The visible label is the same on every card, so accessibilityLabel has to name the behavior too.
 */
interface CardButtonProps {
  readonly label: string;
  readonly accessibilityLabel: string;
  readonly testID: string;
  readonly color: string;
  readonly onPress: () => void;
}

/**
 * One color serves both border and text; the test id, the spoken label and the handler pass
 * straight through to Touchable.
 */
function CardButton({ label, color, ...props }: CardButtonProps) {
  return (
    <Touchable accessibilityRole="button" {...props} style={[styles.button, { borderColor: color }]}>
      <Text style={[typography.callout, { color }]}>{label}</Text>
    </Touchable>
  );
}

const styles = StyleSheet.create({
  card: {
    marginHorizontal: spacing.md,
    marginBottom: spacing.smd,
    padding: spacing.smd,
    gap: 2,
    borderLeftWidth: 4,
    borderRadius: borderRadius.sm,
    ...cardShadow,
  },
  overline: { ...typography.caption1, fontWeight: '700', letterSpacing: 0.8 },
  buttons: { flexDirection: 'row', gap: spacing.sm, marginTop: spacing.sm },
  button: {
    minHeight: 36,
    paddingHorizontal: spacing.md,
    borderWidth: 1,
    borderRadius: borderRadius.sm,
    alignItems: 'center',
    justifyContent: 'center',
  },
});
