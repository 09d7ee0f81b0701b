// The name under which a session's service is shown.

export const SERVICE_CLASS_LABELS: ReadonlyMap<string, string> = new Map([
  ['directTreatment', 'Direct Care'],
  ['directTreatmentByBCBA', 'Direct Treatment by BCBA'],
  ['groupBehaviorTreatment', 'Group Behavior Treatment'],
  ['groupBehaviorTreatmentWithProtocolModification', 'Group Behavior Treatment w/ Protocol Modification'],
  ['supervision', 'Supervision'],
  ['familyTraining', 'Family Training EVV'],
  ['assessment', 'Assessment'],
  ['nonBillable', 'Non-Billable'],
  ['nonDirectTreatment', 'Non-Direct Treatment'],
]);

/**
 * The first source that applies wins: the stored name, the gap text, the label of the class, then
 * the class itself.
 */
export function sessionServiceName(session: {
  serviceName?: string | null;
  /** The service records have not all reached this device. */
  serviceChainGap?: unknown;
  class: string;
}): string {
  // Tests the type and not truthiness: an empty name is returned as it is, even when there is a
  // gap.
  if (typeof session.serviceName === 'string') return session.serviceName;
  // Must come before the class label, which would otherwise hide that records are still absent.
  if (session.serviceChainGap) return 'Service unavailable — sync needed';
  return SERVICE_CLASS_LABELS.get(session.class) ?? session.class;
}
