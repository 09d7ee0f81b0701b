// The alerts that the code under test shows, for tests that answer them.
import { Alert, type AlertButton } from 'react-native';
import { vi } from 'vitest';

export interface ShownAlert {
  readonly title: string;
  readonly message: string;
  readonly buttons: readonly string[];
}

/** Catches alerts from now on; `vi.restoreAllMocks` ends it. */
export function catchAlerts() {
  const spy = vi.spyOn(Alert, 'alert').mockImplementation(() => {});
  const last = () => spy.mock.calls.at(-1);
  const buttonsOf = (buttons: AlertButton[] = []) => buttons.map(({ text = '' }) => text);
  return {
    count: () => spy.mock.calls.length,
    last(): ShownAlert | null {
      const [title, message = '', buttons] = last() ?? [];
      return title === undefined ? null : { title, message, buttons: buttonsOf(buttons) };
    },
    /** Waits for an alert with this button and presses it. */
    async press(text: string): Promise<void> {
      const button = await vi.waitUntil(() => last()?.[2]?.find((shown) => shown.text === text));
      spy.mockClear();
      button.onPress?.();
    },
  };
}
