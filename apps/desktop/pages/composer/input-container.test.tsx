import { fireEvent, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { MotionGlobalConfig } from 'motion/react';
import { expect, test, vi } from 'vitest';
import { installBridge } from '../bridge-client/bridge.fixture';
import { useDataStore } from '../stores/data/data-state';
import { render } from '../ui/render.fixture';
import { EscapeInterruptProvider } from './escape-interrupt';
import { InputContainer } from './input-container';

MotionGlobalConfig.skipAnimations = true;

function setUp(inputValue = 'Half a') {
  installBridge({});
  const onSubmit = vi.fn();
  const questions = [{ id: 'q', header: '', question: 'Now?', options: [{ label: 'Yes', description: '' }] }];
  const data = { requestId: 'r', sessionId: 's', threadId: 't', turnId: '', itemId: '', questions };
  const form = {
    state: { type: 'ask_user_question' as const, data },
    onResponse: vi.fn(async () => true),
    onBrowserWaitContinue: vi.fn(),
  };
  const onInputChange = vi.fn();
  const box = (structuredInput?: typeof form) => (
    <EscapeInterruptProvider>
      <InputContainer
        inputValue={inputValue}
        onInputChange={onInputChange}
        onSubmit={onSubmit}
        structuredInput={structuredInput}
      />
    </EscapeInterruptProvider>
  );
  return { onSubmit, onInputChange, form, box };
}

const findInput = () => screen.findByRole('textbox', { name: 'Message' });

test('one Enter too many after an answer does not send the draft that comes back', async () => {
  const { onSubmit, form, box } = setUp();
  const { rerender } = render(box(form));
  rerender(box());
  const input = await findInput();
  input.focus();
  await userEvent.keyboard('{Enter}');
  expect(onSubmit).not.toHaveBeenCalled();
  fireEvent.input(input, { target: { textContent: 'Half a thought' } });
  await userEvent.keyboard('{Enter}');
  expect(onSubmit).toHaveBeenCalledOnce();
});

test('a form waits for the end of a sentence, and an Enter after a click in it sends the draft', async () => {
  const { onSubmit, form, box } = setUp();
  const { rerender } = render(box());
  fireEvent.input(await findInput(), { target: { textContent: 'Half a thought' } });
  rerender(box(form));
  expect(screen.queryByText('Now?')).toBeNull();
  await userEvent.click(await screen.findByText('Yes'));
  await userEvent.click(screen.getByText('Submit answers'));
  rerender(box());
  (await findInput()).focus();
  await userEvent.keyboard('{Enter}');
  expect(onSubmit).toHaveBeenCalledOnce();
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

test.each([
  ['Half a', ' dozen, or 1', ['Half a dozen, or 1']],
  ['', 'Also 2 eggs', ['Also 2 eggs']],
  ['', '1', []],
])(
  'after %j, typing %j goes into the draft once a form has opened, and a click meant for Stop answers nothing',
  async (before, typed, drafts) => {
    const { onInputChange, form, box } = setUp(before);
    const { rerender } = render(box());
    await findInput();
    rerender(box(form));
    await userEvent.keyboard(typed);
    if (drafts.length > 0) await userEvent.keyboard('{ArrowDown}{Enter}{Control>}{Enter}{/Control}');
    await userEvent.click(screen.getByText('Submit answers'));
    // As a key does.
    fireEvent.click(screen.getByText('Submit answers'));
    expect(onInputChange.mock.calls.flat()).toEqual(drafts);
    expect(form.onResponse).not.toHaveBeenCalled();
  },
);
