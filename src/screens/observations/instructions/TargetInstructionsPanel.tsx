// Everything that a clinician needs to know to run the open target, for reading only.
import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../../components/hooks/usePalette';
import { goalStatusDisplayFromLifecycle } from '../../../components/icons/goalStatusDisplay';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import type { TargetListItem } from '../../../services/observations/TargetListItem';
import { behaviorInstructionSections } from './behaviorInstructionSections';
import { skillInstructionSections } from './skillInstructionSections';

export interface TargetInstructionsPanelProps {
  readonly target: TargetListItem;
  /** Stands above the instructions. */
  readonly instructionsNote?: ReactNode;
}

/**
 * Whatever isn't a behaviour is shown as a skill. The two section functions are called, not
 * rendered as components, so they must not use hooks themselves: which one runs depends on the
 * target, and React needs the same hooks in each render.
 */
export function TargetInstructionsPanel({ target, instructionsNote }: TargetInstructionsPanelProps) {
  return (
    <View style={styles.panel}>
      <StatusPill target={target} />
      <Breadcrumb target={target} />
      {instructionsNote}
      {target.type === 'behavior' ? behaviorInstructionSections(target) : skillInstructionSections(target)}
    </View>
  );
}

interface TargetProps {
  readonly target: TargetListItem;
}

function StatusPill({ target }: TargetProps) {
  // Status and achievement status together decide the pill; without a display for them there is
  // none.
  const display = goalStatusDisplayFromLifecycle(target.status, target.achievementStatusId);
  if (!display) return null;
  // Icon keeps its capital because JSX takes a lower-case tag for a built-in element.
  const { label, color, Icon } = display;
  // As an image with a label the pill is read as one thing, for example "Status: Mastered" for the
  // label "Mastered".
  return (
    <View
      role="img"
      accessibilityLabel={`Status: ${label}`}
      style={[styles.pill, { backgroundColor: color }]}
    >
      <Icon size={16} color="#FFFFFF" />
      <Text style={styles.status}>{label}</Text>
    </View>
  );
}

/** Where the target stands in the care plan. */
function Breadcrumb({ target }: TargetProps) {
  // Called before the early return below, as hooks have to run in every render.
  const palette = usePalette();
  const { type, name, domainName, subDomainName, goalName } = target;
  // The second place is the behaviour's own name, or the subdomain for a skill. Missing and empty
  // names are filtered out before joining, so a lone domain reads "Language" without a trailing
  // slash.
  const places = [domainName, type === 'behavior' ? name : subDomainName].filter(Boolean);
  // The goal's name hangs on the places: with neither of them it isn't shown either.
  if (places.length === 0) return null;
  return (
    <View>
      <Text style={[typography.footnote, { color: palette.textSecondary }]}>{places.join(' / ')}</Text>
      {goalName ? <Text style={[typography.headline, { color: palette.text }]}>{goalName}</Text> : null}
    </View>
  );
}

/**
 * The pill's radius of 18 is half its least height of 36, which makes the ends fully round.
 * Changing one means changing the other.
 */
const styles = StyleSheet.create({
  panel: { gap: spacing.smd },
  pill: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: spacing.sm,
    minHeight: 36,
    borderRadius: 18,
  },
  status: { ...typography.headline, fontSize: 19, fontWeight: '700', color: '#FFFFFF' },
});
