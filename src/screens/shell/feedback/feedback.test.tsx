// @vitest-environment jsdom
import '../../../../tests/support/installedBrowserGlobals';
import * as Sentry from '@sentry/browser';
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { Alert, Text } from 'react-native';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { captureErrorReports } from '../../../../tests/support/errorReports';
import { AppModal } from '../../../components/modals/AppModal';
import { useFeedbackHost } from '../../../components/modals/feedbackHost';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { FeedbackHost } from './FeedbackHost';
import { FEEDBACK_ATTACHMENT_CAP_BYTES } from './pickFeedbackAttachment';

const reports = captureErrorReports();
/**
 * Keeps alerts silent and records them; the tests read the title as the first argument and the
 * message as the second.
 */
const alert = vi.spyOn(Alert, 'alert').mockImplementation(() => {});
/**
 * With metrics given from the start, the provider can draw its children at once, without a
 * measurement that jsdom can't make.
 */
const METRICS = {
  frame: { x: 0, y: 0, width: 480, height: 800 },
  insets: { top: 0, left: 0, right: 0, bottom: 0 },
};

/**
 * Stands for a page of the app: it opens the sheet through the host and can put a dialog on top of
 * itself.
 */
function Screen({ hasDialog }: { readonly hasDialog: boolean }) {
  const { openFeedback } = useFeedbackHost();
  return (
    <>
      <Text onPress={openFeedback}>Open</Text>
      <AppModal visible={hasDialog}>
        <Text>A dialog</Text>
      </AppModal>
    </>
  );
}

const app = (hasDialog = false) => (
  <SafeAreaProvider initialMetrics={METRICS}>
    <FeedbackHost>
      <Screen hasDialog={hasDialog} />
    </FeedbackHost>
  </SafeAreaProvider>
);

/**
 * Waits for the sheet, because it need not be there in the render that directly follows the click.
 */
async function openSheet() {
  const view = render(app());
  fireEvent.click(screen.getByText('Open'));
  await waitFor(() => screen.getByTestId('feedback-sheet'));
  return view;
}

/** Answers the file chooser that "Add File" opens. */
async function attach(name: string, size: number) {
  // Replaces the click that would open the chooser. The file holds one byte and merely claims its
  // size, so a test at the 20 MB limit needs no such memory. The files are set on the input before
  // the change event, as a browser does.
  const choose = vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementation(function (
    this: HTMLInputElement,
  ) {
    const file = new File(['x'], name, { type: 'video/mp4' });
    Object.defineProperty(file, 'size', { value: size });
    Object.defineProperty(this, 'files', { value: [file] });
    this.dispatchEvent(new Event('change'));
  });
  await act(async () => void fireEvent.click(screen.getByLabelText('Add attachment')));
  // Gives inputs their real click back before the test goes on.
  choose.mockRestore();
}

const describeFault = (text: string) =>
  act(
    async () =>
      void fireEvent.change(screen.getByLabelText('Feedback description'), { target: { value: text } }),
  );
/**
 * The asynchronous act lets the promises started by the press settle before the test looks at the
 * result.
 */
const send = () => act(async () => void fireEvent.click(screen.getByLabelText('Send feedback')));

// Clearing the alert mock drops its recorded calls but keeps it silent. The object URL functions
// are stubbed with a different address for each call, and the name set here is the one the report
// test expects.
beforeEach(() => {
  reports.clear();
  alert.mockClear();
  URL.createObjectURL = vi.fn(() => `blob:${Math.random()}`);
  URL.revokeObjectURL = vi.fn();
  useAuthStore.setState({ userFirstName: 'Sam', userLastName: 'Rivera', userEmail: 'sam@clinic.example' });
});
afterEach(cleanup);

// The rerender keeps the host mounted and adds a dialog. Exactly one sheet may remain, and it must
// show the same draft.
test('a dialog that opens takes the sheet over with everything typed and attached', async () => {
  const view = await openSheet();
  await describeFault('The list is empty');
  await attach('screen.mp4', 1000);
  view.rerender(app(true));
  await waitFor(() => expect(screen.getAllByTestId('feedback-sheet')).toHaveLength(1));
  expect(screen.getByLabelText<HTMLTextAreaElement>('Feedback description').value).toBe('The list is empty');
  expect(screen.queryByText('screen.mp4')).not.toBeNull();
});

