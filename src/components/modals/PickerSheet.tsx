import { useIsDesktop } from '../page/layoutHooks';
import { AppModal } from './AppModal';
import { CenteredModal, type CenteredModalProps } from './CenteredModal';

/** The container of picker lists: the side panel of a desktop window, a page sheet on narrower ones. */
export function PickerSheet(props: CenteredModalProps) {
  const { visible, onRequestClose, children } = props;
  if (useIsDesktop()) return <CenteredModal {...props} />;
  return (
    <AppModal
      visible={visible}
      animationType="slide"
      presentationStyle="pageSheet"
      onRequestClose={onRequestClose}
    >
      {children}
    </AppModal>
  );
}
