import type { AbcCaptureParams } from '../routes';
import { defineStack, RouteStack } from './RouteStack';

const stack = defineStack<AbcCaptureParams>(
  {
    AbcBehaviorPicker: { soon: 'Behavior picker' },
    AbcObservationEntry: { soon: 'ABC observation' },
  },
  { animation: 'slide_from_right' },
);

/** Records an observation: the behaviour first, then what happened around it. */
export function AbcCaptureStack() {
  return <RouteStack stack={stack} />;
}
