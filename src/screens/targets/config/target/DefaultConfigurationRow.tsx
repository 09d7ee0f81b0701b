/*
 * Shows a row that opens the library target's configuration screen, to be filled in from this
 * target, and tells with a separate check when the row may be offered. The check wants an editor,
 * a library definition of the target's own and two feature flags that are both on. The row repeats
 * none of this, so a caller has to ask first. It hands on the stored form and not the values being
 * edited, which is why it is disabled while there are unsaved edits.
 */
import { useNavigation } from '@react-navigation/native';
import { StyleSheet, View } from 'react-native';
import { LocalFlagMarker } from '../../../../components/display/LocalFlagMarker';
import { GroupedList } from '../../../../components/lists/GroupedList';
import { featureFlagService } from '../../../../ground/flags/featureFlagService';
import { spacing } from '../../../../ground/theme/themeTokens';
import { ConfigurationRow } from '../../../behaviors/configuration/ConfigurationRow';
import type { CarePlanNavigation } from '../../../carePlan/CarePlanNavigation';
import type { TargetForm } from './useTargetForm';

const LABEL = 'Save as Default Configuration';
/**
 * Taken off both offsets of the marker, which moves it 6 units up and 6 to the left of where the
 * spacing alone would put it.
 */
const MARKER_OVERLAP = 6;

/** Only for a target that was made from the clinician's own library target. */
export const offersDefaultConfiguration = ({ saved, canChangePhase: isEditor }: TargetForm): boolean =>
  isEditor &&
  saved.form.ownDefinitionId !== null &&
  featureFlagService.isEnabled('enableDefaultTargetConfiguration') &&
  featureFlagService.isEnabled('enableDefaultConfigurationFromTarget');

/** Takes the stored settings over to the library target, to be looked over there. */
export function DefaultConfigurationRow({ form: { saved, isDirty } }: { readonly form: TargetForm }) {
  const { id, ownDefinitionId, carePlanId, name, goalName, domainName, subDomainName } = saved.form;
  const navigation = useNavigation<CarePlanNavigation>();
  return (
    <View>
      <GroupedList>
        <ConfigurationRow
          label={LABEL}
          value={isDirty ? 'Save first' : undefined}
          accessibilityLabel={LABEL}
          disabled={isDirty}
          onPress={() =>
            navigation.navigate('LibraryTargetConfig', {
              planDefGoalId: ownDefinitionId ?? '',
              carePlanId: carePlanId ?? '',
              targetName: name,
              goalName,
              domainName,
              subDomainName,
              prefillFromTargetId: id,
            })
          }
        />
      </GroupedList>
      <LocalFlagMarker flag="enableDefaultConfigurationFromTarget" style={styles.marker} />
    </View>
  );
}

const styles = StyleSheet.create({
  /** At the corner of the card. */
  marker: { position: 'absolute', top: spacing.sm - MARKER_OVERLAP, left: spacing.md - MARKER_OVERLAP },
});
