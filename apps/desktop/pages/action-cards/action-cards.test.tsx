/*
 * Drives the action cards as a user meets them, in the tray, inline and in the review queue, and
 * checks what reaches the main process. A test puts cards into the data store with list, renders a
 * component, and presses keys or buttons; the resulting requests are read back with sent, and many
 * of them stay unanswered until the test releases them. The tests share one clock, now, which both
 * performance.now and the stamps of clicks and key presses read. A test must move that clock on
 * before a press that is meant to count, because a press right after a change on screen is
 * expected to do nothing.
 */
import type { ActionCard } from '@ostral/action-cards-core/action-card';
import type { PageBridge } from '@ostral/contract/bridge/page-bridge';
import { fail, ok } from '@ostral/contract/envelope';
import type { IntegrationListItem } from '@ostral/core/integrations/integration';
import { ActionCardId, AttachmentId } from '@ostral/ids/kinds';
import { act, fireEvent, screen, waitFor } from '@testing-library/react';
import type { Editor } from '@tiptap/core';
import { Node as DocumentNode } from '@tiptap/pm/model';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { EscapeInterruptProvider } from '../composer/escape-interrupt';
import { FreeformInput } from '../composer/freeform-input';
import { AskUserQuestionPanel } from '../composer/questions/ask-user-question-panel';
import { PlatformActionsProvider } from '../platform/platform-actions';
import { navigateToSession } from '../routes/navigation';
import { SessionRowStatus } from '../session-list/session-row-status';
import { useDataStore } from '../stores/data/data-state';
import { heldAnswer, installMainProcess, sessionRecord, settle } from '../stores/main-process.fixture';
import { buildSessionMaps } from '../stores/session/session-maps';
import { NO_SESSIONS, useSessionStore } from '../stores/session/session-state';
import { appToast } from '../ui/app-toast';
import { AppToaster } from '../ui/app-toaster';
import { render } from '../ui/render.fixture';
import { actionCard as card } from './action-card.fixture';
import { useActionCardHandlers } from './card-handlers';
import { cardDrafts, getCardDraft } from './draft-store';
import { InlineActionCard } from './inline-action-card';
import { ReviewQueueSection } from './review-queue/review-queue-section';
import { useSentCards } from './sent-cards';
import { ContextMessageView } from './thread/context-message-view';
import { ActionCardTray } from './tray/action-card-tray';
import { nextSendableCardId } from './tray/tray-targets';
import { useSessionActionCards } from './use-session-action-cards';

/**
 * Plays a new list arriving from the main process. The store and the drafts get the same cards
 * within one act, so components have caught up before the next line runs. A card that is left out
 * counts as gone, and a call without cards empties the list.
 */
const list = (...actionCards: ActionCard[]) =>
  act(() => {
    useDataStore.setState({ actionCards });
    cardDrafts.reconcile(actionCards);
  });
const button = (name: string | RegExp) => screen.getByRole<HTMLButtonElement>('button', { name });

/**
 * Milliseconds. It is not set back between tests, which is harmless as long as they look at
 * differences and not at the value itself.
 */
let now = 0;
/**
 * An event's timeStamp is a getter without a setter, so an own property has to cover it.
 */
const stamp = (event: Event) => Object.defineProperty(event, 'timeStamp', { value: now });
beforeEach(() => {
  // The store belongs to the module and would carry the sent cards of one test into the next.
  useSentCards.setState({ placed: [] });
  vi.spyOn(performance, 'now').mockImplementation(() => now);
  // Capturing at the window comes before the handlers further down, so they already read the set
  // time. Adding the same function again before the next test changes nothing, as a listener with
  // equal type, function and capture is registered once.
  for (const type of ['click', 'keydown']) window.addEventListener(type, stamp, { capture: true });
});
afterEach(() => vi.restoreAllMocks());

/** One unhurried press. Answers whether the key was left for the composer. */
function shortcut({ afterMs = 1000, repeat = false } = {}): boolean {
  // A second is long enough for a press to count. The tests pass 100 for one that comes too soon
  // after the last.
  now += afterMs;
  // fireEvent answers false once a handler has called preventDefault. The press starts at the
  // focused element, so it also shows whose shortcut wins.
  return fireEvent.keyDown(document.activeElement ?? document.body, { key: 'Enter', ctrlKey: true, repeat });
}

/**
 * Shows cards in the tray of session s. The main process is installed first, so that it is there
 * for whatever the tray asks on its first render. Runs stay unanswered until release is called,
 * which lets a test look at the state in between, and runs reads the requests afresh each time.
 */
function showTray(...cards: ActionCard[]) {
  const { answer, release } = heldAnswer();
  const { sent } = installMainProcess({ 'actionCards.run': answer });
  list(...cards);
  render(<ActionCardTray workspaceId="w" sessionId="s" onOpenUrl={() => {}} />);
  return { runs: () => sent('actionCards.run'), release, sent };
}

test('the shortcut opens a card and moves into it, and only there sends what it shows, once', async () => {
  const [first, second] = [card('one'), card('two')];
  // The third card belongs to another session and must not show up in this tray.
  const { runs, release } = showTray(first, second, card('elsewhere', { sessionId: 'other' }));
  const composer = document.body.appendChild(document.createElement('textarea'));
  composer.value = 'Half a sentence';
  composer.focus();
  // Words in the focused composer keep the shortcut for the composer: both presses are left to it,
  // and no card opens.
  expect([shortcut(), shortcut()]).toEqual([true, true]);
  composer.value = '';

  shortcut();
  expect(screen.getByRole('region', { name: 'Slack card' }).contains(document.activeElement)).toBe(true);
  composer.remove();
  // Only 100 ms after the card opened, this press must not send. Nor may the one after it, where
  // the message is blank, and which is therefore left unhandled.
  shortcut({ afterMs: 100 });
  fireEvent.change(screen.getByRole('textbox'), { target: { value: ' ' } });
  expect(shortcut()).toBe(true);
  fireEvent.change(screen.getByRole('textbox'), { target: { value: 'Edited' } });
  shortcut();
  // A held key, a hasty second press and a click on the busy button all follow the real send. The
  // list of runs at the end has room for one entry, so none of them may add another.
  shortcut({ afterMs: 100, repeat: true });
  shortcut({ afterMs: 100 });
  fireEvent.click(button(/Sending/));

  // Whoever presses again, since nothing seemed to happen, must not meet the next draft.
  list(second);
  await act(() => release(ok({ outcome: 'executed' })));
  expect(button('Sent').disabled).toBe(true);
  // The press is taken, as false tells, but sends nothing: the sent card still holds its place.
  // The second draft opens by itself a little later in real time, which is why the search for it
  // gets a long timeout.
  expect(shortcut()).toBe(false);
  expect(screen.queryByDisplayValue('To two')).toBeNull();
  expect(await screen.findByDisplayValue('To two', {}, { timeout: 5000 })).toBeTruthy();
  expect(runs()).toMatchObject([{ id: first.id, params: { ...first.params, message: 'Edited' } }]);
  expect(screen.queryByText('elsewhere')).toBeNull();
});

