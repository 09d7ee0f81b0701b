// Which records the server took changes of while a pull runs. The pull may still bring such a record as it was before,
// and must not put that back: as the record changed after the pull had asked, the next one brings it again.

export interface DeliveryWatch {
  wasDelivered(table: string, recordId: string): boolean;
  end(): void;
}

const watches = new Set<Set<string>>();

const keyOf = (table: string, recordId: string): string => `${table}/${recordId.toLowerCase()}`;

/** To be started before the pull asks. */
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

/** To be called under the write lock that takes the change out of the queue. */
export function noteDelivery(table: string, recordId: string): void {
  for (const delivered of watches) delivered.add(keyOf(table, recordId));
}
