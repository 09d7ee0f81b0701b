import { useFocusEffect } from '@react-navigation/native';
import { useCallback, useRef, useState } from 'react';

/** How often the screen came back to the front. */
export function useFocusCount(): number {
  const [count, setCount] = useState(0);
  const isFirst = useRef(true);
  useFocusEffect(
    useCallback(() => {
      if (!isFirst.current) setCount((previous) => previous + 1);
      isFirst.current = false;
    }, []),
  );
  return count;
}