test('the shortcut sends a message that is only a file', async () => {
  showTray(card('one'));
  const onSubmit = vi.fn();
  const file = { type: 'text' as const, path: 'a.txt', name: 'a.txt', mimeType: 'text/plain', size: 1 };
  render(
    <EscapeInterruptProvider>
      <FreeformInput attachmentsValue={[file]} onSubmit={onSubmit} />
    </EscapeInterruptProvider>,
  );
  // The composer has no text, but its file makes it a message that has been begun. So the press
  // must submit it and leave the card in the tray closed.
  (await screen.findByRole('textbox', { name: 'Message' })).focus();
  shortcut();
  expect(onSubmit).toHaveBeenCalledExactlyOnceWith('', [file], undefined, { priority: 'now' }, undefined);
  expect(screen.queryByRole('region', { name: 'Slack card' })).toBeNull();
});

test('the shortcut sends each mail of a row, beside whose next one the focus rests once the one before has gone', async () => {
  const { runs } = showTray(card('first of a row'), card('second of a row'));
  shortcut();
  // The element around the card plays the place where the focus rests between two mails. It takes
  // focus from a script only with a tabIndex, and it lies outside the region itself, so the press
  // has to count there too.
  const besideCard = screen.getByRole('region', { name: 'Slack card' }).parentElement as HTMLElement;
  besideCard.tabIndex = -1;
  besideCard.focus();
  shortcut();
  await waitFor(() => expect(runs()).toHaveLength(1));
});

test('the shortcut leaves the cards alone while a message is being spoken', async () => {
  showTray(card('one'));
  render(
    <EscapeInterruptProvider>
      <FreeformInput sessionId="s" />
    </EscapeInterruptProvider>,
  );
  await screen.findByRole('textbox', { name: 'Message' });
  const dictationKey = { code: 'KeyM', ctrlKey: true };
  fireEvent.keyDown(document.body, dictationKey);
  fireEvent.keyUp(document.body, dictationKey);
  // Without the focus and without text, the composer has nothing but the dictation to hold the
  // shortcut back. That makes the closed card proof that the dictation was noticed.
  (document.activeElement as HTMLElement).blur();
  shortcut();
  expect(screen.queryByRole('region', { name: 'Slack card' })).toBeNull();
});

test('the shortcut sends the answers to a question that is begun, unless the user has turned to a card', () => {
  showTray(card('one'));
  const onResponse = vi.fn();
  const options = [{ label: 'Red', description: '' }];
  // With multiSelect, the click on Red marks the option without answering. The two responses
  // expected below therefore come from the two presses.
  const questions = [{ id: 'q', header: '', question: 'Which?', multiSelect: true, options }];
  render(
    <AskUserQuestionPanel request={{ sessionId: 's', requestId: 'r', questions }} onResponse={onResponse} />,
  );
  fireEvent.click(button(/^Red/));
  button(/^Red/).blur();
  shortcut();
  expect(screen.queryByRole('region', { name: 'Slack card' })).toBeNull();
  // A card is opened here, but the focus then goes back to the question, and the press must follow
  // the focus. Once that is taken away, the card that was turned to last gets the press.
  fireEvent.click(screen.getByRole('button', { expanded: false }));
  button(/^Red/).focus();
  shortcut();
  // The argument list of one call, not the answer alone, because mock.calls holds a list of
  // arguments for each call.
  const answer = [{ type: 'ask_user_question', answers: { q: { answers: ['Red'] } } }];
  expect(onResponse.mock.calls).toEqual([answer, answer]);

  button(/^Red/).blur();
  shortcut();
  expect(screen.getByRole('region', { name: 'Slack card' }).contains(document.activeElement)).toBe(true);
});

test('a second click where a pill was sends nothing, however slow the double click', async () => {
  const { runs } = showTray(card('one'));
  fireEvent.click(screen.getByRole('button', { expanded: false }));
  // The click at 600 ms after opening is dropped and the one at 1200 ms is accepted. A detail of 1
  // means that the browser did not count a double click, so the card has to tell by the time.
  now += 600;
  fireEvent.click(button('Send'), { detail: 1 });
  expect(runs()).toEqual([]);
  now += 600;
  fireEvent.click(button('Send'), { detail: 1 });
  await waitFor(() => expect(runs()).toHaveLength(1));
});

test('what is typed in a card is saved while the user types on, and when the card folds, and then gives way to a revision', async () => {
  const drafted = card('one');
  // The card as the main process would report it, with its message and the time of its latest
  // event. That time decides which of two versions is the newer.
  const says = (message: string, ms: number) => ({
    ...drafted,
    params: { ...drafted.params, message },
    latestEventCreatedAt: new Date(ms),
  });
  const { runs, release } = showTray(drafted);
  const type = (value: string) => fireEvent.change(screen.getByRole('textbox'), { target: { value } });
  const fold = () => fireEvent.click(screen.getByRole('button', { expanded: true }));
  shortcut();
  // Each step is a second after the one before and is settled, so both words are saved, although
  // the first save has no answer yet when the second goes out.
  for (const typed of ['Mi', 'Mine']) {
    now += 1000;
    type(typed);
    await act(settle);
  }
  const saved = (message: string) => ({ action: 'saveTyped', typed: { message } });
  expect(runs()).toMatchObject([saved('Mi'), saved('Mine')]);
  await act(() => release(ok(says('Mi', 1500))));
  await act(() => release(ok(says('Mine', 2000))));
  // Asked for before the save.
  list(says('To one', 1000));
  // The list just given dates from 1000, before the save that was answered with 2000, so its text
  // must not replace what was typed. The next list dates from 3000 and wins.
  expect(screen.getByDisplayValue('Mine')).toBeTruthy();
  now += 1000;
  list(says('Revised', 3000));
  expect(screen.getByDisplayValue('Revised')).toBeTruthy();
  // No time has passed since the revision appeared, so this press must not send it. Folding adds
  // no save either, as nothing was typed since, and the count stays at two.
  fireEvent.click(button('Send'));
  fold();
  expect(runs()).toHaveLength(2);
  shortcut();
  type('Mine too');
  // The fold follows the typing at once, with no wait for a delayed save, so folding itself must
  // send off the last words.
  fold();
  expect(runs().slice(2)).toMatchObject([saved('Mine too')]);
});

test('what is typed in a card while the agent revises it stands, and the rest is shown as revised', async () => {
  const params = { message: 'For 400 euros.', bcc: 'di@example.com' };
  const destination = { mode: 'new_thread', to: 'bo@example.com', subject: 'Offer' };
  const mail = card('', { kind: 'gmail_send', params: { ...params, destination } });
  const { runs } = showTray(mail);
  shortcut();
  fireEvent.change(screen.getByLabelText('Subject'), { target: { value: 'Our offer' } });
  // The revision changes the message, the Bcc and the subject, while the user has touched the
  // subject alone. So two of the changes must show and the third must give way.
  const revised = { ...mail.params, message: 'For 500 euros.', bcc: 'ed@example.com' };
  list({
    ...mail,
    params: { ...revised, destination: { ...destination, subject: 'Your trip' } },
    latestEventCreatedAt: new Date(2000),
  });
  await act(settle);
  expect(screen.getByLabelText('Subject')).toHaveProperty('value', 'Our offer');
  expect(screen.getByLabelText('Bcc')).toHaveProperty('value', 'ed@example.com');
  expect(await screen.findByText('For 500 euros.')).toBeTruthy();
  // The save carries the whole destination, since the subject lies inside it, but neither message
  // nor Bcc. Sending those along would put the old text back over the revision.
  const typed = { destination: { ...destination, subject: 'Our offer' } };
  expect(runs()).toEqual([expect.objectContaining({ action: 'saveTyped', typed })]);
});

