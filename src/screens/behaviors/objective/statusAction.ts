// The next step in the life of an objective, offered as the screen's main action.
import { Alert } from 'react-native';
import { RAW_LIFECYCLE_STATUS } from '../../../config/clinicalIds';

export interface StatusAction {
  readonly label: string;
  readonly onPress: () => void;
}

/**
 * The caller supplies the effects, so the choice of the step depends on nothing but the status and
 * whether there is data.
 */
interface StatusActionOptions {
  readonly status: string | undefined;
  readonly hasData: boolean;
  readonly configure: () => void;
  /** Takes the raw lifecycle status. */
  readonly setStatus: (lifecycleStatus: string) => void;
}

/**
 * Raw values as they are stored. "Accepted" is the phase that the prompts call Baseline.
 */
const { Accepted, Active } = RAW_LIFECYCLE_STATUS;

/** Null when no step is due. */
export function statusAction({
  status,
  hasData,
  configure,
  setStatus,
}: StatusActionOptions): StatusAction | null {
  const choice = (text: string, lifecycleStatus: string) => ({
    text,
    // Runs only when this button of the prompt is pressed, so opening the prompt changes nothing
    // yet.
    onPress: () => setStatus(lifecycleStatus),
  });
  // Puts Cancel in front of the choices. It has no handler, so it just closes the prompt.
  const ask = (title: string, message: string, ...choices: ReturnType<typeof choice>[]) =>
    Alert.alert(title, message, [{ text: 'Cancel', style: 'cancel' }, ...choices]);

  // Opens the configuration without a prompt, as no status changes here.
  if (status === 'future-unconfigured') return { label: 'Configure objective', onPress: configure };
  if (status === 'future') {
    return {
      label: 'Start objective',
      // An objective can become active only with data. With some, both phases are offered; without
      // any, Baseline is the single way to start.
      onPress: () =>
        hasData
          ? ask(
              'Start objective?',
              'Choose the new objective phase',
              choice('Baseline', Accepted),
              choice('Active', Active),
            )
          : ask(
              'Start objective as baseline?',
              'Objective will start in Baseline and can be activated once it has baseline data',
              choice('Start', Accepted),
            ),
    };
  }
  // A baseline or paused objective without data gets no action, and neither does an active one or
  // one whose status is not known yet.
  if (!hasData || (status !== 'baseline' && status !== 'on-hold')) return null;
  return {
    label: 'Activate objective',
    onPress: () =>
      ask(
        'Activate objective?',
        'Are you sure you want to activate the objective now?',
        choice('Activate', Active),
      ),
  };
}
