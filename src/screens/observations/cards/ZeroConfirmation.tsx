// States that a behaviour did not occur: a zero that somebody has seen, unlike a target without data.
import { StyleSheet, Text, View } from 'react-native';
import { InfoBanner } from '../../../components/banners/InfoBanner';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { DURATION_TYPE_UNCONFIGURED_MESSAGE } from '../../../config/measures';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import type { TargetListItem } from '../../../services/observations/TargetListItem';
import { lacksDurationType } from '../../../services/observations/targetRules';
import { useDataCollectionStore } from '../../../stores/observations/useDataCollectionStore';
import { NoDataCard } from '../score/NoDataCard';
import { EntryCard } from './EntryCard';

/**
 * The question and the spoken label vary with the caller; the link text itself is fixed.
 */
interface ConfirmZeroLinkProps {
  readonly target: TargetListItem;
  readonly disabled?: boolean;
  readonly question?: string;
  readonly accessibilityLabel?: string;
}

/**
 * The default question ends in a space because the row sets no gap: without it the question would
 * touch the link. `disabled` has to reach three places: the row's opacity, the state told to
 * screen readers, and the press itself.
 */
export function ConfirmZeroLink({
  target,
  disabled = false,
  question = "Didn't occur? ",
  accessibilityLabel = 'Confirm zero count',
}: ConfirmZeroLinkProps) {
  const palette = usePalette();
  const confirm = () => {
    const { confirmZeroBehaviors, markNoResponseForTarget } = useDataCollectionStore.getState();
    // Behaviors and all other targets have separate store actions for a zero. `void` marks the
    // result as deliberately unused: nothing in this component waits for it.
    void (target.type === 'behavior' ? confirmZeroBehaviors(target.id) : markNoResponseForTarget(target.id));
  };
  return (
    <View style={[styles.row, disabled && styles.disabled]}>
      <Text style={[typography.subhead, { color: palette.textSecondary }]}>{question}</Text>
      <Touchable
        accessibilityRole="button"
        accessibilityLabel={accessibilityLabel}
        accessibilityState={{ disabled }}
        disabled={disabled}
        hitSlop={spacing.smd}
        onPress={confirm}
      >
        <Text style={[styles.link, { color: palette.primaryTextStrong }]}>Confirm zero</Text>
      </Touchable>
    </View>
  );
}

/** After a session in which nothing was recorded for the target. */
export function ZeroConfirmation({ target }: { readonly target: TargetListItem }) {
  // Both branches below need the palette, and as a hook it has to come before the first return.
  const palette = usePalette();
  const isBehavior = target.type === 'behavior';
  // Without a duration type the message takes the place of the link, so a zero can't be confirmed
  // from here until the type is set.
  if (lacksDurationType(target)) {
    return (
      <>
        <NoDataCard />
        <InfoBanner message={DURATION_TYPE_UNCONFIGURED_MESSAGE} theme={palette} />
      </>
    );
  }
  // The link is left enabled, as this is shown outside the recording itself. Question and spoken
  // label split on the same test for a behavior as the store action in ConfirmZeroLink; keep the
  // two in step, or the wording and what is saved would part.
  return (
    <>
      <NoDataCard />
      <EntryCard>
        <ConfirmZeroLink
          target={target}
          question={isBehavior ? "Behavior didn't occur? " : "Didn't occur? "}
          accessibilityLabel={isBehavior ? 'Confirm zero occurrences' : 'Confirm zero count'}
        />
        <Text style={[typography.caption1, { color: palette.textSecondary }]}>
          Otherwise, click Edit to add data.
        </Text>
      </EntryCard>
    </>
  );
}

/**
 * The opacity lies on the whole row, so the question fades together with the link.
 */
const styles = StyleSheet.create({
  row: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'center' },
  disabled: { opacity: 0.45 },
  link: { ...typography.subhead, fontWeight: '600', textDecorationLine: 'underline' },
});