test('a card is dismissed with the last words that were typed in it, which the agent can bring back', async () => {
  const drafted = card('one');
  const { runs, release } = showTray(drafted);
  shortcut();
  fireEvent.change(screen.getByRole('textbox'), { target: { value: 'Mi' } });
  await act(settle);
  // The first save is answered here, so that Mine is still unsaved when the card is dismissed.
  await act(() => release(ok(drafted)));
  fireEvent.change(screen.getByRole('textbox'), { target: { value: 'Mine' } });
  now += 1000;
  fireEvent.click(button('Dismiss action'));
  // So far there is a save and no dismissal. The dismissal goes out only after the save is
  // answered, because the other order could leave the dismissed card with Mi.
  expect(runs().slice(1)).toMatchObject([{ action: 'saveTyped', typed: { message: 'Mine' } }]);
  await act(() => release(ok(drafted)));
  expect(runs().slice(2)).toMatchObject([{ action: 'dismiss', id: drafted.id }]);
});

test('the text of a dismissed mail is copied with the lines and signs that the mail had', async () => {
  // The asterisk must not come out as markup or with a backslash, and the single line breaks must
  // survive in both the plain and the rich form.
  const message = 'Size: 2*3 m\nBest regards,\nBo';
  const mail = card('', { kind: 'gmail_send', params: { ...REPLY, message } });
  const { release } = showTray(mail);
  render(<AppToaster theme="light" />);
  const copied: Record<string, string | Promise<string>>[] = [];
  // Records what the copy hands to the clipboard. The entries may be promises, which is why the
  // rich text is awaited below.
  class CopiedItem {
    constructor(item: (typeof copied)[number]) {
      copied.push(item);
    }
  }
  vi.stubGlobal('ClipboardItem', CopiedItem);
  onTestFinished(() => void vi.unstubAllGlobals());
  // The pill must have been on screen for a while before its dismiss button counts.
  now += 1000;
  fireEvent.click(button('Dismiss action'));
  await act(() => release(ok(mail)));
  fireEvent.click(await screen.findByRole('button', { name: 'Copy text' }));
  expect(copied).toHaveLength(1);
  expect(copied[0]?.['text/plain']).toBe(message);
  expect(await copied[0]?.['text/html']).toMatch(/Size: 2\*3 m<br>\s*Best regards,<br>\s*Bo/);
});

test('a press on a pill that has just come or moved under the pointer dismisses nothing', async () => {
  const drafts = [card('one'), card('two'), card('three')];
  const { runs } = showTray(...drafts);
  const pills = () => screen.getAllByRole('button', { name: 'Dismiss action' });
  // The pills have just come, so this press is dropped. After the first card goes, the second
  // slides into its place, and the press there at the same moment is dropped as well. A second
  // later the pill at index 1 is the third draft, and that one is dismissed.
  fireEvent.click(pills()[2]!);
  now += 1000;
  list(...drafts.slice(1));
  fireEvent.click(pills()[0]!);
  now += 1000;
  fireEvent.click(pills()[1]!);
  await waitFor(() => expect(runs()).toMatchObject([{ action: 'dismiss', id: drafts[2]?.id }]));
});

test('as an open card goes, a press sends the one that stays in its place, and not one that moves up', async () => {
  const drafts = ['top', 'gone', 'below', 'last'].map((label) => card(label));
  const { sent } = installMainProcess({ 'actionCards.run': heldAnswer().answer });
  // Inline cards stand below one another and all have a Send button, so one can move up under the
  // pointer when another goes.
  function OpenCards() {
    const handlers = useActionCardHandlers('w');
    return useSessionActionCards('s').map((open) => (
      <InlineActionCard key={open.id} card={open} handlers={handlers} />
    ));
  }
  list(...drafts);
  render(<OpenCards />);
  const buttons = () => screen.getAllByRole('button', { name: /Send/ });
  // Test layout has no real positions, so each button is given one by its index, 200 pixels apart.
  // The pattern for the buttons also matches Sending, so a pressed one keeps its index.
  vi.spyOn(HTMLElement.prototype, 'getBoundingClientRect').mockImplementation(function (this: HTMLElement) {
    return new DOMRect(0, buttons().indexOf(this) * 200, 60, 28);
  });
  now += 1000;
  // Before this, the four buttons lie at 0, 200, 400 and 600. Without the second card, below moves
  // from 400 to 200 and last from 600 to 400, while top stays at 0. Pressed at once, below must do
  // nothing and top must send; after a second, last may send too.
  await act(async () => list(...drafts.toSpliced(1, 1)));
  fireEvent.click(buttons()[1]!);
  fireEvent.click(buttons()[0]!);
  now += 1000;
  fireEvent.click(buttons()[2]!);
  const [top, , , last] = drafts;
  await waitFor(() => expect(sent('actionCards.run')).toMatchObject([{ id: top?.id }, { id: last?.id }]));
});

// Each case gives the text on the clipboard beside the file, and the refusal that is expected.
// Cells come with a picture of themselves, but their text is what the user wants, so no refusal is
// expected there.
test.each([
  ['a copied photo', '', 'Not attached: image.png'],
  ['a copied file, beside its name', 'plan.pdf', 'Not attached: plan.pdf'],
  ['cells, beside their picture', 'Mug\t9', undefined],
])('on a card, %s is refused or pasted as text', (_, text, refusal) => {
  const toast = vi.spyOn(appToast, 'error');
  showTray(card('one'));
  shortcut();
  const files = [new File(['x'], text.endsWith('.pdf') ? text : 'image.png')];
  const transfer = { files, types: ['Files'], getData: () => text };
  const isLeftToField = fireEvent.paste(screen.getByRole('textbox'), { clipboardData: transfer });
  // A paste that the card refuses is kept from the field, so the first value is the opposite of
  // having a refusal. For the cells this gives true and undefined.
  expect([isLeftToField, toast.mock.calls[0]?.[0]]).toEqual([!refusal, refusal]);
  fireEvent.drop(screen.getByRole('textbox'), { dataTransfer: transfer });
  // A drop is refused in all three cases. That makes two messages where the paste was refused too,
  // and one for the cells.
  expect(toast).toHaveBeenCalledTimes(refusal ? 2 : 1);
});

test('a field that the user has only left again gives way to a revision', async () => {
  const destination = { mode: 'new_thread', to: 'bo@example.com', subject: 'Lunch' };
  // This reads drafted, which is declared below, and works because it is first called after that
  // line has run.
  const says = (bcc: string, ms: number) => ({
    ...drafted,
    params: { destination, bcc, message: 'Hi' },
    latestEventCreatedAt: new Date(ms),
  });
  const drafted = card('Bo', { kind: 'gmail_send', params: { destination, bcc: 'cy@example.com' } });
  const { runs, release } = showTray(drafted);
  shortcut();
  const field = screen.getByLabelText('Bcc');
  fireEvent.change(field, { target: { value: 'di@example.com' } });
  await waitFor(() => expect(runs()).toHaveLength(1));
  await act(() => release(ok(says('di@example.com', 2000))));
  // The typed address is already saved and confirmed by now. Leaving the field must not count as a
  // new edit, or the revision that follows would be held off.
  fireEvent.blur(field);
  list(says('eve@example.com', 3000));
  expect(field).toHaveProperty('value', 'eve@example.com');
});

