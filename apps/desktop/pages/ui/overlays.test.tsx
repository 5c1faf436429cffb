/*
 * Checks how menus, selects, dialogs, tooltips and toasts share the keyboard, the focus and
 * presses. The tests render the real components and act on them through `user`, which plays whole
 * gestures, or through `fireEvent`, where a single bare event is wanted without the focus changes
 * a real click brings. Some effects come in a later frame or timer, so those expectations wait for
 * them, and state changed from outside the components is wrapped in `act`.
 */
import { act, fireEvent, screen } from '@testing-library/react';
import { useState } from 'react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { appToast } from './app-toast';
import { AppToaster } from './app-toaster';
import { ConfirmDialog } from './confirm-dialog';
import { ContextMenu, ContextMenuPanel, ContextMenuRow, ContextMenuTrigger } from './context-menu';
import { Dialog, DialogPanel, DialogTitle } from './dialog';
import { DropdownItem, DropdownMenu, DropdownPanel, DropdownTrigger } from './dropdown-menu';
import { ModalRegistryProvider, useModalRegistry } from './modal-registry';
import { RenameDialog } from './rename-dialog';
import { render } from './render.fixture';
import { SearchableSelect } from './searchable-select';
import { Select, SelectContent, SelectItem, SelectTrigger } from './select';
import { dropStrayPresses } from './stray-press';
import { WithTooltip } from './tooltip';

test('a context-menu shortcut runs its row and closes the menu, unless a modifier is held or the row is disabled', async () => {
  const remove = vi.fn();
  const archive = vi.fn();
  const { user } = render(
    <ContextMenu>
      <ContextMenuTrigger>Chat</ContextMenuTrigger>
      <ContextMenuPanel>
        <ContextMenuRow shortcut="a" onClick={archive} disabled>
          Archive
        </ContextMenuRow>
        <ContextMenuRow shortcut="d" onClick={remove}>
          Delete
        </ContextMenuRow>
      </ContextMenuPanel>
    </ContextMenu>,
  );
  fireEvent.contextMenu(screen.getByText('Chat'));
  // The first key belongs to a disabled row and the second comes with Control held, so neither may
  // run a row, and the menu has to stay open for the next key.
  await user.keyboard('a{Control>}d{/Control}');
  expect(archive).not.toHaveBeenCalled();
  expect(remove).not.toHaveBeenCalled();
  // A capital for the shortcut "d": the case of the key does not matter.
  await user.keyboard('D');
  expect(remove).toHaveBeenCalledOnce();
  expect(screen.queryByRole('menu')).toBeNull();
});

test('only the page behind a menu is out of reach, however soon a dialog opens over both', async () => {
  // A function of the dialog's state, so that a rerender changes only `open` and the menu stays
  // mounted and open.
  const screens = (isDialogOpen: boolean) => (
    <>
      <ContextMenu>
        <ContextMenuTrigger>Chat</ContextMenuTrigger>
        <ContextMenuPanel>
          <ContextMenuRow>Archive</ContextMenuRow>
        </ContextMenuPanel>
      </ContextMenu>
      <Dialog open={isDialogOpen}>
        <DialogPanel aria-describedby={undefined}>
          <DialogTitle>Command palette</DialogTitle>
        </DialogPanel>
      </Dialog>
    </>
  );
  const { rerender } = render(screens(false));
  fireEvent.contextMenu(screen.getByText('Chat'));
  // Follows the menu's opening without a wait, so the dialog is there before work put off to the
  // next frame has run.
  rerender(screens(true));
  await vi.waitFor(() => expect(screen.getByText('Chat').closest('[inert]')).toBeTruthy());
  // The dialog hides the menu from screen readers as well, but being hidden must not make the menu
  // inert.
  expect(screen.getByText('Archive').closest('[inert]')).toBeNull();
});

