// Sheets for taking the session's data on paper.
import { useState } from 'react';
import { SmallButton } from '../../../../components/buttons/SmallButton';
import type { Session } from '../../../../services/sessions/list/Session';
import { GeneratePaperDataModal } from '../../../learners/GeneratePaperDataModal';

/**
 * Keeps the open state beside the button, so the parent only decides whether the button is there.
 * If the parent removes the button, the dialog goes with it.
 */
export function PaperDataButton({ session }: { readonly session: Session }) {
  const [isOpen, setIsOpen] = useState(false);
  // The modal is rendered even while closed and follows the visible prop. A missing patient id
  // reaches it as an empty string, a missing provider name as null.
  return (
    <>
      <SmallButton
        label="Generate PDF for Paper Data"
        accessibilityHint="Opens a dialog to generate a printable PDF of this session's targets and behaviors"
        onPress={() => setIsOpen(true)}
      />
      <GeneratePaperDataModal
        visible={isOpen}
        onClose={() => setIsOpen(false)}
        patientId={session.patientId ?? ''}
        patientName={session.patientName}
        encounterAssignmentId={session.id}
        providerName={session.providerName ?? null}
        sessionStatus={session.status}
      />
    </>
  );
}
