// Asks which of the client's caregivers signs; nothing when there are none on file.
import { StyleSheet, Text, View } from 'react-native';
import { SmallButton } from '../../../components/buttons/SmallButton';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { GroupedList, ThemedListRow } from '../../../components/lists/GroupedList';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import type { CaregiverSigners } from './useCaregiverSigners';

export interface CaregiverSignerPickerProps {
  /**
   * `selectedId` is null until someone is picked. Any object with these five parts is enough to
   * render the picker.
   */
  readonly signers: Pick<CaregiverSigners, 'caregivers' | 'read' | 'selectedId' | 'select' | 'retry'>;
  /** A signature is drawn: it stays with the person who was picked for it. */
  readonly locked: boolean;
}

/**
 * Holds no state: a tap calls `select` with the row's id, and the checkmark follows once
 * `selectedId` comes back changed. The failure message and the list are decided separately, so
 * caregivers that are still held stay visible under a failed read. An empty list without a failure
 * renders nothing.
 */
export function CaregiverSignerPicker({ signers, locked }: CaregiverSignerPickerProps) {
  const { caregivers, read, selectedId, select, retry } = signers;
  const { text, textSecondary, primary } = usePalette();
  // Rows are disabled only when a signature is drawn and somebody is picked. With a drawing and
  // `selectedId` null they still take a tap, because otherwise a signature drawn before the choice
  // could never get its signer. With a drawing and id 'a' selected, the whole list is fixed,
  // including 'a' itself.
  return (
    <>
      {read === 'failed' ? (
        <View style={styles.failure}>
          <Text accessibilityLiveRegion="polite" style={[typography.subhead, { color: text }]}>
            The client’s caregivers didn’t load.
          </Text>
          <SmallButton
            label="Try again"
            accessibilityLabel="Try again to load the caregivers"
            onPress={retry}
          />
        </View>
      ) : null}
      {caregivers.length > 0 ? (
        <View role="radiogroup" aria-label="Who is signing?">
          <Text style={[typography.footnote, { color: textSecondary }]}>Who is signing?</Text>
          <GroupedList separatorInset={spacing.md} style={styles.list}>
            {caregivers.map(({ id, name, role }) => (
              <ThemedListRow
                key={id}
                label={name || 'Unknown'}
                sublabel={role || 'Participant'}
                hideChevron
                trailing={id === selectedId ? <Icon name="checkmark" size={22} color={primary} /> : null}
                accessibilityRole="radio"
                accessibilityState={{ selected: id === selectedId }}
                disabled={locked && selectedId !== null}
                style={id === selectedId && styles.picked}
                onPress={() => select(id)}
              />
            ))}
          </GroupedList>
        </View>
      ) : null}
    </>
  );
}

const styles = StyleSheet.create({
  failure: { gap: spacing.sm },
  list: { marginHorizontal: 0 },
  // Who signs has to be read also when it can't be changed any more.
  picked: { opacity: 1 },
});
