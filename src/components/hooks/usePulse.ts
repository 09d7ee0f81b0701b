// The slow pulse of placeholders that stand for something on its way; steady for people who asked for less motion.
import { useEffect, useState } from 'react';
import { AccessibilityInfo, Animated } from 'react-native';

const PULSE_MS = 700;
const FAINT = 0.45;

/** An opacity. */
export function usePulse(): Animated.Value {
  const [opacity] = useState(() => new Animated.Value(1));
  const isMotionReduced = useReducedMotion();
  useEffect(() => {
    if (isMotionReduced) {
      opacity.setValue(1);
      return undefined;
    }
    const fadeTo = (toValue: number) =>
      Animated.timing(opacity, { toValue, duration: PULSE_MS, useNativeDriver: false });
    const pulse = Animated.loop(Animated.sequence([fadeTo(FAINT), fadeTo(1)]));
    pulse.start();
    return () => pulse.stop();
  }, [opacity, isMotionReduced]);
  return opacity;
}

/** Reduced until the system has answered. */
function useReducedMotion(): boolean {
  const [isReduced, setIsReduced] = useState(true);
  useEffect(() => {
    let isCurrent = true;
    const follow = (value: boolean) => {
      if (isCurrent) setIsReduced(value);
    };
    AccessibilityInfo.isReduceMotionEnabled().then(follow, () => follow(false));
    const subscription = AccessibilityInfo.addEventListener('reduceMotionChanged', follow);
    return () => {
      isCurrent = false;
      subscription?.remove();
    };
  }, []);
  return isReduced;
}
