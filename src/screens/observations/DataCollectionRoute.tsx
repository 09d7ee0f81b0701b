import { useToast } from '../../components/toasts/toastContext';
import { UnifiedDataCollectionScreen } from './UnifiedDataCollectionScreen';

/** Lends the screen a toast host that outlives it. */
export function DataCollectionRoute() {
  return <UnifiedDataCollectionScreen showToastAfterLeaving={useToast().showToast} />;
}
