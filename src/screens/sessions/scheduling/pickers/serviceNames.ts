// Tells apart services of the same name by their procedure codes.

interface NamedService {
  readonly id: string;
  readonly name: string | null;
  readonly procedureCode?: string | null;
}

/** The code of a service that shares its name with another one of the list; null when the name is enough. */
export function duplicateNameProcedureCode(
  { id, name, procedureCode }: NamedService,
  services: readonly NamedService[],
): string | null {
  const sharesName = services.some((other) => other.id !== id && other.name === name);
  return (sharesName && procedureCode?.trim()) || null;
}

export function serviceDisplayName(service: NamedService, services: readonly NamedService[]): string {
  return [service.name, duplicateNameProcedureCode(service, services)].filter(Boolean).join(' · ');
}
