// The signatures that the template of a session's note asks for, and who is expected to co-sign.
import { useEffect, useState } from 'react';
import type { Session } from '../../../services/sessions/list/Session';
import {
  DEFAULT_SIGNATURE_REQUIREMENTS,
  resolveSignatureRequirements,
  type SignatureRequirement,
} from '../../../services/signing/signatureRequirements';
import { supervisorSignatureService } from '../../../services/signing/supervisorSignatureService';

export interface SessionSignatureRequirements {
  /** The usual ones until the template's were read. */
  readonly requirements: readonly SignatureRequirement[];
  /** False until the template's requirements were read. */
  readonly asksForCaregiver: boolean;
  readonly supervisorNames: readonly string[];
}

const NO_NAMES: readonly string[] = [];

/** For one session as long as it lives. */
export function useSignatureRequirements(
  sessionId: string,
  session: Session | null,
  isEnabled: boolean,
  isConnected: boolean,
): SessionSignatureRequirements {
  const [read, setRead] = useState<readonly SignatureRequirement[] | null>(null);
  const [supervisorNames, setSupervisorNames] = useState(NO_NAMES);
  const serviceType = session?.serviceType;
  const encounterClass = session?.class;

  useEffect(() => {
    if (!isEnabled) return undefined;
    let isCurrent = true;
    const signed = { encounterAssignmentId: sessionId, serviceType, encounterClass };
    void resolveSignatureRequirements(signed).then((list) => {
      if (isCurrent) setRead(list);
    });
    return () => {
      isCurrent = false;
    };
  }, [sessionId, isEnabled, serviceType, encounterClass]);

  const asksFor = (type: SignatureRequirement['type']) =>
    isEnabled && (read ?? []).some((requirement) => requirement.type === type);
  const needsNames = isConnected && asksFor('supervising_bcba');
  useEffect(() => {
    if (!needsNames) return undefined;
    let isCurrent = true;
    supervisorSignatureService.fetchExpectedSupervisorSigners(sessionId).then(
      (names) => {
        if (isCurrent) setSupervisorNames(names);
      },
      // Logged where it failed; the note then names nobody.
      () => {},
    );
    return () => {
      isCurrent = false;
    };
  }, [sessionId, needsNames]);

  return {
    requirements: (isEnabled && read) || DEFAULT_SIGNATURE_REQUIREMENTS,
    asksForCaregiver: asksFor('caregiver'),
    supervisorNames,
  };
}
