// A titled card of the learner's profile. Off the desktop its content can be folded away.
import { type ReactNode, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../../components/hooks/usePalette';
import { CollapsibleSection } from '../../../components/lists/CollapsibleSection';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { DEVICE_CLASS } from './deviceClass';

export interface ProfileSectionCardProps {
  readonly title: string;
  /** At the right of the title. */
  readonly action?: ReactNode;
  /**
   * True by default on the desktop and false elsewhere. Pass true to keep a card from being folded
   * on a phone or tablet too.
   */
  readonly staysOpen?: boolean;
  readonly children?: ReactNode;
}

/**
 * Draws either a plain header with the content below it, or a section that folds. `action` is part
 * of the plain header only, so a card that needs its action on each device must also set
 * `staysOpen`.
 */
export function ProfileSectionCard(props: ProfileSectionCardProps) {
  const { title, action, staysOpen = DEVICE_CLASS === 'desktop', children } = props;
  const palette = usePalette();
  // Cards start unfolded, and each remembers its own state only while it is mounted. A card that
  // stays open doesn't use it.
  const [expanded, setExpanded] = useState(true);
  return (
    <View style={[styles.card, { backgroundColor: palette.surface }]}>
      {staysOpen ? (
        <>
          <View style={styles.header}>
            <Text accessibilityRole="header" aria-level={2} style={[styles.title, { color: palette.text }]}>
              {title}
            </Text>
            {action}
          </View>
          {children}
        </>
      ) : (
        <CollapsibleSection
          title={title}
          titleStyle={styles.title}
          expanded={expanded}
          onToggle={() => setExpanded(!expanded)}
        >
          {children}
        </CollapsibleSection>
      )}
    </View>
  );
}

/**
 * The title may shrink, so a long one wraps and leaves room for the action at its right.
 */
const styles = StyleSheet.create({
  card: { padding: spacing.md, gap: spacing.smd, borderRadius: 14 },
  header: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', minHeight: 28 },
  title: { ...typography.title3, flexShrink: 1 },
});