test('a button that gets the focus shows its tooltip only to who uses the keyboard, also after they have typed', async () => {
  const { user } = render(
    <ModalRegistryProvider>
      <input aria-label="Task" />
      <WithTooltip content="Task actions">
        <button type="button">…</button>
      </WithTooltip>
    </ModalRegistryProvider>,
  );
  // Typing comes first, so that the keyboard was in use before the press below.
  await user.type(screen.getByRole('textbox'), 'Invoice');
  // As a menu does that closes after a click.
  fireEvent.pointerDown(document.body);
  // Focus moved by script after a press counts as the pointer's doing, so no tooltip may appear.
  act(() => screen.getByRole('button').focus());
  expect(screen.queryByRole('tooltip')).toBeNull();
  // Back to the input and forward again: the same button now gets its focus from the Tab key.
  await user.tab({ shift: true });
  await user.tab();
  expect(screen.getByRole('tooltip').textContent).toBe('Task actions');
});

test('what is typed goes on in the text that was pressed beside a menu, and after a choice where it was before', async () => {
  const choose = vi.fn();
  const { user } = render(
    <>
      <textarea aria-label="Mail" />
      <textarea aria-label="Message" />
      <Select value="home" onValueChange={choose}>
        <SelectTrigger aria-label="From" />
        <SelectContent>
          <SelectItem value="private">private</SelectItem>
          <SelectItem value="work">work</SelectItem>
        </SelectContent>
      </Select>
    </>,
  );
  const [mail, message] = screen.getAllByRole('textbox');
  const from = screen.getByRole('combobox');
  await user.click(mail!);
  await user.click(from);
  // The select's value "home" is none of its items, so either choice is a change.
  await user.click(await screen.findByRole('option', { name: 'work' }));
  // Radix would give the focus back to the trigger; it has to end up in the mail that was being
  // written before the list opened.
  await vi.waitFor(() => expect(document.activeElement).toBe(mail));
  expect(choose).toHaveBeenCalledWith('work');

  await user.click(from);
  await screen.findByRole('option', { name: 'work' });
  // Replaces the lookup by coordinates, which needs a real layout: wherever the press falls, the
  // message lies under it, and no caret position is known there.
  document.elementFromPoint = () => message!;
  document.caretPositionFromPoint = () => null;
  // Radix starts to listen for presses outside only in a zero timeout after opening, so an earlier
  // press would go unnoticed.
  await new Promise((resolve) => setTimeout(resolve));
  fireEvent.pointerDown(document.body);
  await vi.waitFor(() => expect(document.activeElement).toBe(message));
  act(() => from.focus());
  // A closed Radix select takes a typed letter as a search and would choose "private" here; the
  // count staying at one shows that this one does not.
  await user.keyboard('p');
  expect(choose).toHaveBeenCalledOnce();
});

test('a text that a hotkey has led to while a menu went keeps the focus', async () => {
  render(
    <>
      <textarea />
      <DropdownMenu>
        <DropdownTrigger>Workspaces</DropdownTrigger>
        <DropdownPanel>
          <DropdownItem>Club</DropdownItem>
        </DropdownPanel>
      </DropdownMenu>
    </>,
  );
  // Radix opens a drop-down on the key going down; a bare click event on the trigger would not do
  // it.
  fireEvent.keyDown(screen.getByText('Workspaces'), { key: 'Enter' });
  fireEvent.click(await screen.findByText('Club'));
  // The page may still be hidden from screen readers while the menu goes, and a query by role
  // skips hidden elements by default.
  const text = screen.getByRole('textbox', { hidden: true });
  act(() => text.focus());
  // Gives the closing menu time to try to take the focus back; checked at once, the last
  // expectation would prove nothing.
  await new Promise((resolve) => setTimeout(resolve, 10));
  expect(screen.queryByRole('menu')).toBeNull();
  expect(document.activeElement).toBe(text);
});

test('open dialogs are closed one at a time, the highest priority first', () => {
  // Set anew on each render of `Dialogs`, since the registry can only be read by a component
  // inside the provider.
  let closeTop = () => false;
  function Dialogs() {
    const registry = useModalRegistry();
    closeTop = () => registry.closeTopModal();
    // The lower priority is registered last, so closing by order of opening alone would take the
    // wrong dialog first.
    return [20, 0].map((priority) => (
      <Dialog key={priority} defaultOpen priority={priority}>
        <DialogPanel aria-describedby={undefined}>
          <DialogTitle>Priority {priority}</DialogTitle>
        </DialogPanel>
      </Dialog>
    ));
  }
  render(
    <ModalRegistryProvider>
      <Dialogs />
    </ModalRegistryProvider>,
  );
  act(() => void closeTop());
  expect(screen.getAllByText(/Priority/).map((title) => title.textContent)).toEqual(['Priority 0']);
  act(() => void closeTop());
  // Both dialogs have left the registry by now, so there is nothing to close and the answer is
  // false.
  expect(closeTop()).toBe(false);
});

