// The way from a learner's profile to the series scheduled for him or her. Shown to those who may read sessions.
import { useNavigation } from '@react-navigation/native';
import type { StackNavigationProp } from '@react-navigation/stack';
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { useConnectivity } from '../../../components/hooks/useConnectivity';
import { useEncounterPermission } from '../../../components/hooks/useEncounterPermission';
import { usePalette } from '../../../components/hooks/usePalette';
import { ListChevron } from '../../../components/lists/ListChevron';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import type { StudentsParams } from '../../../routes/routes';
import { READ_ENCOUNTER_PERMISSIONS } from '../../../services/auth/discovery/encounterPermission';

/**
 * Draws a card that opens SessionRecurrenceList for the given patientId, once the flag is on and
 * the permission has come back as granted. The flag and the connection are read first, since
 * together they make the switch that is handed to the permission hook. Until then the card gives
 * null and its parent shows nothing in its place.
 */
export function RepeatingSessionsCard({ patientId }: { readonly patientId: string }) {
  const navigation = useNavigation<StackNavigationProp<StudentsParams>>();
  const palette = usePalette();
  const isOn = featureFlagService.isEnabled('enableRecurringSessions');
  const isConnected = useConnectivity();
  // Hooks must run in the same order on each render, so this one is called with the flag off as
  // well; the switch goes in as an argument instead of an early return above it.
  const permission = useEncounterPermission(READ_ENCOUNTER_PERMISSIONS, isOn && isConnected);
  // Any value other than 'granted' hides the card, so the way to the series is not offered before
  // the answer is known.
  if (!isOn || permission !== 'granted') return null;
  return (
    <Touchable
      testID="learner-repeating-sessions"
      accessibilityRole="button"
      accessibilityLabel="Repeating sessions"
      onPress={() => navigation.navigate('SessionRecurrenceList', { patientId })}
      style={[styles.card, { backgroundColor: palette.surface }]}
    >
      <View style={styles.texts}>
        <Text style={[typography.headline, { color: palette.text }]}>Repeating sessions</Text>
        <Text style={[typography.subhead, { color: palette.textSecondary }]}>
          Series scheduled for this learner
        </Text>
      </View>
      <ListChevron />
    </Touchable>
  );
}

const styles = StyleSheet.create({
  card: { flexDirection: 'row', alignItems: 'center', padding: spacing.md, borderRadius: 14 },
  texts: { flex: 1 },
});
