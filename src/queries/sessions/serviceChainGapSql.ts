// Which link between a session and its service is missing on this device: then the session's type isn't known, and its
// status can't be told from its data.

export type ServiceChainGap = 'authorizationService' | 'benefit' | 'healthcareService';

/** Over the session `ea`, its encounter `e` and the aliases of `HS_SVC_JOIN`; null when the chain is complete. */
export const SERVICE_CHAIN_GAP_SQL = `CASE
  WHEN TRIM(COALESCE(hs_svc.kvt_servicetype, '')) <> '' THEN NULL
  WHEN ea.kvt_authorizationservice_id IS NOT NULL AND aus.id IS NULL THEN 'authorizationService'
  WHEN aus.kvt_servicecode_id IS NOT NULL AND ipb.id IS NULL THEN 'benefit'
  WHEN hs_svc.id IS NULL AND COALESCE(ipb.kvt_service_id, e.kvt_form_service_id) IS NOT NULL THEN 'healthcareService'
END`;