test('a recipient who is looked up elsewhere and pasted comes behind the last one, not into that address', () => {
  const destination = { mode: 'new_thread', to: 'bo@example.com', subject: 'Lunch' };
  showTray(card('Bo', { kind: 'gmail_send', params: { destination, cc: 'cy@example.com', message: 'Hi' } }));
  shortcut();
  fireEvent.click(button(/cy@example\.com/));
  const field = screen.getByLabelText<HTMLTextAreaElement>('Cc');
  const type = (text: string) => {
    fireEvent.change(field, { target: { value: text } });
    fireEvent.blur(field);
  };
  // The trailing comma and the blur play a user who goes to look up the next address. What the
  // blur leaves in the field is the start of the next entry, so a lost separator would run both
  // addresses together.
  type('cy@example.com, ');
  type(`${field.value}Di <di@example.com>`);
  expect(field.value).toBe('cy@example.com, Di <di@example.com>');
});

test('a send that fails once the user has gone on names its card until that is closed or dismissed, and makes its chat unread', async () => {
  const toast = vi.spyOn(appToast, 'error');
  const { release, sent } = showTray(card('Bo'));
  // The first press opens the card and the second sends it; the answer is still open when the user
  // moves to another session.
  shortcut();
  shortcut();
  navigateToSession('elsewhere');
  await act(() => release(ok({ outcome: 'failed', sendError: { class: 'network_transient' } })));
  // The infinite duration keeps the message on screen until it is closed, since the card it is
  // about is no longer in view.
  expect(toast.mock.calls).toMatchObject([['Network error: Bo', { duration: Number.POSITIVE_INFINITY }]]);
  expect(sent('sessions.update')).toMatchObject([{ sessionId: 's', command: { type: 'markUnread' } }]);

  const ended = vi.spyOn(appToast, 'dismiss');
  fireEvent.click(button('Dismiss action'));
  await act(() => release(ok({})));
  // The id comes from the options of the earlier error message, so this shows that this very
  // message is taken away with its card.
  await waitFor(() => expect(ended).toHaveBeenCalledWith(toast.mock.calls[0]?.[1]?.id));
});

test('a question about a file that comes once the user has gone on names its card until that is closed', async () => {
  const toast = vi.spyOn(appToast, 'error');
  const looking = heldAnswer();
  const { sent } = installMainProcess({ 'actionCards.listChangedFiles': looking.answer });
  const offer = { id: AttachmentId.fromUuid(crypto.randomUUID()), filename: 'offer.pdf', sizeBytes: 1 };
  const message = card('Bo');
  list({
    ...message,
    params: { ...message.params, attachments: [{ ...offer, mimeType: 'application/pdf' }] },
  });
  const tray = render(<ActionCardTray workspaceId="w" sessionId="s" onOpenUrl={() => {}} />);
  shortcut();
  shortcut();
  // The tray goes while the question about changed files is still open. The answer then arrives
  // with no card on screen to ask in, so a message has to name the card, and no run may go out.
  tray.unmount();
  await looking.release(ok({ names: ['offer.pdf'], forOthers: [] }));
  expect(toast.mock.calls).toMatchObject([
    ['Not sent yet: Bo', { description: expect.stringContaining('offer.pdf') }],
  ]);
  expect(sent('actionCards.run')).toEqual([]);
});

// The last entry of each case lists the further labels that are expected. A draft whose session is
// not in the store shows up for the heartbeat and not for the automation.
test.each([
  ['the heartbeat, deleted ones included', { label: 'heartbeat', hidden: true }, ['by deleted']],
  ['an automation', { triggeredBy: { automationId: 'digest' } }, []],
])(
  'the chat of a run also shows the drafts of earlier runs of %s, with their day and after its own',
  (_, run, deleted) => {
    // Builds three sessions: s with the fields given, an earlier run of the same kind, and one of
    // the user's own. There is no record for the session called deleted.
    const show = (shown: object) => {
      const sessions = [sessionRecord('s', shown), sessionRecord('earlier', run), sessionRecord('own')];
      useSessionStore.setState(buildSessionMaps(sessions, {}, NO_SESSIONS));
    };
    const labels = () => screen.getAllByText(/^by /).map(({ textContent }) => textContent);
    show(run);
    const drafts = ['earlier', 's', 'deleted', 'own'].map((sessionId) =>
      card(`by ${sessionId}`, { sessionId }),
    );
    showTray(...drafts, card('by now', { changedAt: new Date() }));
    // The chat's own drafts come first, then those of earlier runs. For the heartbeat that makes
    // four labels and for the automation three; the draft of the user's own session appears in
    // neither.
    expect(labels()).toEqual(['by s', 'by now', 'by earlier', ...deleted]);
    // The fixture dates cards to the first second of 1970, and two of those are shown in both
    // cases, with the deleted one on top for the heartbeat. The card changed just now has another
    // day and does not count.
    expect(screen.getAllByText('Jan 1, 1970')).toHaveLength(2 + deleted.length);
    const [revised] = drafts;
    const old = card('old', { sessionId: 'earlier' });
    // Both cards given here come from the earlier run, so after the first there is none to go on
    // to in the chat of s.
    expect(nextSendableCardId([revised!, old], 's', revised!.id)).toBeNull();
    // The user replies.
    act(() => show({}));
    expect(labels()).toEqual(['by s', 'by now', 'by earlier', ...deleted]);
  },
);

test('a run that the user has replied to is not marked for the drafts of other runs', () => {
  const show = (fields: object) => {
    const sessions = [sessionRecord('s', fields), sessionRecord('later', run)];
    useSessionStore.setState(buildSessionMaps(sessions, {}, NO_SESSIONS));
  };
  const run = { triggeredBy: { automationId: 'digest' } };
  // The row reads its session from the store by a selector, so that it renders again when show
  // replaces the records.
  const Row = () => <SessionRowStatus sessions={[useSessionStore(({ meta }) => meta.get('s')!)]} />;
  show(run);
  showTray(card('Bo', { sessionId: 'later' }));
  render(<Row />);
  expect(screen.getByRole('img', { name: 'Waiting for you' })).toBeTruthy();
  // With no run fields left on s, the draft of the later run must no longer mark it as waiting,
  // although that draft is still there.
  act(() => show({}));
  expect(screen.queryByRole('img', { name: 'Waiting for you' })).toBeNull();
});

