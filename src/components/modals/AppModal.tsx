// The modal of every screen. Through it the feedback sheet opens inside whatever modal is on top, and on the page the
// dialog gets a name and puts the first focus on a control of its own.
import { type ReactNode, useCallback, useEffect, useRef, useState } from 'react';
import { Modal, type ModalProps, type NativeSyntheticEvent, Platform, StyleSheet, View } from 'react-native';
import { isIosAppOnMac } from '../page/platformChecks';
import { FOCUSABLE, FocusReturn } from './FocusReturn';
import { useFeedbackHost } from './feedbackHost';

export interface AppModalProps extends ModalProps {
  /** Keeps the modal out of feedback: the feedback sheet's own modal. */
  readonly noBugButton?: boolean;
  readonly children?: ReactNode;
}

let lastModalId = 0;

export function AppModal({
  noBugButton = false,
  presentationStyle,
  children,
  onShow,
  ...props
}: AppModalProps) {
  const [id] = useState(() => ++lastModalId);
  const visible = props.visible ?? true;
  const { sheetVisible, topModalId, closeSheet, registerVisibleModal, unregisterVisibleModal, HostedSheet } =
    useFeedbackHost();

  useEffect(() => {
    if (noBugButton || !visible) return undefined;
    registerVisibleModal(id);
    return () => unregisterVisibleModal(id);
  }, [noBugButton, visible, id, registerVisibleModal, unregisterVisibleModal]);

  const content = useRef<View>(null);
  const handleShow = useCallback(
    (event: NativeSyntheticEvent<unknown>) => {
      settleDialog(content.current);
      onShow?.(event);
    },
    [onShow],
  );

  const hostsSheet = sheetVisible && !noBugButton && topModalId === id;
  return (
    <Modal {...props} presentationStyle={presentationFor(presentationStyle)} onShow={handleShow}>
      <View ref={content} tabIndex={-1} dataSet={{ holdsFocus: 'true' }} style={styles.content}>
        <FocusReturn content={content} isOpen={visible} />
        {children}
        {hostsSheet && HostedSheet ? (
          <View style={styles.feedback}>
            <HostedSheet onClose={closeSheet} />
          </View>
        ) : null}
      </View>
    </Modal>
  );
}

/** A page sheet does not cover the window of a Mac. */
function presentationFor(style: ModalProps['presentationStyle']): ModalProps['presentationStyle'] {
  const onMac = Platform.OS === 'macos' || isIosAppOnMac();
  return onMac && style === 'pageSheet' ? 'overFullScreen' : style;
}

function settleDialog(content: unknown): void {
  if (typeof HTMLElement === 'undefined' || !(content instanceof HTMLElement)) return;
  const dialog = content.closest('[aria-modal]');
  if (dialog && !dialog.hasAttribute('aria-label') && !dialog.hasAttribute('aria-labelledby')) {
    const heading = content.querySelector('h1,h2,h3,[role="heading"]');
    dialog.setAttribute('aria-label', heading?.textContent || 'Dialog');
  }
  const focused = document.activeElement;
  if (focused !== content && content.contains(focused)) return;
  const controls = [...content.querySelectorAll<HTMLElement>(FOCUSABLE)];
  (controls.find((control) => !control.closest('[data-skips-first-focus]')) ?? controls[0])?.focus();
}

const styles = StyleSheet.create({
  content: { flex: 1 },
  feedback: { ...StyleSheet.absoluteFillObject, zIndex: 10_000 },
});
