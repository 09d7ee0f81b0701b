// Edits one objective of a behaviour: its phase, who records it, how it is measured and what it takes to master it.
import { type RouteProp, useNavigation, useRoute } from '@react-navigation/native';
import { StyleSheet, Text, View } from 'react-native';
import { Spinner } from '../../../components/display/Spinner';
import { ScreenHeader } from '../../../components/headers/ScreenHeader';
import { useDesktopEditLock } from '../../../components/hooks/useDesktopEditLock';
import { usePalette } from '../../../components/hooks/usePalette';
import { ReadFailure } from '../../../components/lists/ReadFailure';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import type { StudentsParams } from '../../../routes/routes';
import { ObjectiveFrame } from '../ObjectiveFrame';
import { ConfigurationFormView } from './ConfigurationFormView';
import { useObjectiveConfiguration } from './useObjectiveConfiguration';

/**
 * Shows the form once a configuration is there and nothing is loading; until then a plain header,
 * whose Cancel goes back at once because there are no edits to ask about. Below it the cases are
 * tried in order: loading, failed, and last "Objective not found." for a read that ended without a
 * result or an error.
 */
export function BehaviorConfigurationScreen() {
  const { behaviorId, patientId, canEditCarePlan } =
    useRoute<RouteProp<StudentsParams, 'BehaviorConfiguration'>>().params;
  const { goBack } = useNavigation();
  const palette = usePalette();
  // The four names taken out decide what is shown; the rest is handed to the form as it is. The
  // `key` on the form gives another objective a fresh component, so state held for one isn't
  // carried over to the next. A reload also unmounts the form, as `isLoading` hides it even when
  // `saved` is set.
  const { saved, isLoading, hasFailed, readAgain, ...configuration } = useObjectiveConfiguration();
  useDesktopEditLock(true);
  return (
    <ObjectiveFrame
      objectiveId={behaviorId}
      patientId={patientId}
      canEditCarePlan={canEditCarePlan}
      interactionLocked
    >
      {saved && !isLoading ? (
        <ConfigurationFormView key={behaviorId} saved={saved} {...configuration} />
      ) : (
        <>
          <ScreenHeader
            title="Configure"
            leadingAction={{ text: 'Cancel', label: 'Cancel', onPress: goBack }}
          />
          {isLoading ? (
            <Spinner size="large" color={palette.primary} style={styles.fill} />
          ) : hasFailed ? (
            <ReadFailure onRetry={readAgain} />
          ) : (
            <View style={styles.centred}>
              <Text style={[typography.body, { color: palette.textSecondary }]}>Objective not found.</Text>
            </View>
          )}
        </>
      )}
    </ObjectiveFrame>
  );
}

/**
 * `fill` and `centred` both take the space left under the header, for the spinner and for the
 * message.
 */
const styles = StyleSheet.create({
  fill: { flex: 1 },
  centred: { flex: 1, alignItems: 'center', justifyContent: 'center', padding: spacing.lg },
});
