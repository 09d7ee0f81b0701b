import { useEffect, useState } from 'react';
import { logger } from '../../../ground/logger/logger';
import { getAgencyName } from '../../../queries/environmentVariables';

const log = logger.child('SignAndSubmitSessionScreen');

/** What the clinician agrees to with a submit. */
export function useSubmitStatements(): readonly string[] {
  const [organization, setOrganization] = useState('');
  useEffect(() => {
    getAgencyName().then(setOrganization, (error: unknown) => log.debug('setOrganizationName', error));
  }, []);
  return [
    'I confirmed the session details and data are accurate.',
    "I understand that changes can't be made after clicking Submit.",
    `I confirm this session was under ${organization || 'my organization'}.`,
  ];
}
