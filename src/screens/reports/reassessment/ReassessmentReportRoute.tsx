import { type RouteProp, useRoute } from '@react-navigation/native';
import { ModalToastHost } from '../../../components/toasts/ModalToastHost';
import type { StudentsParams } from '../../../routes/routes';
import { ReassessmentReportScreen } from './ReassessmentReportScreen';

/** One stack shows the screen as a sheet of its own, another among its pages. */
export function ReassessmentReportRoute() {
  const { params } = useRoute<RouteProp<StudentsParams, 'ReassessmentReport'>>();
  return (
    <ModalToastHost isModal={params.presentedAsSheet === true}>
      <ReassessmentReportScreen {...params} />
    </ModalToastHost>
  );
}