test('whoever is writing as a dialog opens presses none of its buttons', async () => {
  // Serves both callbacks, so confirming and dismissing are counted alike.
  const press = vi.fn();
  const screens = (open: boolean) => (
    <>
      <textarea />
      <ConfirmDialog open={open} onOpenChange={press} onConfirm={press} title="News" description="" />
    </>
  );
  const { user, rerender } = render(screens(false));
  await user.click(screen.getByRole('textbox'));
  rerender(screens(true));
  await screen.findByRole('alertdialog');
  // Space and Enter would each press a focused button, so the opening dialog must not have put the
  // focus on one.
  await user.keyboard(' {Enter}');
  expect(press).not.toHaveBeenCalled();
  await user.tab();
  await user.keyboard('{Enter}');
  // After a deliberate Tab the same key does press a button, so the keyboard is not simply shut
  // out.
  expect(press).toHaveBeenCalledOnce();
});

test('neither Escape nor a press on a toast or beside it closes a dialog with a written text', async () => {
  const { user } = render(
    <>
      <AppToaster theme="light" />
      <Dialog defaultOpen>
        <DialogPanel aria-describedby={undefined}>
          <DialogTitle>New automation</DialogTitle>
          <textarea />
        </DialogPanel>
      </Dialog>
    </>,
  );
  // The dialog's parent is the backdrop, so a click on it is a press beside the dialog.
  const overlay = screen.getByRole('dialog').parentElement!;
  await user.type(screen.getByRole('textbox'), 'Sum up');
  await user.click(overlay);
  await user.keyboard('{Escape}');
  expect(document.activeElement).toBe(screen.getByRole('textbox'));
  // With the text gone it can no longer keep the dialog open, so what follows tests the toast
  // alone.
  await user.clear(screen.getByRole('textbox'));
  act(() => void appToast.error('Not saved'));
  const toast = await screen.findByText('Not saved');
  // `fireEvent` returns false when a handler cancels the event, so the click is sent only if the
  // press was let through.
  await act(async () => void (fireEvent.pointerDown(toast) && fireEvent.click(toast)));
  expect(screen.getByRole('dialog')).toBeTruthy();
  // The same click as before now closes the dialog, which shows that the written text was what had
  // held it open.
  await user.click(overlay);
  expect(screen.queryByRole('dialog')).toBeNull();
});

test('whoever closes a toast writes on, and a press beside the toasts finds the focus where it was before them', async () => {
  const { user } = render(
    <>
      <AppToaster theme="light" />
      <textarea aria-label="Mail" />
      <textarea aria-label="Message" />
    </>,
  );
  const [mail, message] = screen.getAllByRole('textbox');
  act(() => void appToast.error('Not sent'));
  const toast = (await screen.findByText('Not sent')).closest('li')!;
  await user.click(mail!);
  // The button is pressed and not released, so no click closes the toast and the focus can be
  // checked during the press.
  await user.pointer({ keys: '[MouseLeft>]', target: toast.querySelector('button')! });
  expect(document.activeElement).toBe(mail);
  act(() => toast.focus());
  fireEvent.pointerDown(toast);
  expect(document.activeElement).toBe(toast);
  // A bare event moves no focus by itself, so the mail gets it back through the toaster's handling
  // and not because the message was pressed.
  fireEvent.pointerDown(message!);
  expect(document.activeElement).toBe(mail);
});

