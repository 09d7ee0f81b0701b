import { ModalToastHost } from '../../../../components/toasts/ModalToastHost';
import { AbcObservationEntry } from './AbcObservationEntry';

/** The observation form with a toast host of its own, as it covers the app's. */
export function AbcObservationEntryRoute() {
  return (
    <ModalToastHost isModal>
      <AbcObservationEntry />
    </ModalToastHost>
  );
}
