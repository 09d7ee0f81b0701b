// Counts what talks to the server for the queue: cycles, pushes and targeted pushes. That changes were refused is told once
// in each time that something of it runs.

import { resetCarePlanPermissionNotice } from '../status/syncNotices';

let running = 0;

/** Gives the function that ends the activity. */
export function beginSyncActivity(): () => void {
  if (running === 0) resetCarePlanPermissionNotice();
  running += 1;
  let hasEnded = false;
  return () => {
    if (!hasEnded) running -= 1;
    hasEnded = true;
  };
}