test('a double click and a held key press a button once, and nothing that has taken its place', async () => {
  // Takes effect beyond this test's components, so the function it returns is run at the end to
  // undo it.
  onTestFinished(dropStrayPresses());
  const press = vi.fn();
  const { user } = render(
    <>
      <button type="button" onClick={() => press('new')}>
        New
      </button>
      <button type="button" data-stepper onClick={() => press('next')}>
        Next
      </button>
      <Dialog defaultOpen>
        <DialogPanel aria-describedby={undefined}>
          <DialogTitle>New automation</DialogTitle>
        </DialogPanel>
      </Dialog>
    </>,
  );
  const overlay = screen.getByRole('dialog').parentElement!;
  // `detail` is the browser's click count, 2 for the second press of a double click. It is set by
  // hand because here the two presses land on different elements.
  const click = (element: HTMLElement, detail: number) =>
    act(async () => {
      fireEvent.pointerDown(element);
      fireEvent.mouseDown(element, { detail });
      fireEvent.click(element, { detail });
    });
  // A dialog listens a little after it has opened, and closes a little after the click.
  await user.hover(overlay);
  // The first press hits the button and the second the backdrop, as when a dialog opens under a
  // double click; that second one must not close it.
  fireEvent.mouseDown(screen.getByText('New'), { detail: 1 });
  await click(overlay, 2);
  await user.hover(overlay);
  expect(screen.getByRole('dialog')).toBeTruthy();
  // A click that starts a new count does close the dialog.
  await user.click(overlay);
  expect(screen.queryByRole('dialog')).toBeNull();

  // The first one only closed a menu.
  await click(document.documentElement, 1);
  // Counted as a second click, yet the first was not on this button, so it has to go through.
  await click(screen.getByText('New'), 2);
  await user.tripleClick(screen.getByText('New'));
  await user.dblClick(screen.getByText('Next'));
  // Of four clicks on "New", one alone and three in a row, three count; `data-stepper` lets both
  // on "Next" through.
  expect(press.mock.calls.flat()).toEqual(['new', 'new', 'new', 'next', 'next']);
  press.mockClear();
  // The key goes down three times before it is released, as when it is held. The focus is still on
  // "Next" from the double click.
  await user.keyboard('{Enter>3/}');
  screen.getByText('New').focus();
  await user.keyboard('{Enter>3/}');
  // The stepper repeats with the held key, while the ordinary button answers once.
  expect(press.mock.calls.flat()).toEqual(['next', 'next', 'next', 'new']);
});

test('the rename dialog submits only a name that is not blank', async () => {
  const onSubmit = vi.fn();
  function Rename() {
    // Starts with two blanks, so the first Enter meets a blank name and only the second, after
    // "Plan", may submit.
    const [value, setValue] = useState('  ');
    return (
      <RenameDialog
        open
        title="Rename"
        value={value}
        onValueChange={setValue}
        onSubmit={onSubmit}
        onOpenChange={() => {}}
      />
    );
  }
  const { user } = render(<Rename />);
  await user.type(screen.getByRole('textbox'), '{Enter}Plan{Enter}');
  expect(onSubmit).toHaveBeenCalledOnce();
});

test('a long select is searched by description, and opens afresh after a choice', async () => {
  // Only "g" has a description, and its word occurs in no label, so a search for it can succeed
  // through the description alone.
  const options = [...'abcdefghi'].map((value) => ({
    value,
    label: `Theme ${value}`,
    description: value === 'g' ? 'Warm' : undefined,
  }));
  const onValueChange = vi.fn();
  const onHover = vi.fn();
  const { user } = render(
    <SearchableSelect value="unknown" options={options} onValueChange={onValueChange} onHover={onHover} />,
  );
  // The value "unknown" is none of the options, which is why the button shows its placeholder.
  await user.click(screen.getByRole('button', { name: 'Select...' }));
  // The blanks and capitals show that the search ignores both.
  await user.keyboard(' WARM {Enter}');
  expect(onValueChange).toHaveBeenCalledExactlyOnceWith('g');
  // The last report is null, so a caller that previews the hovered option learns that hovering has
  // ended.
  expect(onHover).toHaveBeenLastCalledWith(null);
  await user.click(screen.getByRole('button'));
  // All nine are back, so the earlier search text was not kept.
  expect(screen.getAllByRole('option')).toHaveLength(9);
});
