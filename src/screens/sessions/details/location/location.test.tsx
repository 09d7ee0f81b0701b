// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { EvvLocationIndicator } from './EvvLocationIndicator';
import { LocationValidationModal, type LocationValidationModalProps } from './LocationValidationModal';
import { ReverseGeocodeService } from './ReverseGeocodeService';

/**
 * The accuracy has a fraction so that the rounding to 13 can be seen.
 */
const place = { latitude: 40.7128, longitude: -74.006, accuracy: 12.6 };
const answer = vi.spyOn(globalThis, 'fetch');
/**
 * An undefined address vanishes in JSON.stringify, which leaves the body {}. Each call of the mock
 * gets the same Response, whose body can be read once, so call this anew before each lookup.
 */
const answerWith = (address: object | undefined, status = 200) =>
  answer.mockResolvedValue(new Response(JSON.stringify({ address }), { status }));
const addressOf = () => ReverseGeocodeService.getAddressFromCoordinates(1, 2);

beforeEach(() => {
  answer.mockReset();
  // Only the timeouts are faked; promises go on by themselves, so act can still flush the lookups.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
});
afterEach(() => {
  // Unmounts while the fake timers are in place, so the dialog clears its timers with the same
  // clearTimeout family that made them.
  cleanup();
  vi.useRealTimers();
});

// In turn: number and road, a village for the city, a suburb for the street, and no parts at all,
// which leaves the coordinates.
it.each([
  [{ house_number: '5', road: 'Elm Street', city: 'Newark' }, '5 Elm Street, Newark'],
  [{ road: 'Elm Street', village: 'Stow', state: 'Ohio' }, 'Elm Street, Stow, Ohio'],
  [{ suburb: 'Harlem' }, 'Harlem'],
  [{}, '1.000000, 2.000000'],
])('words the address %o', async (parts, text) => {
  answerWith(parts);
  const address = await addressOf();
  expect(address && ReverseGeocodeService.formatLocationDisplay(address, 1, 2)).toBe(text);
});

it('has no address when the service has none or fails', async () => {
  answerWith(undefined);
  expect(await addressOf()).toBeNull();
  answerWith({ city: 'Newark' }, 503);
  expect(await addressOf()).toBeNull();
  answer.mockRejectedValue(new TypeError('offline'));
  expect(await addressOf()).toBeNull();
});

/**
 * Later spreads win: the props of an update go over those of the first render, and these over the
 * handlers. The empty act lets the address lookup settle before the test looks.
 */
const showDialog = async (props: Partial<LocationValidationModalProps> = {}) => {
  const handlers = { onConfirm: vi.fn(), onClose: vi.fn(), onRetry: vi.fn(async () => {}) };
  const dialog = (more: Partial<LocationValidationModalProps> = {}) => (
    <LocationValidationModal location={place} {...handlers} {...props} {...more} />
  );
  const { rerender } = render(dialog());
  await act(async () => {});
  return { ...handlers, update: (more: object) => act(async () => rerender(dialog(more))) };
};
const isDisabled = (label: string) => screen.getByLabelText(label).getAttribute('aria-disabled') === 'true';

it('has the clinician confirm where the visit starts', async () => {
  // Has no house number on purpose, so the warning about the street number is expected below.
  answerWith({ road: 'Elm Street', city: 'Newark' });
  const { onConfirm } = await showDialog();
  const text = screen.getByTestId('evv-location-dialog').textContent;
  for (const part of ['Elm Street, Newark', '40.712800, -74.006000', 'Accuracy: ±13 m', 'Street number']) {
    expect(text).toContain(part);
  }
  fireEvent.click(screen.getByLabelText('Confirm location'));
  expect(onConfirm).toHaveBeenCalledWith(place);
});

it('lets a search that takes long be tried again', async () => {
  // A null location is enough for the waiting state; isLoading isn't passed.
  const { onRetry } = await showDialog({ location: null });
  const waiting = () => screen.getByTestId('evv-location-awaiting').textContent;
  expect([waiting(), isDisabled('Retry location'), isDisabled('Confirm location')]).toEqual([
    'Getting your location…',
    true,
    true,
  ]);
  act(() => vi.advanceTimersByTime(5_000));
  expect([waiting(), isDisabled('Retry location')]).toEqual([
    'Still searching — GPS is slower indoors.',
    true,
  ]);
  // Adds up to 15 s since the dialog opened, the moment when the retry is unlocked.
  act(() => vi.advanceTimersByTime(10_000));
  expect(waiting()).toContain('Taking longer');
  fireEvent.click(screen.getByLabelText('Retry location'));
  await act(async () => {});
  expect(onRetry).toHaveBeenCalledOnce();
});

it('shows the address of the latest place alone', async () => {
  // Keeps the resolver of each request, so that the test decides the order of the answers.
  const answers: ((response: Response) => void)[] = [];
  answer.mockImplementation(() => new Promise((resolve) => answers.push(resolve)));
  const { update } = await showDialog();
  await update({ location: { latitude: 1, longitude: 2 } });
  const city = (name: string) => new Response(JSON.stringify({ address: { city: name } }));
  await act(async () => answers[1]?.(city('Second')));
  // The first request is answered last. If its answer weren't ignored, "First" would replace
  // "Second" here.
  await act(async () => answers[0]?.(city('First')));
  expect(screen.getByTestId('evv-location-dialog').textContent).toContain('Second');
});

// Each row overrides the defaults below: with a latitude the button views, without one it retries
// during the session, and after it there is just an image.
it.each([
  [{ gpsLatitude: 40 }, 'EVV location captured — tap to view', 'button'],
  [{ isInProgress: true }, 'EVV location not captured — tap to retry', 'button'],
  [{}, 'EVV location was not recorded for this session', 'img'],
])('the header tells of the place: %o', (props, label, role) => {
  const handlers = { onRetry: vi.fn(), onView: vi.fn() };
  render(
    <EvvLocationIndicator
      gpsLatitude={null}
      isRetrying={false}
      isInProgress={false}
      {...handlers}
      {...props}
    />,
  );
  expect(screen.getByLabelText(label).getAttribute('role')).toBe(role);
});
