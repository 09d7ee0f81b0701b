// The screens of data points, one for each form in which data are taken.
import { DataPointScreen } from './DataPointScreen';

/**
 * These components differ only in the name and kind they pass on, and the route supplies the rest.
 * They are made once at module level, so a navigator gets the same component on each render.
 */
export const DTTDataPointScreen = () => <DataPointScreen name="DTTDataPointScreen" kind="dtt" />;
export const PromptDataPointScreen = () => <DataPointScreen name="PromptDataPointScreen" kind="prompt" />;
export const CountDataPointScreen = () => <DataPointScreen name="CountDataPointScreen" kind="count" />;
export const DurationDataPointScreen = () => (
  <DataPointScreen name="DurationDataPointScreen" kind="duration" />
);
export const RateDataPointScreen = () => <DataPointScreen name="RateDataPointScreen" kind="rate" />;
/**
 * Its route is called TaskAnalysisData, without the suffix.
 */
export const TaskAnalysisDataScreen = () => (
  <DataPointScreen name="TaskAnalysisDataScreen" kind="taskAnalysis" />
);
