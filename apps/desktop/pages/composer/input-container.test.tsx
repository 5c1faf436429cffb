import type { PickedFile } from '@ostral/contract/local-files';
import { act, fireEvent, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { MotionGlobalConfig } from 'motion/react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { installBridge } from '../bridge-client/bridge.fixture';
import { useDataStore } from '../stores/data/data-state';
import { render } from '../ui/render.fixture';
import { EscapeInterruptProvider } from './escape-interrupt';
import { InputContainer } from './input-container';

MotionGlobalConfig.skipAnimations = true;

function setUp() {
  installBridge({});
  const onSubmit = vi.fn();
  const questions = [{ id: 'q', header: '', question: 'Now?', options: [{ label: 'Yes', description: '' }] }];
  const data = { requestId: 'r', sessionId: 's', threadId: 't', turnId: '', itemId: '', questions };
  const form = {
    state: { type: 'ask_user_question' as const, data },
    onResponse: vi.fn(async () => true),
    onBrowserWaitContinue: vi.fn(),
    onRefuse: vi.fn(),
  };
  const box = (structuredInput?: typeof form) => (
    <EscapeInterruptProvider>
      <InputContainer inputValue="Half a" onSubmit={onSubmit} structuredInput={structuredInput} />
    </EscapeInterruptProvider>
  );
  return { onSubmit, form, box };
}

const findInput = () => screen.findByRole('textbox', { name: 'Message' });

test('a form comes once the user has stopped typing, or left a word unfinished for ten seconds', async () => {
  const { form, box } = setUp();
  const { rerender } = render(box());
  const input = await findInput();
  input.focus();
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  fireEvent.compositionStart(input);
  rerender(box(form));
  act(() => vi.advanceTimersByTime(9000));
  fireEvent.compositionEnd(input);
  fireEvent.keyDown(input, { key: 'a' });
  act(() => vi.advanceTimersByTime(1400));
  expect(screen.queryByText('Now?')).toBeNull();
  fireEvent.compositionStart(input);
  act(() => vi.advanceTimersByTime(9900));
  expect(screen.queryByText('Now?')).toBeNull();
  act(() => vi.advanceTimersByTime(100));
  expect(screen.getByText('Now?')).toBeDefined();
});

test('Enter and clicks count only once the form, or the draft that comes back, has stood for a moment', async () => {
  const now = vi.spyOn(performance, 'now').mockReturnValue(0);
  onTestFinished(() => now.mockRestore());
  const { onSubmit, form, box } = setUp();
  const { rerender } = render(box());
  await findInput();
  rerender(box(form));
  for (const time of [600, 700]) {
    expect(form.onResponse).not.toHaveBeenCalled();
    now.mockReturnValue(time);
    await userEvent.click(screen.getByText('Submit answers'));
  }
  expect(form.onResponse).toHaveBeenCalledOnce();

  rerender(box());
  (await findInput()).focus();
  for (const time of [1300, 1400]) {
    expect(onSubmit).not.toHaveBeenCalled();
    now.mockReturnValue(time);
    await userEvent.keyboard('{Enter}');
  }
  expect(onSubmit).toHaveBeenCalledOnce();
});

test.each(['Message', 'Search'])('a file that is chosen leaves the user typing in "%s"', async (name) => {
  const { box } = setUp();
  const choice = Promise.withResolvers<PickedFile[]>();
  const readFileAttachment = vi.fn(async () => null);
  installBridge({ openFileDialog: () => choice.promise, readFileAttachment });
  render(
    <>
      <input aria-label="Search" />
      {box()}
    </>,
  );
  await findInput();
  await userEvent.click(screen.getByTestId('attach-button'));
  if (name === 'Search') screen.getByLabelText(name).focus();
  choice.resolve([{ handle: 'h', filename: 'a.txt', sizeBytes: 1 }]);
  await vi.waitFor(() => expect(readFileAttachment).toHaveBeenCalled());
  expect(document.activeElement?.getAttribute('aria-label')).toBe(name);
});

test('a form waits until a new label is described', async () => {
  useDataStore.setState({ workspaces: [{ id: 'w', name: 'W', slug: 'w', rootPath: '/w', createdAt: 0 }] });
  const { form } = setUp();
  const box = (structuredInput?: typeof form) => (
    <EscapeInterruptProvider>
      <InputContainer
        workspaceId="w"
        structuredInput={structuredInput}
        renderAddLabelPopover={({ open, onOpenChange }) => (
          <button type="button" onClick={() => onOpenChange(!open)}>
            {open ? 'Close' : 'Add label'}
          </button>
        )}
      />
    </EscapeInterruptProvider>
  );
  const { rerender } = render(box());
  fireEvent.click(await screen.findByText('Add label'));
  rerender(box(form));
  expect(screen.queryByText('Now?')).toBeNull();
  fireEvent.click(screen.getByText('Close'));
  expect(screen.getByText('Now?')).toBeDefined();
});
