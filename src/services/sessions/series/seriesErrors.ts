// Refusals of repeating sessions that screens tell apart. Their messages are for the user.

export class RecurringSchedulePermissionError extends Error {
  override readonly name = 'RecurringSchedulePermissionError';

  constructor(action: string) {
    super(
      `You don't have permission to ${action}. Contact your administrator if you should have access to repeating sessions.`,
    );
  }
}

/** Somebody else schedules the sessions of the service assignment. */
export class AssignmentUnavailableError extends Error {
  override readonly name = 'AssignmentUnavailableError';

  constructor() {
    super(AssignmentUnavailableError.messageFor());
  }

  static messageFor(serviceName?: string | null): string {
    const name = serviceName?.trim();
    const assignment = name ? `The ${name} assignment` : 'This service assignment';
    return `${assignment} isn't available to you for scheduling. Ask your administrator to check the assignment.`;
  }
}
