/*
 * Builds the sentences a clinician agrees to on submit. The last one names the agency once an
 * asynchronous lookup has answered, and says "my organization" until then, or for good when the
 * lookup fails or gives an empty name.
 */
import { useEffect, useState } from 'react';
import { logger } from '../../../ground/logger/logger';
import { getAgencyName } from '../../../queries/environmentVariables';
import { SESSION_IS_ACCURATE } from '../AttestationStatements';

const log = logger.child('SignAndSubmitSessionScreen');

/** What the clinician agrees to with a submit. */
export function useSubmitStatements(): readonly string[] {
  const [organization, setOrganization] = useState('');
  useEffect(() => {
    getAgencyName().then(setOrganization, (error: unknown) => log.debug('setOrganizationName', error));
  }, []);
  return [
    SESSION_IS_ACCURATE,
    "I understand that changes can't be made after clicking Submit.",
    `I confirm this session was under ${organization || 'my organization'}.`,
  ];
}
