// One column in which a local row and the server's copy of it may disagree, and what becomes of it.

interface ConflictSides {
  propertyName: string;
  isLocalChanged: boolean;
  isRemoteChanged: boolean;
  localValue: unknown;
  remoteValue: unknown;
  /** The value when the local change began, when it is known. */
  baseValue?: unknown;
}

export class PropertyConflict {
  readonly propertyName: string;
  readonly isLocalChanged: boolean;
  readonly isRemoteChanged: boolean;
  readonly localValue: unknown;
  readonly remoteValue: unknown;
  readonly baseValue: unknown;
  /** A decision was taken. */
  handled = false;
  /** The local value until then. */
  resolvedValue: unknown;

  constructor(sides: ConflictSides) {
    this.propertyName = sides.propertyName;
    this.isLocalChanged = sides.isLocalChanged;
    this.isRemoteChanged = sides.isRemoteChanged;
    this.localValue = sides.localValue;
    this.remoteValue = sides.remoteValue;
    this.baseValue = sides.baseValue;
    this.resolvedValue = sides.localValue;
  }

  takeLocal(): void {
    this.updateValue(this.localValue);
  }

  takeRemote(): void {
    this.updateValue(this.remoteValue);
  }

  updateValue(value: unknown): void {
    this.handled = true;
    this.resolvedValue = value;
  }
}
