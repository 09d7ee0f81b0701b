/**
 * Greets by the local hour, with afternoon from 12 and evening from 18, and leaves out a null or
 * empty name.
 */
export function greetingFor(now: Date, firstName: string | null): string {
  const hour = now.getHours();
  const greeting = hour < 12 ? 'Good morning' : hour < 18 ? 'Good afternoon' : 'Good evening';
  return firstName ? `${greeting}, ${firstName}` : greeting;
}
