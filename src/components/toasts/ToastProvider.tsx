// Shows one toast at a time above its children. There is no queue: a new request replaces the toast on screen at
// once and restarts the timeline, and an older one never comes back.
import type { ReactNode, Ref } from 'react';
import { useContext, useEffect, useImperativeHandle, useMemo, useRef, useState } from 'react';
import { Animated } from 'react-native';
import { announceForAccessibility } from '../hooks/announceForAccessibility';
import { ToastLayer } from './ToastLayer';
import { NestedToastHostsContext, type ToastApi, ToastContext, type ToastRequest } from './toastContext';

const FADE_IN_MS = 250;
const FADE_OUT_MS = 300;
const TAP_FADE_MS = 200;
const DEFAULT_DURATION_MS = 2500;

export interface ToastProviderProps {
  readonly children?: ReactNode;
  readonly ref?: Ref<ToastApi>;
}

interface ShownToast {
  readonly request: ToastRequest;
  /** Tells two shows of the same request apart. */
  readonly show: number;
}

export function ToastProvider({ children, ref }: ToastProviderProps) {
  const [toast, setToast] = useState<ShownToast | null>(null);
  const opacity = useRef(new Animated.Value(0)).current;
  const animation = useRef<Animated.CompositeAnimation | null>(null);
  const currentMessage = useRef<string | null>(null);

  const { api, fadeOut, stop } = useMemo(() => {
    const stopAnimation = () => {
      animation.current?.stop();
      animation.current = null;
    };
    const hide = () => {
      stopAnimation();
      opacity.setValue(0);
      currentMessage.current = null;
      setToast(null);
    };
    const run = (next: Animated.CompositeAnimation) => {
      stopAnimation();
      animation.current = next;
      // Stopped by a newer toast, an older sequence must not hide it.
      next.start(({ finished }) => {
        if (finished) hide();
      });
    };
    const showToast = (request: ToastRequest) => {
      stopAnimation();
      opacity.setValue(0);
      currentMessage.current = request.message;
      setToast((previous) => ({ request, show: (previous?.show ?? 0) + 1 }));
      announceForAccessibility(request.message);
      const enter = fade(opacity, 1, FADE_IN_MS);
      if (request.variant === 'loading') {
        animation.current = enter;
        enter.start();
      } else {
        const hold = Animated.delay(request.duration ?? DEFAULT_DURATION_MS);
        run(Animated.sequence([enter, hold, fade(opacity, 0, FADE_OUT_MS)]));
      }
    };
    const hideToast = (message: string) => {
      if (message === currentMessage.current) hide();
    };
    return {
      api: { showToast, hideToast },
      fadeOut: () => {
        currentMessage.current = null;
        run(fade(opacity, 0, TAP_FADE_MS));
      },
      stop: stopAnimation,
    };
  }, [opacity]);

  useImperativeHandle(ref, () => api, [api]);
  useEffect(() => stop, [stop]);
  const outerHosts = useContext(NestedToastHostsContext);
  const ownHosts = useRef(new Set<ToastApi>()).current;
  useEffect(() => {
    if (!outerHosts) return undefined;
    outerHosts.add(api);
    return () => {
      outerHosts.delete(api);
    };
  }, [outerHosts, api]);

  return (
    <NestedToastHostsContext.Provider value={outerHosts ?? ownHosts}>
      <ToastContext.Provider value={api}>
        {children}
        {toast ? (
          <ToastLayer
            key={toast.show}
            request={toast.request}
            opacity={opacity}
            onDismiss={fadeOut}
            onHide={() => api.hideToast(toast.request.message)}
          />
        ) : null}
      </ToastContext.Provider>
    </NestedToastHostsContext.Provider>
  );
}

function fade(value: Animated.Value, toValue: number, duration: number): Animated.CompositeAnimation {
  return Animated.timing(value, { toValue, duration, useNativeDriver: false });
}
