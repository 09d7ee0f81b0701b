// The event object of notifications that a listener may cancel.

import type { CancelableEvent as CancelableEventType } from './types';

export class CancelableEvent implements CancelableEventType {
  defaultPrevented = false;

  preventDefault(): void {
    this.defaultPrevented = true;
  }
}