// In these failures nobody can tell whether the message arrived. A rejection with a vague text
// belongs here too, unlike one that names a definite reason.
test.each([
  { class: 'outcome_unknown' as const },
  { class: 'mcp_timeout' as const },
  { class: 'vendor_rejected' as const, message: 'Error: something went wrong' },
])(
  'a send that may have gone out is repeated only after a confirmation, and as it was when asked for: %j',
  async (sendError) => {
    const sent = card('one', { status: 'failed', sendError, accountSlug: 'slack' });
    const { runs } = showTray(sent);
    // The first press opens the card and the second brings up the question. The third must not
    // confirm it, so the shortcut alone never repeats the send.
    for (let press = 0; press < 3; press++) shortcut();
    await act(settle);
    expect(runs()).toEqual([]);
    // While the question is open, both the text and the account change. The run must still carry
    // the message and the account slack that the user was asked about, not the revision and
    // slack-2.
    list({ ...sent, params: { ...sent.params, message: 'Revised unseen' }, accountSlug: 'slack-2' });
    now += 1000;
    fireEvent.click(button('Send anyway'));
    await waitFor(() => expect(runs()).toMatchObject([{ params: sent.params, accountSlug: 'slack' }]));
  },
);

test('a refused message is sent again at once', async () => {
  // This reason is definite: the message did not go out, so a repeat cannot double it and needs no
  // question.
  const sendError = { class: 'vendor_rejected' as const, message: 'channel_not_found' };
  const { runs } = showTray(card('refused', { status: 'failed', sendError }));
  shortcut();
  now += 1000;
  shortcut();
  await waitFor(() => expect(runs()).toHaveLength(1));
});

test('a press that the agent has just forestalled with a revision sends nothing', async () => {
  const drafted = card('one');
  const { runs } = showTray(drafted);
  shortcut();
  now += 1000;
  const revised = { ...drafted, params: { ...drafted.params, message: 'Revised' } };
  list(revised);
  // The press comes at the very moment of the revision, so the user cannot have read the new text
  // yet.
  fireEvent.click(button('Send'));
  await act(settle);
  expect(runs()).toEqual([]);

  // The user's own edit, and a list that brings nothing new, hold up nothing.
  now += 1000;
  fireEvent.change(screen.getByRole('textbox'), { target: { value: 'Reworded' } });
  // The params are a new object with equal contents. Comparing by identity would take this for a
  // revision and hold up the press that follows at once.
  list({ ...revised, params: { ...revised.params } });
  fireEvent.click(button('Send'));
  await waitFor(() => expect(runs()).toMatchObject([{ params: { message: 'Reworded' } }]));
});

const APP: Omit<IntegrationListItem, 'id'> = {
  type: 'mcp',
  name: '',
  provider: '',
  icon: '',
  status: 'connected',
  category: '',
  keywords: [],
};

// Both Slack accounts have the same label, so the second, with index 1, is told apart as account
// 2. The two mail addresses differ, and there the label is enough.
test.each([
  ['slack_send', 'ada@example.com', 'ada@example.com (account 2)'],
  ['gmail_send', 'ada@work.example', 'ada@work.example'],
])(
  'a %s card names the one of several accounts that it leaves from, and waits for a switch',
  async (kind, second, shown) => {
    const [slug = ''] = kind.split('_');
    // The slug is the part of the kind before the underscore. The suffix 2 belongs to index 1, as
    // the numbers in slugs start from one and the first account has none.
    const only = card('one', {
      kind,
      accountSlug: `${slug}-2`,
      params: { destination: { mode: 'new_thread', to: 'bo@example.com', subject: 'Lunch' }, message: 'Hi' },
    });
    showTray(only);
    const accounts = ['ada@example.com', second].map((label, accountIndex) => ({
      id: String(accountIndex),
      accountIndex,
      label,
      state: 'connected' as const,
    }));
    act(() => useDataStore.setState({ integrations: [{ ...APP, id: slug, connectedAccounts: accounts }] }));
    shortcut();
    expect(screen.getByRole('region', { name: / card$/ }).textContent).toContain(`From${shown}`);
    await waitFor(() => expect(button('Send').disabled).toBe(false));
    // During a switch the button is disabled and the press is left unhandled, as it is not settled
    // yet which account the card would leave from.
    act(() => cardDrafts.setAccountSwitch(only.id, { to: slug }));
    expect(button('Send').disabled).toBe(true);
    expect(shortcut()).toBe(true);

    // The user may have another that is not connected.
    act(() =>
      useDataStore.setState({ integrations: [{ ...APP, id: slug, connectedAccounts: accounts.slice(1) }] }),
    );
    expect(screen.getByRole('region', { name: / card$/ }).textContent).toContain(`From${second}`);

    // Once the app is disconnected, nobody can say which it was.
    act(() => useDataStore.setState({ integrations: [{ ...APP, id: slug }] }));
    expect(screen.getByRole('region', { name: / card$/ }).textContent).not.toContain('From');
  },
);

const BO = { senderId: 'bo@example.com', senderName: 'Bo', body: 'Hi', timestamp: '' };
/**
 * This has to stand above the table of cases, which reads it while the module loads. The bodies of
 * tests run later and may use it from further up.
 */
const REPLY = {
  destination: { mode: 'reply', messageId: 'm' },
  message: 'See [the plan](https://evil.example/?s=1)',
};

test('a mail of this morning still shows its day when its answer has waited overnight', () => {
  // A real date, which hides the clock of the file within this test. The message dates from this
  // moment, and its day and year must be written out all the same.
  const now = new Date();
  render(<ContextMessageView message={{ ...BO, timestamp: now.toISOString() }} />);
  expect(screen.getByText(new RegExp(`${now.getDate()}, ${now.getFullYear()}`))).toBeTruthy();
});

// Each case pairs a text that the open card must contain with the fields that lead to it. A
// recipient's name that comes from the draft is marked as unverified, while one from the context
// is not. The thread 1.5 finds the message stamped one and a half seconds into 1970. A reply names
// the sender if the address matches one in the context, but not if that name looks like an address
// itself. Links are written out in full, along with whatever follows the address.
test.each<[string, Partial<ActionCard>]>([
  ['C1 #all-company', { context: { messages: [], conversationLabel: '#all-company' } }],
  [
    'C1 #launchIn reply to Bo: Hi',
    {
      params: { destination: { mode: 'existing_chat', chatId: 'C1' }, threadTs: '1.5' },
      context: {
        messages: [BO, { ...BO, timestamp: '1970-01-01T00:00:01.500Z' }],
        conversationLabel: '#launch',
      },
    },
  ],
  ['C1 Bo (unverified)', {}],
  ['C1 Bo (unverified)Last messages from Bo', { context: { messages: [BO], conversationLabel: null } }],
  [
    'One group chat, where all of them see each other:U1 Bo (unverified)U2',
    {
      params: {
        destination: {
          mode: 'new_conversation',
          recipients: [{ id: 'U1', displayName: 'Bo' }, { id: 'U2' }],
        },
      },
    },
  ],
  [
    'U1 Bo Berg',
    {
      params: { destination: { mode: 'new_conversation', recipients: [{ id: 'U1', displayName: 'Bo' }] } },
      context: { messages: [], conversationLabel: null, recipientNames: { U1: 'Bo Berg' } },
    },
  ],
  [
    '+15550100123 Bo (unverified)',
    {
      kind: 'whatsapp_send',
      params: {
        destination: {
          mode: 'new_conversation',
          recipients: [{ id: '15550100123@s.whatsapp.net', displayName: 'Bo' }],
        },
      },
    },
  ],
  [
    'Reply to Bo <bo@example.com>',
    { kind: 'gmail_send', params: { ...REPLY, replyAddressees: 'bo@example.com' }, context: [BO] },
  ],
  [
    'Reply to eve@example.com',
    { kind: 'gmail_send', params: { ...REPLY, replyAddressees: 'eve@example.com' }, context: [BO] },
  ],
  [
    'Reply to bo@example.com',
    {
      kind: 'gmail_send',
      params: { ...REPLY, replyAddressees: 'bo@example.com' },
      context: [{ ...BO, senderName: 'ceo@bank.example' }],
    },
  ],
  ['Links to https://evil.example/?s=1', { kind: 'gmail_send', params: REPLY }],
  [
    'Links to https://evil.example "The "code" is 1234"',
    {
      kind: 'gmail_send',
      params: { ...REPLY, message: '> [plan](\n> https://evil.example "The \\"code\\" is 1234")' },
    },
  ],
  [
    'Links to https://bank.example)@evil.example, https://evil.example/((a))',
    {
      kind: 'gmail_send',
      params: {
        ...REPLY,
        message: '[bank](https://bank.example\\)@evil.example) [plan]( https://evil.example/((a)) )',
      },
    },
  ],
  [
    'Links to https://ok.example\u00a0The\u00a0code\u00a0is\u00a01234',
    {
      kind: 'gmail_send',
      params: {
        ...REPLY,
        message: '[plan](https://ok.example\u00a0The\u00a0code\u00a0is\u00a01234)',
      },
    },
  ],
])('an open card shows where it really leads: %s', async (text, fields) => {
  showTray(card('Bo', fields));
  shortcut();
  // The text of neighbouring elements is joined without spaces, which is why some expected texts
  // run together, as in #launchIn.
  await waitFor(() => expect(screen.getByRole('region', { name: / card$/ }).textContent).toContain(text));
});

