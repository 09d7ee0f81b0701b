// Gives related events one shared id, so that one sign-in or one clinical session can be followed across many lines.
import { generateId } from '../ids/ids';

const flows = new Map<string, string>();

export const flowTracker = {
  /** Replaces a running flow of that name. */
  start(name: string, id: string = generateId()): string {
    flows.set(name, id);
    return id;
  },

  end(name: string): void {
    flows.delete(name);
  },

  get(name: string): string | undefined {
    return flows.get(name);
  },

  /** "flow.login", "flow.clinical_session" with their ids. */
  attributes(): Record<string, string> {
    return Object.fromEntries([...flows].map(([name, id]) => [`flow.${name}`, id]));
  },

  reset(): void {
    flows.clear();
  },
};
