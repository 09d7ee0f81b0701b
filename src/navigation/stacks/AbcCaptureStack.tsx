/*
 * Defines a two-step stack that slides in from the right and loads its screens on demand: the
 * loaders go into a route table, defineStack builds the navigator from it once, and the component
 * only draws the result.
 */
import type { AbcCaptureParams } from '../../routes/routes';
import { lazyScreen } from './lazyScreen';
import { defineStack, RouteStack } from './RouteStack';

const loadPicker = () => import('../../screens/observations/abc/picker/AbcBehaviorPicker');
const loadEntry = () => import('../../screens/observations/abc/entry/AbcObservationEntryRoute');

const stack = defineStack<AbcCaptureParams>(
  {
    AbcBehaviorPicker: { screen: lazyScreen(loadPicker, 'AbcBehaviorPicker'), width: 'column' },
    AbcObservationEntry: { screen: lazyScreen(loadEntry, 'AbcObservationEntryRoute'), width: 'column' },
  },
  { animation: 'slide_from_right' },
);

/** Records an observation: the behaviour first, then what happened around it. */
export function AbcCaptureStack() {
  return <RouteStack stack={stack} />;
}