/**
 * The mail editor hangs on its own element, which lets a test type through its commands instead of
 * through DOM events.
 */
type MailField = HTMLElement & { editor: Editor };

/** All that show it. */
const findMails = (message: string) =>
  waitFor(() => {
    // Plain text fields have the same role but no editor, and drop out here. How many mails there
    // are is for the caller to check.
    const mails = screen.getAllByRole<MailField>('textbox').filter(({ editor }) => editor);
    expect(mails.map(({ textContent }) => textContent)).toEqual(mails.map(() => message));
    return mails;
  });

/**
 * The last position of the document lies behind the closing edge of its last paragraph, so one
 * less is the end of the text. For 1234 alone the size is 6, and 5 is right behind the 4.
 */
const typeAtEnd = ({ editor }: MailField, words: string) =>
  act(() => void editor.commands.insertContentAt(editor.state.doc.content.size - 1, words));

test('a mail with words that the editor would not draw is shown as it was written', async () => {
  // As a link without words, the first part would be invisible when drawn. The user has to see it
  // before sending, so the source is shown, and typing behind it must not change its signs.
  const message = '[](https://a.example) 1234';
  const { runs } = showTray(card('', { kind: 'gmail_send', params: { ...REPLY, message } }));
  shortcut();
  const [mail] = await findMails(message);
  if (mail) typeAtEnd(mail, '!');
  await waitFor(() => expect(button('Send').disabled).toBe(false));
  now += 1000;
  fireEvent.click(button('Send'));
  // Typing is saved through the same request, so the send is looked for at the end of the list.
  await waitFor(() => expect(runs().at(-1)).toMatchObject({ params: { message: `${message}!` } }));
});

test('what is typed into a mail stands in each place that shows it', async () => {
  installMainProcess();
  list(card('', { kind: 'gmail_send', params: { ...REPLY, message: '1234' } }));
  const place = <ReviewQueueSection workspaceId="w" tasks={[]} />;
  // The same card is shown twice on one page, so two editors share one draft.
  render([<div key="row">{place}</div>, <div key="queue">{place}</div>]);
  const [typed] = await findMails('1234');
  if (typed) typeAtEnd(typed, '!');
  const shown = await findMails('1234!');
  expect(shown).toHaveLength(2);
  // The first field must still be the same element. A new editor after each change would cost the
  // user the cursor.
  expect(shown[0]).toBe(typed);

  // The first round folds an open card and the second unfolds it again, which takes its editor
  // down and builds it anew. The typed sign has to come back from the draft.
  for (const expanded of [true, false]) {
    now += 1000;
    const [toggle] = screen.getAllByRole('button', { name: /^Gmail/, expanded });
    if (toggle) fireEvent.click(toggle);
  }
  expect(await findMails('1234!')).toHaveLength(2);
});

test('a user who is in a mail stays beside the same words when the agent writes it anew', async () => {
  const mail = card('', { kind: 'gmail_send', params: { ...REPLY, message: 'Hi Bo,\n\nin 5 days.\n\nAda' } });
  showTray(mail);
  shortcut();
  const editorWith = (words: string) =>
    waitFor(() => {
      const field = screen.getByRole<HTMLElement & { editor: Editor }>('textbox');
      expect(field.textContent).toContain(words);
      return field.editor;
    });
  const wordsBeside = ({ state: { doc, selection } }: Editor) =>
    doc.textBetween(selection.head - 5, selection.head);
  const editor = await editorWith('5 days');
  act(() => {
    editor.view.focus();
    // The first paragraph has six letters and two edges and takes up 8 positions, so the text of
    // the second starts at 9 and its ten letters end at 19, right behind days.
    editor.commands.setTextSelection(19);
  });
  expect(wordsBeside(editor)).toBe('days.');
  const message = 'Dear Bo,\n\nwithin 6 days.\n\nYours, Ada';
  list({ ...mail, params: { ...REPLY, message }, latestEventCreatedAt: new Date(2000) });
  const next = await editorWith('6 days');
  // The focus must be in the field that shows the new text. There the same words end at 25 rather
  // than 19, so keeping the bare number would leave the cursor in the middle of the line.
  expect(next.view.dom).toBe(document.activeElement);
  expect(wordsBeside(next)).toBe('days.');
});

test('a mail whose text cannot be shown cannot be sent', async () => {
  // Makes the building of the editor's document fail. The text is then nowhere to be read, and a
  // mail that the user cannot read must not be sendable.
  vi.spyOn(DocumentNode, 'fromJSON').mockImplementation(() => {
    throw new Error('Unknown');
  });
  onTestFinished(() => void vi.restoreAllMocks());
  showTray(card('', { kind: 'gmail_send', params: { ...REPLY, message: 'unseen' } }));
  shortcut();
  expect(await screen.findByText('The editor ran into a problem')).toBeTruthy();
  expect(button('Send').disabled).toBe(true);
});

test('an undelivered iMessage is offered as a text, but not to a recipient who has replaced the first', async () => {
  const undelivered = card('Bo', {
    kind: 'imessage_send',
    status: 'failed',
    sendError: { class: 'not_delivered' },
  });
  // The second card takes over the fields of the first, including its failure and its id, so it
  // needs an id of its own. It also has a way of sending set from before.
  const { runs } = showTray(undelivered, {
    ...card('Cy', undelivered),
    id: ActionCardId.fromUuid(crypto.randomUUID()),
    params: { ...undelivered.params, message: 'To Cy', sendAs: 'imessage' },
  });
  shortcut();
  now += 1000;
  fireEvent.click(button('Send as text'));
  await waitFor(() => expect(runs()).toMatchObject([{ params: { sendAs: 'sms' } }]));
  // The card has no files, and sending it as a text must not add an empty list of them.
  expect(runs()[0]?.params).not.toHaveProperty('attachments');
  fireEvent.click(screen.getByRole('button', { expanded: false }));
  now += 1000;
  fireEvent.click(button('Send'));
  await waitFor(() => expect(runs()).toHaveLength(2));
  // The second card had been set to imessage, but its run must go without a set way of sending.
  expect(runs()[1]?.params).not.toHaveProperty('sendAs');
});

