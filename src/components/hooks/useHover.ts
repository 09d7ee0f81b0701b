import { useMemo, useState } from 'react';

/** Whether the pointer is over an element, and the handlers to put on it. */
export function useHover() {
  const [isHovered, setIsHovered] = useState(false);
  const hoverProps = useMemo(
    () => ({ onMouseEnter: () => setIsHovered(true), onMouseLeave: () => setIsHovered(false) }),
    [],
  );
  return { isHovered, hoverProps };
}
