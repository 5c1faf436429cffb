/*
 * Tests how the composer shares its place with questions and permission requests, and how it sends
 * messages with files. `setUp` installs a bridge and returns `box`, which renders the same tree
 * with or without a form, so that a rerender stands for a request that comes or goes while the
 * user is writing. Tests about timing replace `performance.now` by values set by hand, and those
 * about files install a bridge of their own after `setUp`.
 */
import type { PickedFile } from '@ostral/contract/local-files';
import type { FileAttachment } from '@ostral/core/files/file-attachment';
import { fireEvent, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { MotionGlobalConfig } from 'motion/react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { installBridge } from '../bridge-client/bridge.fixture';
import { useDataStore } from '../stores/data/data-state';
import { appToast } from '../ui/app-toast';
import { AppToaster } from '../ui/app-toaster';
import { render } from '../ui/render.fixture';
import { EscapeInterruptProvider } from './escape-interrupt';
import { InputContainer } from './input-container';
import type { StructuredInputViewProps } from './structured/structured-input-view';

// Nothing has to wait for a transition before it can be looked for.
MotionGlobalConfig.skipAnimations = true;

function setUp(inputValue?: string) {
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
  // The tree around the input is the same in each call, so React keeps its state over a rerender.
  const box = (structuredInput?: StructuredInputViewProps) => (
    <EscapeInterruptProvider>
      <InputContainer
        inputValue={inputValue}
        workspaceId="w"
        onSubmit={onSubmit}
        structuredInput={structuredInput}
        renderAddLabelPopover={({ open, onOpenChange }) => (
          <button type="button" onClick={() => onOpenChange(!open)}>
            {open ? 'Close' : 'Add label'}
          </button>
        )}
      />
    </EscapeInterruptProvider>
  );
  return { onSubmit, form, box };
}

const findInput = () => screen.findByRole('textbox', { name: 'Message' });

/**
 * Gives a function for the table below, so the field is looked up when the step runs and not when
 * the table is built, before anything is rendered.
 */
const compose = (event: 'compositionStart' | 'compositionEnd') => async () =>
  fireEvent[event](await findInput());

test.each([
  ['a message', 'Half a', () => {}, () => userEvent.keyboard('{Enter}')],
  ["an input method's first word", undefined, compose('compositionStart'), compose('compositionEnd')],
  [
    "a new label's description",
    undefined,
    () => userEvent.click(screen.getByText('Add label')),
    () => userEvent.click(screen.getByText('Close')),
  ],
])(
  '%s that is begun keeps the field, also once it has ended, and a question waits for a press',
  async (_, draft, begin, end) => {
    // The label popover is rendered only for a workspace with a root path, and `w` is the id that
    // `box` passes.
    useDataStore.setState({ workspaces: [{ id: 'w', name: 'W', slug: 'w', rootPath: '/w', createdAt: 0 }] });
    const { form, box } = setUp(draft);
    const { rerender } = render(box());
    (await findInput()).focus();
    await begin();
    rerender(box(form));
    // What was begun is over now, yet the form must stay folded until its button is pressed.
    await end();
    expect(screen.queryByText('Submit answers')).toBeNull();
    await userEvent.click(screen.getByRole('button', { name: 'Needs input Now?' }));
    expect(screen.getByText('Submit answers')).toBeDefined();
  },
);

test('one press answers each permission that is asked for above a begun message, and the user types on', async () => {
  // The clock stands still unless the test moves it, so a form's age at each press is known
  // exactly.
  const now = vi.spyOn(performance, 'now').mockReturnValue(0);
  onTestFinished(() => now.mockRestore());
  const { form, box } = setUp('Half a');
  const { rerender } = render(box());
  const input = await findInput();
  input.focus();
  for (const requestId of ['1', '2']) {
    const data = { requestId, sessionId: 's', toolName: 'Bash', type: 'bash' as const, description: 'ls' };
    rerender(box({ ...form, state: { type: 'permission_request', data } }));
    // The presses come at 1000 and 2000, a full second after each request has appeared at 0 and
    // 1000.
    now.mockReturnValue(Number(requestId) * 1000);
    await userEvent.click(screen.getByText('Allow'));
    expect(form.onResponse).toHaveBeenLastCalledWith({
      type: 'permission_request',
      requestId,
      decision: 'allow',
    });
    expect(document.activeElement).toBe(input);
  }
});

test('Enter and clicks count only once the form, or the draft that comes back, has stood for a moment', async () => {
  const now = vi.spyOn(performance, 'now').mockReturnValue(0);
  onTestFinished(() => now.mockRestore());
  const { onSubmit, form, box } = setUp('Half a');
  const { rerender } = render(box());
  await findInput();
  rerender(box(form));
  await userEvent.click(screen.getByRole('button', { name: 'Needs input Now?' }));
  // The check comes first in each round: the press at 600 must have done nothing when the round
  // for 700 begins, and the press at 700 answers.
  for (const time of [600, 700]) {
    expect(form.onResponse).not.toHaveBeenCalled();
    now.mockReturnValue(time);
    await userEvent.click(screen.getByRole('button', { name: 'Close without an answer' }));
  }
  expect(form.onResponse).toHaveBeenCalledOnce();

  rerender(box());
  (await findInput()).focus();
  // The draft came back at 700, so these are again 600 and 700 after it appeared: the first Enter
  // is ignored and the second sends.
  for (const time of [1300, 1400]) {
    expect(onSubmit).not.toHaveBeenCalled();
    now.mockReturnValue(time);
    await userEvent.keyboard('{Enter}');
  }
  expect(onSubmit).toHaveBeenCalledOnce();
});

test.each(['Message', 'Search'])('a file that is chosen leaves the user typing in "%s"', async (name) => {
  const { box } = setUp();
  // Left open so that the focus can move while the dialog is still waiting.
  const choice = Promise.withResolvers<PickedFile[]>();
  const readFileAttachment = vi.fn(async () => null);
  // Comes after `setUp`, which would otherwise install its empty bridge last.
  installBridge({ openFileDialog: () => choice.promise, readFileAttachment });
  render(
    <>
      <input aria-label="Search" />
      {box()}
    </>,
  );
  await findInput();
  await userEvent.click(screen.getByTestId('attach-button'));
  // In the other case the attach button was the last thing pressed, and the focus must come back
  // to the message.
  if (name === 'Search') screen.getByLabelText(name).focus();
  choice.resolve([{ handle: 'h', filename: 'a.txt', sizeBytes: 1 }]);
  await vi.waitFor(() => expect(readFileAttachment).toHaveBeenCalled());
  expect(document.activeElement?.getAttribute('aria-label')).toBe(name);
});

test('a message that stays because a file is refused says so once, until it goes', async () => {
  const { box, onSubmit } = setUp();
  // The first read hangs until the test settles it, so Enter is pressed while the file is still
  // loading; later reads give the file.
  const refused = Promise.withResolvers<null>();
  const file: FileAttachment = {
    type: 'text',
    path: '/a.txt',
    name: 'a.txt',
    mimeType: 'text/plain',
    size: 1,
  };
  const readFileAttachment = vi
    .fn(async (): Promise<FileAttachment | null> => file)
    .mockReturnValueOnce(refused.promise);
  installBridge({
    openFileDialog: async () => [{ handle: 'h', filename: 'a.txt', sizeBytes: 1 }],
    readFileAttachment,
  });
  const warn = vi.spyOn(appToast, 'warning');
  onTestFinished(() => warn.mockRestore());
  render(
    <>
      {box()}
      <AppToaster theme="light" />
    </>,
  );
  const send = async () => {
    (await findInput()).focus();
    await userEvent.keyboard('{Enter}');
  };
  await findInput();
  await userEvent.click(screen.getByTestId('attach-button'));
  await send();
  refused.resolve(null);
  await screen.findByText('Message not sent yet');
  expect(onSubmit).not.toHaveBeenCalled();

  // This time the file is read, so the message goes, and the notice from the first attempt must go
  // with it.
  await userEvent.click(screen.getByTestId('attach-button'));
  await send();
  await vi.waitFor(() => expect(screen.queryByText('Message not sent yet')).toBeNull());
  expect(onSubmit).toHaveBeenCalledOnce();
  expect(warn).toHaveBeenCalledOnce();
});
