// Settles the behaviours on which nothing was recorded, before a session is closed.
import { type RouteProp, useNavigation, useRoute } from '@react-navigation/native';
import { useCallback, useState } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { FadingBottomBar } from '../../../components/buttons/FadingBottomBar';
import { PrimaryActionButton } from '../../../components/buttons/PrimaryActionButton';
import { SavingOverlay } from '../../../components/display/SavingOverlay';
import { Spinner } from '../../../components/display/Spinner';
import { ScreenHeader } from '../../../components/headers/ScreenHeader';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { useFooterGrowth } from '../../../components/hooks/useFooterGrowth';
import { usePalette } from '../../../components/hooks/usePalette';
import { useReadableColumnStyle } from '../../../components/page/layoutHooks';
import { RECORDING_QUESTION } from '../../../components/page/restingHand';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import type { SessionsParams } from '../../../routes/routes';
import type { SessionStepNavigation } from '../returnToSession';
import { useZeroBehaviors } from './useZeroBehaviors';
import { ZeroBehaviorLine } from './ZeroBehaviorLine';

/**
 * Room kept below the last line so that the bottom bar does not cover it. The measured growth of
 * the footer is added, so a growth of 20 gives a padding of 102.
 */
const FOOTER_SPACE = 82;

/**
 * Shows one line for each behavior without data and leaves reading, storing and moving on to
 * useZeroBehaviors, which gets the route params and the navigation for that. Until the hook has
 * rows, a spinner takes the place of both list and button, so nothing can be confirmed before the
 * list is known. An empty list is not the same as a missing one: it would still show the
 * explanation and the button.
 */
export function ConfirmZeroBehaviorsScreen() {
  const navigation = useNavigation<SessionStepNavigation>();
  const { params } = useRoute<RouteProp<SessionsParams, 'ConfirmZeroBehaviors'>>();
  const palette = usePalette();
  const column = useReadableColumnStyle();
  const { growth, onLayout } = useFooterGrowth();
  // Holds a single id, so at most one line is open and opening another closes the first. If the
  // open row drops out of the list, the id simply matches no line.
  const [openId, setOpenId] = useState<string | null>(null);
  // While isSaving is true, Cancel and Confirm are both disabled and the overlay is up, so neither
  // button can start a second save or leave in the middle of one.
  const { rows, isSaving, setValue, confirm } = useZeroBehaviors(params, navigation);
  // Works from the previous state and not from openId, so it needs no dependencies and every line
  // keeps the same callback across renders.
  const toggle = useCallback((id: string) => setOpenId((open) => (open === id ? null : id)), []);
  const change = useEventCallback(setValue);
  return (
    <View dataSet={RECORDING_QUESTION} style={[styles.screen, { backgroundColor: palette.background }]}>
      <ScreenHeader
        flat
        title="Behavior Scores"
        leadingAction={{ text: 'Cancel', label: 'Cancel', disabled: isSaving, onPress: navigation.goBack }}
      />
      {rows ? (
        <>
          <ScrollView
            contentContainerStyle={[styles.content, column, { paddingBottom: FOOTER_SPACE + growth }]}
          >
            <Text style={[styles.explanation, { color: palette.text }]}>
              Data was not collected on the following behaviors. Please confirm the behaviors did not occur or
              record data if a behavior occurred.
            </Text>
            {rows.map((row) => (
              <ZeroBehaviorLine
                key={row.id}
                row={row}
                isOpen={row.id === openId}
                onToggle={toggle}
                onChange={change}
              />
            ))}
          </ScrollView>
          <FadingBottomBar>
            <PrimaryActionButton
              label="Confirm"
              disabled={isSaving}
              loading={isSaving}
              accessibilityHint={
                params.endsSession
                  ? 'Confirms behavior scores and ends the session'
                  : 'Confirms behavior scores'
              }
              onPress={confirm}
              onLayout={onLayout}
            />
          </FadingBottomBar>
        </>
      ) : (
        <View style={styles.loading}>
          <Spinner size="large" color={palette.primary} />
        </View>
      )}
      <SavingOverlay visible={isSaving} theme={palette} label="Saving Session" />
    </View>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1 },
  content: { gap: spacing.sm, paddingTop: spacing.sm },
  explanation: { ...typography.subhead, marginHorizontal: spacing.md, marginBottom: spacing.sm },
  loading: { flex: 1, alignItems: 'center', justifyContent: 'center' },
});
