// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { prepareNoteDocumentHtml } from './prepareNoteDocumentHtml';
import { SessionNoteDocumentView } from './SessionNoteDocumentView';

afterEach(cleanup);

describe('the server’s document in a narrow pane', () => {
  it.each([
    [
      '<html><HEAD><style>own</style></HEAD ><body></head></body>',
      /^<html><HEAD><style>own<\/style><meta .*<\/HEAD ><body><\/head><\/body>$/s,
    ],
    ['<p>Note</p>', /^<meta name="viewport".*<p>Note<\/p>$/s],
  ])('keeps its own styles behind ours: %s', (html, expected) => {
    expect(prepareNoteDocumentHtml(html)).toMatch(expected);
  });

  it('reads each label before its value, also in a long table', () => {
    const numbers = Array.from({ length: 30 }, (_, index) => index + 1);
    const cell = (name: string) => `<td>${numbers.map((line) => `<div>${name} ${line}</div>`).join('')}</td>`;
    const frame = document.body.appendChild(document.createElement('iframe'));
    const page = frame.contentWindow as Window & typeof globalThis;
    page.document.write(
      prepareNoteDocumentHtml(
        `<table class="details"><tbody><tr>${cell('label')}${cell('value')}</tr></tbody></table>`,
      ),
    );
    const lines = [...page.document.querySelectorAll('td > div')]
      .map((line) => ({ text: line.textContent, order: Number(page.getComputedStyle(line).order) }))
      .sort((first, second) => first.order - second.order);
    frame.remove();
    expect(lines.map(({ text }) => text)).toEqual(
      numbers.flatMap((line) => [`label ${line}`, `value ${line}`]),
    );
  });
});

describe('the box of a document', () => {
  const setWindowHeight = (value: number) => {
    Object.defineProperty(document.documentElement, 'clientHeight', { value, configurable: true });
    window.dispatchEvent(new Event('resize'));
  };
  const props = { message: null, loadingTitle: 'Loading', documentTestID: 'note' };
  const height = () => screen.getByTestId('note-box').style.height;

  it.each([
    [300, '220px'],
    [1000, '600px'],
  ])('is as high as the window allows until there is one: %i', (windowHeight, expected) => {
    setWindowHeight(windowHeight);
    render(<SessionNoteDocumentView {...props} html={null} />);
    expect(height()).toBe(expected);
  });

  it('takes the height that the document tells', () => {
    setWindowHeight(1000);
    const onMeasured = vi.fn();
    const { container } = render(
      <SessionNoteDocumentView {...props} html="<p>Note</p>" onMeasured={onMeasured} />,
    );
    const frame = container.querySelector('iframe') as HTMLIFrameElement;
    const scrollHeight = vi.spyOn(frame.contentDocument?.body as HTMLElement, 'scrollHeight', 'get');
    scrollHeight.mockReturnValue(0);
    expect(screen.getByTestId('note-painting')).toBeTruthy();
    fireEvent.load(frame);
    expect([screen.queryByTestId('note-painting'), height()]).toEqual([null, '600px']);
    scrollHeight.mockReturnValue(1234.2);
    fireEvent.load(frame);
    expect([onMeasured.mock.calls, height()]).toEqual([[[1235]], '1235px']);
  });
});
