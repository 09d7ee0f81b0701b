import { useState } from 'react';

/**
 * The value; while it is held, the last one that there was. What somebody types over a record stays in sight so when the
 * record is deleted on another device.
 */
export function useLastKnown<Value>(value: Value | null, isHeld: boolean): Value | null {
  const [last, setLast] = useState(value);
  if (value !== null && value !== last) setLast(value);
  return value ?? (isHeld ? last : null);
}