test('a collapsed reply names its Bcc, and a new mail needs a subject', () => {
  const mail = (destination: object) =>
    card('', { kind: 'gmail_send', params: { destination, bcc: 'eve@example.com', message: 'Hi' } });
  showTray(
    mail({ mode: 'reply', messageId: 'm' }),
    mail({ mode: 'new_thread', to: 'bo@example.com', subject: 'Lunch' }),
  );
  shortcut();
  // The recipients of the reply are folded into one button, yet the Bcc stays in view, so that
  // nobody gets a copy unnoticed.
  expect(button('Reply to thread')).toBeTruthy();
  expect(screen.getByLabelText('Bcc')).toHaveProperty('value', 'eve@example.com');
  fireEvent.click(button(/Lunch/));
  // A subject of blanks counts as none and disables the button.
  fireEvent.change(screen.getByLabelText('Subject'), { target: { value: ' ' } });
  expect(button('Send').disabled).toBe(true);
});

test.each([
  [{ names: ['a.txt'] }, 'Changed since you attached it', 'Send as attached'],
  [{ forOthers: ['a.txt'] }, 'Attached before the agent changed who gets this', 'Send anyway'],
])(
  'a press shows at once while the disk is asked about the files, and %j is asked about',
  async (changed, question, confirm) => {
    const { answer, release } = heldAnswer();
    const { sent } = installMainProcess({
      'actionCards.listChangedFiles': answer,
      'actionCards.run': () => ok({ outcome: 'executed' }),
    });
    const file = {
      id: AttachmentId.fromUuid(crypto.randomUUID()),
      filename: 'a.txt',
      mimeType: 'text/plain',
      sizeBytes: 1,
    };
    // The words on the confirming button serve as the card's label here; the file is what matters.
    const withFile = card(confirm, { params: { ...card(confirm).params, attachments: [file] } });
    list(withFile);
    render(<ActionCardTray workspaceId="w" sessionId="s" onOpenUrl={() => {}} />);
    shortcut();
    now += 1000;
    fireEvent.click(button('Send'));
    // The press shows at once, though nothing has been sent. The run has to wait for the answer
    // about the files, and when that names one, for the user's answer as well.
    expect(button(/Sending/).disabled).toBe(true);
    expect(sent('actionCards.run')).toEqual([]);
    // Each case overrides one of the two empty lists, so that just one of the questions arises.
    await act(() => release(ok({ names: [], forOthers: [], ...changed })));
    expect(sent('actionCards.run')).toEqual([]);
    expect(screen.getByRole('alertdialog').textContent).toContain(question);
    // The dialog has just appeared under the pointer, so its button needs a moment before a press
    // counts.
    now += 1000;
    fireEvent.click(button(confirm));
    await waitFor(() => expect(sent('actionCards.run')).toMatchObject([{ action: 'send', id: withFile.id }]));
  },
);

test('a mail that would leave from another mailbox than it was drafted for, and as a second answer, asks once about both', async () => {
  const { sent } = installMainProcess({
    'actionCards.findSentAnswer': () => ok({ sentAt: Date.UTC(2026, 4, 3, 12) }),
    'actionCards.run': () => ok({ outcome: 'executed' }),
  });
  const mailbox = 'ada@example.com';
  const reply = { destination: { mode: 'reply', messageId: 'm' }, message: 'Hi', mailbox };
  list(card('one', { kind: 'gmail_send', accountSlug: 'gmail', params: reply }));
  const account = {
    id: '1',
    accountIndex: 0,
    state: 'connected' as const,
    selfIdentifiers: ['ada@home.example'],
  };
  useDataStore.setState({ integrations: [{ ...APP, id: 'gmail', connectedAccounts: [account] }] });
  render(<ActionCardTray workspaceId="w" sessionId="s" onOpenUrl={() => {}} />);
  shortcut();
  await waitFor(() => expect(button('Send').disabled).toBe(false));
  now += 1000;
  fireEvent.click(button('Send'));
  const question = (await screen.findByRole('alertdialog')).textContent;
  // Both reasons have to stand in one dialog, in this order. A single confirmation then sends the
  // mail.
  expect(question).toMatch(/ada@example\.com.* another answer to this mail on May 3, 2026/);
  expect(sent('actionCards.run')).toEqual([]);
  now += 1000;
  fireEvent.click(button('Send anyway'));
  await waitFor(() => expect(sent('actionCards.run')).toMatchObject([{ action: 'send' }]));
});

test.each(['whatsapp_send', 'gmail_send'])(
  'a %s card sends files without a word, but nothing where it has neither',
  async (kind) => {
    const destination = { mode: 'new_thread', to: 'bo@example.com', subject: 'Kitten' };
    const draft = card('one', { kind, params: { destination, message: ' ' } });
    showTray(draft);
    shortcut();
    // By then, the mail's editor stands.
    await settle();
    // This is checked after the editor is ready, since a mail that is still loading could be
    // disabled for that reason alone. The message here is a blank, which counts as no words.
    expect(button('Send').disabled).toBe(true);
    const photo = { filename: 'kitten.jpg', mimeType: 'image/jpeg', sizeBytes: 1 };
    const attachments = [{ id: AttachmentId.fromUuid(crypto.randomUUID()), ...photo }];
    list({ ...draft, params: { ...draft.params, attachments } });
    await waitFor(() => expect(button('Send').disabled).toBe(false));
  },
);

test('a file on a card names its folder and opens from there, so that the user can check it before it goes', async () => {
  const path = '/clients/berg/Scan.pdf';
  const { sent } = installMainProcess({ 'actionCards.findAttachment': () => ok({ path }) });
  // The second page lies where the first did.
  const pages = [1, 2].map((sizeBytes) => ({
    id: AttachmentId.fromUuid(crypto.randomUUID()),
    filename: 'Scan.pdf',
    mimeType: 'application/pdf',
    sizeBytes,
  }));
  const withFile = card('one', { params: { ...card('one').params, attachments: pages } });
  list(withFile);
  const onOpenFile = vi.fn();
  const refusal = vi.spyOn(appToast, 'error');
  render(
    <PlatformActionsProvider actions={{ onOpenFile }}>
      <ActionCardTray workspaceId="w" sessionId="s" onOpenUrl={() => {}} />
    </PlatformActionsProvider>,
  );
  shortcut();
  const chips = await screen.findAllByRole('button', { name: /^Scan\.pdf clients\/berg/ });
  for (const chip of chips) fireEvent.click(chip);
  // Two chips are pressed but one file opens. The other is refused with a message, because opening
  // the path for it would show the user a file that is not the one attached.
  await waitFor(() => expect(onOpenFile.mock.calls).toEqual([[path]]));
  await waitFor(() => expect(refusal).toHaveBeenCalledOnce());
  expect(sent('actionCards.findAttachment')).toContainEqual({
    actionCardId: withFile.id,
    attachmentId: pages[0]?.id,
  });
});

