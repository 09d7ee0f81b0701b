// What a refused update goes through: columns for which the device always wins, then the property groups, then the
// merge itself.

import { applyPropertyGroups } from './applyPropertyGroups';
import type { PropertyConflict } from './PropertyConflict';
import { type PropertyGroupsProvider, propertyGroupsProvider } from './propertyGroups';

export interface UpdateConflict {
  tableName: string;
  propertyConflicts: readonly PropertyConflict[];
  /** Writes and sends what was decided. */
  mergeAndUpdateOperationAsync(): Promise<void>;
}

export interface UpdateConflictHandler {
  handleUpdateError(conflict: UpdateConflict): Promise<void>;
}

export interface TakeLocalProvider {
  getTakeLocalProperties(): readonly { tableName: string; propertyNames: readonly string[] }[];
}

export class PropertyGroupsConflictHandler implements UpdateConflictHandler {
  /**
   * The provider is fetched anew for each refused update, so nothing is read from it while the
   * handler is being built.
   */
  constructor(private readonly getPropertyGroupsProvider: () => PropertyGroupsProvider) {}

  async handleUpdateError(conflict: UpdateConflict): Promise<void> {
    // Settles the conflict objects in place, so it has to come before the merge, which writes and
    // sends what they hold by then.
    applyPropertyGroups(conflict.tableName, conflict.propertyConflicts, this.getPropertyGroupsProvider());
    await conflict.mergeAndUpdateOperationAsync();
  }
}

/**
 * Decides the device's own columns and then passes the same conflict objects to the inner handler,
 * which finds them already marked.
 */
export class TakeLocalConflictHandler implements UpdateConflictHandler {
  constructor(
    private readonly inner: UpdateConflictHandler,
    private readonly getTakeLocalProvider: () => TakeLocalProvider,
  ) {}

  async handleUpdateError(conflict: UpdateConflict): Promise<void> {
    const names = this.getTakeLocalProvider()
      .getTakeLocalProperties()
      .filter(({ tableName }) => tableName === conflict.tableName)
      .flatMap(({ propertyNames }) => propertyNames);
    for (const property of conflict.propertyConflicts) {
      // A conflict that is already handled keeps its decision. Names must match in case as well,
      // here and for the table.
      if (!property.handled && names.includes(property.propertyName)) property.takeLocal();
    }
    await this.inner.handleUpdateError(conflict);
  }
}

/**
 * The list of columns is empty here, so the outer handler marks nothing and leaves the conflicts
 * to the property groups.
 */
export const propertyGroupsConflictHandler: UpdateConflictHandler = new TakeLocalConflictHandler(
  new PropertyGroupsConflictHandler(() => propertyGroupsProvider),
  () => ({ getTakeLocalProperties: () => [] }),
);
