// What people sign.

import { dateTime, reference, table, text } from './table';

export const ATTESTATION_TABLES = [
  // An attestation or signature regarding a session. Made on this device and pushed, never pulled.
  table('kvt_attestation', {
    push: { label: 'Signature', tier: 7, after: ['kvt_encounterassignment', 'msemr_codeableconcept'] },
    columns: {
      kvt_name: text(),
      kvt_regardingobjectid: reference('kvt_encounterassignment', 'kvt_RegardingObjectId', {
        index: 'IX_Attestation_RegardingObjectId',
      }),
      kvt_actorid: reference('contact', 'kvt_ActorId', { index: 'IX_Attestation_ActorId' }),
      kvt_actiontype_id: reference('msemr_codeableconcept', 'kvt_ActionType_Id', {
        index: 'IX_Attestation_ActionTypeId',
      }),
      kvt_method_id: reference('msemr_codeableconcept', 'kvt_Method_Id', {
        index: 'IX_Attestation_MethodId',
      }),
      kvt_occurredon: dateTime(),
      kvt_recordversion: text(),
      kvt_payload: text(),
      kvt_status: text({ index: 'IX_Attestation_Status' }),
      kvt_revokedon: dateTime(),
      kvt_revokedby: text(),
    },
    lastColumns: {
      // Where and on what it was signed stays on the device.
      captureContext: text({ since: 55, sent: 'never' }),
    },
  }),
] as const;
