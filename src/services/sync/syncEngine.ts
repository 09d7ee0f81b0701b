// What moves rows between the device and its servers. It is a bundle of its own, which the scheduler loads: see `loadSyncEngine`.
export { runBackdatedPull } from './pull/owed/runBackdatedPull';
export { startPush } from './push/startPush';
export { runReportedCycle } from './scheduler/runReportedCycle';
