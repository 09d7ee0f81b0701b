// Shows one toast at a time above its children. There is no queue: a new request replaces the toast on screen at
// once and restarts the timeline, and an older one never comes back.
import {
  type ReactNode,
  type Ref,
  useContext,
  useEffect,
  useImperativeHandle,
  useMemo,
  useRef,
  useState,
} from 'react';
import { Animated } from 'react-native';
import { announceForAccessibility } from '../page/announceForAccessibility';
import { ToastLayer } from './ToastLayer';
import { NestedToastHostsContext, type ToastApi, ToastContext, type ToastRequest } from './toastContext';
import { addToastHost, areToastsAside, type ToastHost } from './toastsAside';

/**
 * Keeps the toast to draw in React state, and its timing in a closure that the provider creates
 * once. A request is recorded and put into the state; once the layer is drawn, an effect starts
 * the fade-in, the wait and the fade-out, whose end clears the state. The host also registers to
 * be covered while toasts are aside, and a nested one joins the outermost provider's set, through
 * which scoped toasts find it.
 */
const FADE_IN_MS = 250;
const FADE_OUT_MS = 300;
const TAP_FADE_MS = 200;
const DEFAULT_DURATION_MS = 2500;

export interface ToastProviderProps {
  readonly children?: ReactNode;
  readonly ref?: Ref<ToastApi>;
}

/** A new record for every show, also of the same request. */
interface ShownToast {
  readonly request: ToastRequest;
}

export function ToastProvider({ children, ref }: ToastProviderProps) {
  const [toast, setToast] = useState<ShownToast | null>(null);
  const opacity = useRef(new Animated.Value(0)).current;
  const { api, host, enter, fadeOut, stop } = useMemo(() => toastTimeline(opacity, setToast), [opacity]);

  // After the layer has been drawn: a value animates only while something shows it.
  useEffect(() => {
    if (toast) enter(toast.request);
  }, [toast, enter]);
  // After unmounting, a stopped timeline ends with `finished: false` and so sets no more state.
  useEffect(() => stop, [stop]);
  useEffect(() => addToastHost(host), [host]);
  useImperativeHandle(ref, () => api, [api]);
  const outerHosts = useContext(NestedToastHostsContext);
  const ownHosts = useRef(new Set<ToastApi>()).current;
  useEffect(() => {
    // The outermost provider has no set above it and does not enter itself; the nested ones all
    // share the set that it provides.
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

function toastTimeline(opacity: Animated.Value, setToast: (toast: ShownToast | null) => void) {
  let animation: Animated.CompositeAnimation | null = null;
  // The latest request that may still be shown. It outlives its drawing: a covered host draws
  // nothing but keeps this.
  let current: ToastRequest | null = null;

  const stop = () => {
    animation?.stop();
    animation = null;
  };
  const hide = () => {
    stop();
    opacity.setValue(0);
    current = null;
    setToast(null);
  };
  const hideAfter = (next: Animated.CompositeAnimation) => {
    // Ends the running timeline first, so that two never drive the same opacity.
    stop();
    animation = next;
    // Stopped by a newer toast, an older timeline must not hide it.
    next.start(({ finished }) => {
      if (finished) hide();
    });
  };

  const draw = (request: ToastRequest) => {
    opacity.setValue(0);
    setToast({ request });
    announceForAccessibility(request.message);
  };

  const api: ToastApi = {
    showToast: (request) => {
      stop();
      current = request;
      if (!areToastsAside()) draw(request);
    },
    hideToast: (message) => {
      // The message serves as identity. After a tap `current` is already null, so a late call does
      // not cut the fade short.
      if (message === current?.message) hide();
    },
  };
  const host: ToastHost = {
    // Keeps `current`, so that `uncover(true)` can draw it again with its full time.
    cover: () => {
      stop();
      setToast(null);
    },
    uncover: (isShown) => {
      if (!isShown) hide();
      else if (current) draw(current);
    },
  };
  const enter = ({ variant, duration = DEFAULT_DURATION_MS }: ToastRequest) => {
    const fadeIn = fade(opacity, 1, FADE_IN_MS);
    if (variant === 'loading') {
      // Kept so that `stop` can end it; with no callback, nothing hides a loading toast by itself.
      animation = fadeIn;
      fadeIn.start();
    } else {
      hideAfter(Animated.sequence([fadeIn, Animated.delay(duration), fade(opacity, 0, FADE_OUT_MS)]));
    }
  };
  const fadeOut = () => {
    // Forgotten before the fade: if the window is locked during those 200 ms, unlocking does not
    // bring a dismissed toast back.
    current = null;
    hideAfter(fade(opacity, 0, TAP_FADE_MS));
  };
  return { api, host, enter, fadeOut, stop };
}

function fade(value: Animated.Value, toValue: number, duration: number): Animated.CompositeAnimation {
  return Animated.timing(value, { toValue, duration, useNativeDriver: false });
}
