// What the account operations get from the stores and session services above them. `startup/connectParts.ts` hands it over.
import { unconnected } from '../../shared/calls/unconnected';
import type {
  AuthActionsForAccounts,
  AuthFields,
  EnvPickerState,
  StorePort,
  SupportSessionFields,
} from './accountStores';
import type { SessionServices } from './sessionServices';

export interface AccountParts extends SessionServices {
  readonly auth: StorePort<AuthFields & AuthActionsForAccounts>;
  readonly envPicker: StorePort<EnvPickerState>;
  readonly supportSession: StorePort<SupportSessionFields>;
  /** Because somebody else signs in, whose step of the account lifecycle this is. */
  endSupportSessionForNextPerson(): Promise<void>;
}

export let accountParts = unconnected<AccountParts>('An account operation');

export function connectAccounts(parts: AccountParts): void {
  accountParts = parts;
}