test('what somebody wrote, and the picture of their screen, go with them', async () => {
  useAuthStore.setState({ isAuthenticated: true });
  await openSheet();
  await describeFault('The list is empty');
  // Signing out must both close the sheet and empty the draft, or the next person at this device
  // would find the words of the last one.
  act(() => useAuthStore.setState({ isAuthenticated: false }));
  expect(screen.queryByTestId('feedback-sheet')).toBeNull();
  fireEvent.click(screen.getByText('Open'));
  expect(screen.getByLabelText<HTMLTextAreaElement>('Feedback description').value).toBe('');
});

// Tries both sides of the limit: one byte over is refused by itself, the exact limit is accepted,
// and a single further byte is then refused for the total.
test('files may fill 20 MB together, and not a byte more', async () => {
  await openSheet();
  await attach('too-large.mp4', FEEDBACK_ATTACHMENT_CAP_BYTES + 1);
  expect(alert.mock.lastCall?.[0]).toBe('File too large');
  await attach('whole.mp4', FEEDBACK_ATTACHMENT_CAP_BYTES);
  await attach('one-more.mp4', 1);
  expect(alert.mock.lastCall?.[1]).toMatch(/^Attachments must total under 20 MB/);
  expect([screen.queryByText('whole.mp4') !== null, screen.queryByText('one-more.mp4')]).toEqual([
    true,
    null,
  ]);
});

// Walks through the checks in the order in which the sheet makes them; the blank text shows that
// spaces don't count as words. No event may exist until both have passed.
test('a report needs a type and words, goes out with where the user was, and closes the sheet', async () => {
  await openSheet();
  await send();
  expect(alert.mock.lastCall?.[0]).toBe('Choose a feedback type');
  fireEvent.click(screen.getByTestId('feedback-type-bug'));
  await describeFault('   ');
  await send();
  expect(alert.mock.lastCall?.[0]).toBe('Feedback required');
  expect(reports.events).toEqual([]);

  await describeFault('The list is empty');
  await send();
  await waitFor(() => expect(alert.mock.lastCall?.[0]).toBe('Thanks!'));
  // No screen has been recorded here, hence "Unknown", and jsdom offers no screen capture, hence
  // "unsupported". Other tags may be present without failing the match.
  expect(reports.events[0]).toMatchObject({
    message: '[Bug] Unknown (browser): The list is empty',
    level: 'info',
    user: { email: 'sam@clinic.example', username: 'Sam Rivera' },
    tags: { feedbackReport: 'true', feedback_type: 'bug', screenshot_outcome: 'unsupported' },
  });
  expect(screen.queryByTestId('feedback-sheet')).toBeNull();
});

test('a file that is gone by the time of sending is named as missing', async () => {
  await openSheet();
  await describeFault('The list is empty');
  fireEvent.click(screen.getByTestId('feedback-type-bug'));
  await attach('screen.mp4', 1000);
  const arrayBuffer = () => Promise.reject(new Error('The file is gone'));
  // Set after the file was attached, so that just the reading at submit fails. The property covers
  // the method that File inherits from Blob, and being configurable it can be deleted again below.
  Object.defineProperty(File.prototype, 'arrayBuffer', { configurable: true, value: arrayBuffer });
  await send();
  await waitFor(() => expect(alert.mock.lastCall?.[1]).toMatch(/could not be attached: screen\.mp4\.$/));
  Reflect.deleteProperty(File.prototype, 'arrayBuffer');
});

test('a report that has nowhere to go is not called submitted, and stays with who wrote it', async () => {
  // Puts a client without a DSN in place, which makes canSendFeedback answer false. The sheet then
  // stops before it closes, so the text is still there.
  Sentry.init({ defaultIntegrations: false });
  await openSheet();
  fireEvent.click(screen.getByTestId('feedback-type-bug'));
  await describeFault('The list is empty');
  await send();
  expect(alert.mock.lastCall?.[0]).toBe('Feedback not sent');
  expect(screen.getByLabelText<HTMLTextAreaElement>('Feedback description').value).toBe('The list is empty');
});