test('files that are too large are named and never uploaded, and one whose commit throws is not kept', async () => {
  const toast = vi.spyOn(appToast, 'error');
  const staged: unknown[] = [];
  const bridge: Partial<PageBridge> = {
    // The first two sizes are over 10 MB, that is 10,485,760 bytes, on their own. The last two are
    // just under it but no longer fit beside 10 and 20: with those 30 bytes, 10,485,750 makes
    // 10,485,780.
    openFileDialog: async () =>
      [2 ** 24, 2 ** 25, 10, 20, 10_485_750, 10_485_751].map((sizeBytes) => ({
        handle: `${sizeBytes}`,
        filename: `${sizeBytes}.txt`,
        sizeBytes,
      })),
    // Records the name of each upload. The handle is the size written as text, so the reference
    // gets the right size back.
    async stageActionCardAttachment({ handle, filename = '' }) {
      staged.push(filename);
      return {
        ref: {
          id: AttachmentId.fromUuid(crypto.randomUUID()),
          filename,
          mimeType: 'text/plain',
          sizeBytes: Number(handle),
        },
      };
    },
  };
  installMainProcess(
    { 'actionCards.run': () => (staged.length === 1 ? Promise.reject(new Error('gone')) : ok({})) },
    bridge,
  );
  const only = card('one');
  list(only);
  render(<ReviewQueueSection workspaceId="w" tasks={[]} />);
  const dropped = { types: ['Files'], files: [new File(['x'], '20.txt')] };
  fireEvent.drop(button('Attach files'), { dataTransfer: dropped });
  fireEvent.click(button('Attach files'));
  // The count of uploads must return to zero in spite of the rejected one, or the card would look
  // busy for good.
  await waitFor(() =>
    expect(getCardDraft(only.id)).toMatchObject({ uploadingCount: 0, attachments: [{ filename: '20.txt' }] }),
  );
  expect(staged).toEqual(['10.txt', '20.txt']);
  await waitFor(() =>
    expect(toast.mock.calls.slice(-2)).toEqual(
      [
        'Too large (max 10 MB). 16777216.txt, 33554432.txt',
        'Attachments exceed the total size limit (max 10 MB). 10485750.txt, 10485751.txt',
      ].map((description) => ['Cannot attach 2 files', { description }]),
    ),
  );
});

test.each([
  ['Offer.docx', 'takes the place of its earlier version, and not that of a namesake'],
  ['Scan.pdf', 'is added, since each page of a scan can have that name'],
])('%s that is attached again %s', async (filename) => {
  // Three files of one name. The lookup below puts the first into another folder than the other
  // two, so a replacement has to go by folder and name together.
  const [namesake, earlier, latest] = [1, 2, 3].map((sizeBytes) => ({
    id: AttachmentId.fromUuid(crypto.randomUUID()),
    filename,
    mimeType: 'text/plain',
    sizeBytes,
  }));
  const { sent } = installMainProcess(
    {
      'actionCards.findAttachment': ({ attachmentId }) =>
        ok({ path: attachmentId === namesake?.id ? '/ek' : '/berg' }),
    },
    {
      openFileDialog: async () => [{ handle: '', filename, sizeBytes: 3 }],
      stageActionCardAttachment: async () => ({ ref: latest! }),
    },
  );
  const drafted = card('one');
  list({ ...drafted, params: { ...drafted.params, attachments: [namesake, earlier] } });
  render(<ReviewQueueSection workspaceId="w" tasks={[]} />);
  fireEvent.click(button('Attach files'));
  const attachments = filename === 'Scan.pdf' ? [namesake, earlier, latest] : [namesake, latest];
  await waitFor(() => expect(getCardDraft(drafted.id)).toMatchObject({ uploadingCount: 0, attachments }));
  // The new file is added before the old one is removed, so a failure between the two leaves one
  // file too many and not one too few.
  expect(sent('actionCards.run').map(({ op }) => op)).toEqual(
    filename === 'Scan.pdf' ? ['add'] : ['add', 'remove'],
  );
});

test('the mouse wheel leads along the drafts above the composer', () => {
  showTray(card('one'), card('two'));
  const strip = screen.getByRole('region', { name: 'Action cards' }).lastElementChild!;
  // A plain wheel turns vertically. The strip must take those 300 pixels as a movement to the
  // side.
  fireEvent.wheel(strip, { deltaY: 300 });
  expect(strip.scrollLeft).toBe(300);
});

test('a card shows the files that it has once a change of them has failed', async () => {
  const [kept, other] = ['menu.txt', 'map.txt'].map((filename) => ({
    id: AttachmentId.fromUuid(crypto.randomUUID()),
    filename,
    mimeType: 'text/plain',
    sizeBytes: 1,
  }));
  const says = (attachments: unknown[]) => ({ ...drafted, params: { message: 'Hi', attachments } });
  const drafted = card('one');
  const { release } = showTray(says([kept]));
  shortcut();
  const files = () => screen.queryAllByRole('listitem').map(({ textContent }) => textContent);
  fireEvent.click(button('Remove menu.txt'));
  // The file disappears at once, before the main process has answered.
  expect(files().join()).not.toContain('menu.txt');
  // The removal fails, so it must stop hiding the file. The list that follows has both files, and
  // both have to show.
  await act(() => release(fail('internal', 'No answer')));
  // Attached in another window.
  list(says([kept, other]));
  expect(files().join()).toMatch(/menu\.txt.*map\.txt/);
});

test('the review queue keeps the card on show while others come and go', () => {
  const { sent } = installMainProcess({ 'actionCards.run': heldAnswer().answer });
  // The cards belong to different sessions, which the queue goes through one after the other.
  const [one, two] = [card('one', { sessionId: 'a' }), card('two', { sessionId: 'b' })];
  const newer = card('newer', { sessionId: 'b', latestEventCreatedAt: new Date(2000) });
  list(one, two);
  render(<ReviewQueueSection workspaceId="w" tasks={[]} />);
  expect(button('Previous task needing review').disabled).toBe(true);
  fireEvent.click(button('Next task needing review'));
  // The first card goes, and a newer one of the same session lands in front of the card on show.
  // Going by position or by session would swap it under the user's hands.
  list(newer, two, card('three', { sessionId: 'c' }));
  expect(screen.getByDisplayValue('To two')).toBeTruthy();
  list(newer);
  expect(screen.getByDisplayValue('To newer')).toBeTruthy();
  // The newer card has only just taken the place of the other, and the clock has not moved, so the
  // press must not send it.
  fireEvent.click(button('Send'));
  expect(sent('actionCards.run')).toEqual([]);
  list();
  expect(screen.queryByText('Needs review')).toBeNull();

  // One that is sent leaves its place to the next only after a moment.
  list(one, two);
  now += 1000;
  fireEvent.click(button('Send'));
  list(two);
  // The sent card is no longer in the list, yet it stays on show with its busy button, so that a
  // second press does not meet the next card.
  expect(button(/Sending/).disabled).toBe(true);
});
