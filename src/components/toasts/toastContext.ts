// What a toast is, and how screens reach the host that draws theirs.
import { createContext, useContext, useMemo } from 'react';

export type ToastVariant = 'success' | 'loading' | 'warning' | 'error';

export interface ToastAction {
  readonly label: string;
  readonly onPress: () => void;
}

export interface ToastRequest {
  readonly message: string;
  readonly variant?: ToastVariant;
  /** How long the toast stays fully visible; a loading toast stays until it is replaced or hidden. */
  readonly duration?: number;
  readonly action?: ToastAction;
  /** Lines of message text before it is cut; 0 means no limit. */
  readonly numberOfLines?: number;
}

export interface ToastApi {
  readonly showToast: (request: ToastRequest) => void;
  /** Hides the toast on screen only when it still is this one. */
  readonly hideToast: (message: string) => void;
}

const SILENT: ToastApi = { showToast: () => {}, hideToast: () => {} };

export const ToastContext = createContext<ToastApi>(SILENT);

/** The hosts inside modals, in the order in which they mounted; null above the outermost provider. */
export const NestedToastHostsContext = createContext<Set<ToastApi> | null>(null);

/** The nearest toast host. */
export function useToast(): ToastApi {
  return useContext(ToastContext);
}

/** Draws on the host mounted last, so that a toast raised behind an open modal shows above it. */
export function useScopedToast(): ToastApi {
  const nearest = useContext(ToastContext);
  const hosts = useContext(NestedToastHostsContext);
  return useMemo(
    () => ({
      showToast: (request) => ([...(hosts ?? [])].at(-1) ?? nearest).showToast(request),
      hideToast: (message) => {
        for (const host of [...(hosts ?? []), nearest]) host.hideToast(message);
      },
    }),
    [hosts, nearest],
  );
}
