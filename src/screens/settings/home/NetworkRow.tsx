// Whether the servers answer, with the details of the network path behind it.
import { useState } from 'react';
import { Text } from 'react-native';
import { useConnectivity } from '../../../components/hooks/useConnectivity';
import { usePalette } from '../../../components/hooks/usePalette';
import { typography } from '../../../ground/theme/themeTokens';
import { useLoginNetworkCheck } from '../../../services/networkDiagnostics/useLoginNetworkCheck';
import { NetworkCheckDetailsModal } from '../../signIn/network/NetworkCheckDetailsModal';
import { CardRow } from '../CardRow';

/**
 * Kept outside the component so that each render hands the hook the same object; a literal in the
 * call would be a new one every time.
 */
const ACTIVE_ENVIRONMENT = { includeEnvHosts: true } as const;

export function NetworkRow() {
  const isOnline = useConnectivity();
  const palette = usePalette();
  const [isOpen, setIsOpen] = useState(false);
  // The check is tied to the modal through isOpen, which is false until the row is pressed. While
  // there is no report, the modal is told that it is refreshing, so undefined stands for "still
  // waiting" and not for a failed check.
  const { report, refresh } = useLoginNetworkCheck(isOpen, ACTIVE_ENVIRONMENT);
  // One word for both the visible value and the accessibility label, so the two can't disagree.
  const state = isOnline ? 'Online' : 'Offline';
  return (
    <>
      <CardRow
        testID="settings-network-row"
        icon={isOnline ? 'wifi' : 'cloud-offline-outline'}
        iconColor={isOnline ? palette.success : palette.error}
        value={{ text: state, color: isOnline ? palette.successTextOnTint : palette.errorTextStrong }}
        accessibilityLabel={`Network: ${state}`}
        accessibilityHint="Double tap to check service URLs and certificates"
        onPress={() => setIsOpen(true)}
      >
        <Text style={[typography.body, { color: palette.text }]}>Network</Text>
      </CardRow>
      <NetworkCheckDetailsModal
        visible={isOpen}
        onClose={() => setIsOpen(false)}
        report={report}
        onRefresh={refresh}
        refreshing={report === undefined}
      />
    </>
  );
}
