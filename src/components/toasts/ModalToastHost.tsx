import type { ReactNode } from 'react';
import { Platform } from 'react-native';
import { ToastProvider } from './ToastProvider';

export interface ModalToastHostProps {
  readonly isModal: boolean;
  readonly children?: ReactNode;
}

/** Gives a modal's content a toast host of its own where a native modal would cover the app's. */
export function ModalToastHost({ isModal, children }: ModalToastHostProps) {
  return isModal && Platform.OS === 'ios' ? <ToastProvider>{children}</ToastProvider> : children;
}
