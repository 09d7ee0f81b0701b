// Covers a session form while its repeating series is saved, and shows how far that is.
import { StyleSheet, Text, View } from 'react-native';
import { borderRadius, lightTheme, spacing, typography } from '../../ground/theme/themeTokens';
import { type SeriesSaving, seriesSavingTitle } from '../../shared/sessions/seriesTexts';
import { Icon } from '../icons/Icon';
import { useAccessibilityAnnouncement } from '../page/useAccessibilityAnnouncement';
import { useCoverFocus } from '../page/useCoverFocus';
import { Spinner } from './Spinner';

/**
 * The state picks the mark, the text colour and the test ID of a row; the label is its React key
 * and must differ from the other labels in the list.
 */
interface Step {
  readonly label: string;
  readonly state: 'done' | 'active' | 'pending';
}

/**
 * As wide as React Native's small spinner, so a label doesn't shift when its row changes from one
 * to the other.
 */
const ICON_SIZE = 20;

/**
 * Null progress means that nothing is being saved: there are no steps and no title, and nothing is
 * rendered. The hooks still run before that return, with null or false, so that they notice when a
 * save begins and ends.
 */
export function SeriesSaveProgress({ progress }: { readonly progress: SeriesSaving | null }) {
  const steps = progress ? stepsOf(progress) : [];
  const title = progress && seriesSavingTitle(progress);
  const active = steps.find(({ state }) => state === 'active');
  // The text holds the active step besides the title, so it changes when the save moves on to the
  // next step and not only when the panel appears.
  useAccessibilityAnnouncement(title && `${title}. ${active?.label ?? ''}`);
  const cover = useCoverFocus(title !== null);
  if (!title) return null;
  return (
    <View
      ref={cover}
      testID="series-save-progress"
      role="dialog"
      accessibilityLabel={title}
      aria-modal
      style={styles.scrim}
    >
      <View style={styles.panel}>
        <Text accessibilityRole="header" style={styles.title}>
          {title}
        </Text>
        {steps.map((step) => (
          <StepRow key={step.label} {...step} />
        ))}
      </View>
    </View>
  );
}

/**
 * At step 0 the check is active and the creation pending; at step 1 the check is done and the
 * creation active. The wording changes with the state, and as the label is the key, a row that
 * changes is mounted anew.
 */
function stepsOf({ step }: SeriesSaving): Step[] {
  return [
    step > 0
      ? { label: 'Checked the schedule', state: 'done' }
      : { label: 'Checking the schedule…', state: 'active' },
    step === 1
      ? { label: 'Creating the series…', state: 'active' }
      : { label: 'Creating the series', state: 'pending' },
  ];
}

/**
 * Only the active row has a spinner and a live region. The test ID names the state and not the
 * step, so a test can ask which label is active.
 */
function StepRow({ label, state }: Step) {
  return (
    <View style={styles.step}>
      {state === 'active' ? (
        <Spinner size="small" color={lightTheme.primary} />
      ) : (
        <Icon
          name={state === 'done' ? 'checkmark-circle' : 'ellipse-outline'}
          size={ICON_SIZE}
          color={state === 'done' ? lightTheme.statusReadyToSubmit : lightTheme.textQuaternary}
        />
      )}
      <Text
        testID={`series-step-${state}`}
        aria-live={state === 'active' ? 'polite' : undefined}
        style={[
          typography.body,
          { color: state === 'pending' ? lightTheme.textTertiaryStronger : lightTheme.text },
        ]}
      >
        {label}
      </Text>
    </View>
  );
}

/**
 * The colours are taken from the light theme whatever the app's scheme is, which is why they can
 * be fixed here instead of being set on render.
 */
const styles = StyleSheet.create({
  scrim: {
    ...StyleSheet.absoluteFillObject,
    alignItems: 'center',
    justifyContent: 'center',
    padding: spacing.lg,
    backgroundColor: lightTheme.modalOverlay,
  },
  panel: {
    width: '100%',
    maxWidth: 360,
    gap: spacing.smd,
    padding: spacing.lg,
    borderRadius: borderRadius.md,
    backgroundColor: lightTheme.surface,
  },
  title: { ...typography.headline, color: lightTheme.text },
  step: { flexDirection: 'row', alignItems: 'center', gap: spacing.smd },
});
