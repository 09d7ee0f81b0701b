// Which records the server takes changes of while rows are on their way from it. They may still come as they were before,
// and must not be put back: as they changed after the question, the next pull brings them again.

export interface DeliveryWatch {
  wasDelivered(table: string, recordId: string): boolean;
  end(): void;
}

const watches = new Set<Set<string>>();

const keyOf = (table: string, recordId: string): string => `${table}/${recordId.toLowerCase()}`;

/** To be started before the server is asked. */
export function watchDeliveries(): DeliveryWatch {
  const delivered = new Set<string>();
  watches.add(delivered);
  return {
    wasDelivered: (table, recordId) => delivered.size > 0 && delivered.has(keyOf(table, recordId)),
    end: () => {
      watches.delete(delivered);
    },
  };
}

/** To be called under the write lock that takes the change out of the queue, or writes what the server took without it. */
export function noteDelivery(table: string, recordId: string): void {
  for (const delivered of watches) delivered.add(keyOf(table, recordId));
}
