/*
 * Checks how questions and permission requests are answered by keyboard and mouse. Most tests
 * render a panel or card, press keys or click, and compare the responses that come out. Others
 * follow a half-written answer through the session store, across a change of chat, a new window
 * and a failed delivery. Each request for the question panel has an id of its own where answers
 * must not carry over, because begun answers outlive the panel.
 */
import { ok } from '@ostral/contract/envelope';
import { answerDraftId } from '@ostral/core/sessions/answer-draft';
import { fireEvent, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { expect, onTestFinished, test, vi } from 'vitest';
import { installMainProcess } from '../../stores/main-process.fixture';
import { flushDraftSaves } from '../../stores/session/session-drafts';
import { sessionStore } from '../../stores/session/session-store';
import { render } from '../../ui/render.fixture';
import { dropStrayPresses } from '../../ui/stray-press';
import { AskUserQuestionPanel } from '../questions/ask-user-question-panel';
import { InlineQuestionChip } from './inline-question-chip';
import { PermissionRequestCard } from './permission-request-card';
import { buildStructuredInputHandlers } from './submit-user-action-response';

/**
 * The id doubles as the question's text, so tests can find it on screen and in the answers by the
 * same word.
 */
const question = (id: string, multiSelect: boolean) => ({
  id,
  header: '',
  question: id,
  multiSelect,
  options: ['A', 'B'].map((label) => ({ label, description: '' })),
});
/**
 * Kept by itself because the draft tests need this question to work out the id of its draft.
 */
const one = question('one', false);
const questions = [one, question('many', true)];
const SEND = '{Control>}{Enter}{/Control}';

// Each row gives the keys, then the answers expected for the single-choice and the multiple-choice
// question. In "2{Enter}12", the 2 marks B, Enter moves on, and 1 and 2 mark both options. In
// "31500", the 3 opens the row for free text, so the digits after it are text: "1500". Enter held
// for four key-downs must give the same result as a single press.
test.each([
  [`{ArrowDown}{Enter}{Enter}{ArrowDown}{Enter}note ${SEND}`, ['B'], ['A', 'B', 'note']],
  [`my 1st{Enter}{Enter}{Enter}${SEND}{Escape}${SEND}`, ['my 1st'], []],
  [`2{Enter}12${SEND}`, ['B'], ['A', 'B']],
  [`31500{Enter}3about 2${SEND}`, ['1500'], ['about 2']],
  [`{Enter}{Escape}{ArrowDown}{Enter}${SEND}`, [], ['B']],
  [`{Enter}{Enter}${SEND}{Escape}${SEND}`, ['A'], []],
  [`{Enter>4/}{Enter}${SEND}{Escape}${SEND}`, ['A'], []],
  [`{ArrowDown}{ArrowDown}{Enter}mine{Enter}${SEND}{Escape}${SEND}`, ['mine'], []],
  [`{Enter}{ArrowRight}{ArrowLeft}{ArrowDown}${SEND}{Escape}${SEND}`, ['B'], []],
  [`{Enter}{ArrowRight}unsure{Escape}{Escape}${SEND}`, ['A'], []],
])('the keys %s answer the questions', async (keys, one, many) => {
  onTestFinished(dropStrayPresses());
  const onResponse = vi.fn();
  render(
    <AskUserQuestionPanel request={{ sessionId: 't', requestId: keys, questions }} onResponse={onResponse} />,
  );
  await userEvent.keyboard(keys);
  // Compares the whole list of calls, so a second response would fail the test as much as a wrong
  // one.
  expect(onResponse.mock.calls).toEqual([
    [{ type: 'ask_user_question', answers: { one: { answers: one }, many: { answers: many } } }],
  ]);
});

test('quick clicks allow one request, not also the next one that has moved up, and none for ever', async () => {
  // The clock is set by hand, so the gaps between the clicks do not depend on how fast the test
  // runs.
  const now = vi.spyOn(performance, 'now').mockReturnValue(0);
  const onResponse = vi.fn();
  const request = { requestId: 'p', toolName: 'Bash', type: 'bash', description: 'rm -r old' } as const;
  render(<PermissionRequestCard request={request} onResponse={onResponse} />);
  const allow = screen.getByRole('button', { name: 'Allow' });
  // Four clicks 300 ms apart, with the detail counting from 1 to 4 as a browser does for quick
  // clicks in a row. The card stays in place throughout, so each click hits the same button.
  for (const [index, time] of [300, 600, 900, 1200].entries()) {
    now.mockReturnValue(time);
    fireEvent.click(allow, { detail: index + 1 });
  }
  now.mockRestore();
  expect(onResponse).toHaveBeenCalledOnce();
});

test('closing the questions sends none of the answers that were marked', async () => {
  const onResponse = vi.fn();
  const request = { sessionId: 't', requestId: 'closed', questions };
  render(<AskUserQuestionPanel request={request} onResponse={onResponse} />);
  // Marks an option first, so that there is an answer which closing must leave out.
  await userEvent.keyboard('{Enter}');
  await userEvent.click(screen.getByRole('button', { name: 'Close without an answer' }));
  // Closing still sends a response, with an empty list for each question.
  const answers = { one: { answers: [] }, many: { answers: [] } };
  expect(onResponse.mock.calls).toEqual([[{ type: 'ask_user_question', answers }]]);
});

test("an answer that was begun is still there after a look at another chat's question", async () => {
  const onResponse = vi.fn();
  // Both chats use the same request id here, so only the session id can keep their begun answers
  // apart.
  const panel = (sessionId: string, asked = questions) => (
    <AskUserQuestionPanel
      request={{ sessionId, requestId: 'first', questions: asked }}
      onResponse={onResponse}
    />
  );
  const begun = render(panel('one'));
  await userEvent.keyboard('my first');
  begun.unmount();
  const other = render(panel('two', [question('Delete?', false)]));
  expect(screen.getByText('Delete?')).toBeDefined();
  other.unmount();
  render(panel('one'));
  // The text is not typed again: Enter confirms what the panel has brought back, and Escape passes
  // over the second question.
  await userEvent.keyboard(`{Enter}{Escape}${SEND}`);
  expect(onResponse.mock.calls[0]?.[0].answers.one).toEqual({ answers: ['my first'] });
});

test.each(['textarea', 'button'])('a question leaves the focus in a %s that has the keys', async (tag) => {
  // Stands outside the rendered panel, so the test has to remove it itself, or it would stay in
  // the document for the tests that follow.
  const other = document.body.appendChild(document.createElement(tag));
  other.focus();
  const request = { sessionId: 't', requestId: `beside ${tag}`, questions: [question('Delete?', false)] };
  render(<AskUserQuestionPanel request={request} onResponse={() => {}} />);
  expect(document.activeElement).toBe(other);
  other.remove();
});

test('from another control, a digit answers, but no arrow and no shortcut that was meant for it', async () => {
  const onResponse = vi.fn();
  const request = { sessionId: 't', requestId: 'outside', questions: [question('Delete?', false)] };
  render(<AskUserQuestionPanel request={request} onResponse={onResponse} />);
  const other = document.body.appendChild(document.createElement('button'));
  other.focus();
  // With the focus on the other button, neither the arrow nor the send shortcut may reach the
  // question.
  await userEvent.keyboard(`{ArrowDown}${SEND}`);
  expect(document.activeElement).toBe(other);
  expect(onResponse).not.toHaveBeenCalled();
  // The digit does get through and marks B. As there is no further question, Enter then sends the
  // answer.
  await userEvent.keyboard('2{Enter}');
  const answers = { 'Delete?': { answers: ['B'] } };
  expect(onResponse.mock.calls).toEqual([[{ type: 'ask_user_question', answers }]]);
  other.remove();
});

test('on a Mac, an answer can begin with a sign that takes Option', async () => {
  const platform = vi.spyOn(navigator, 'platform', 'get');
  onTestFinished(() => platform.mockRestore());
  const request = { sessionId: 't', requestId: 'option', questions: [question('Which rent?', false)] };
  render(<AskUserQuestionPanel request={request} onResponse={() => {}} />);
  // Both rounds use the same panel, so Windows goes first: a field opened in the Mac round could
  // still be there. The platform changes after the render, so the panel has to look at it when the
  // key is pressed.
  for (const [system, fields] of [
    ['Win32', 0],
    ['MacIntel', 1],
  ] as const) {
    platform.mockReturnValue(system);
    fireEvent.keyDown(document.activeElement!, { key: '€', altKey: true });
    expect(screen.queryAllByRole('textbox')).toHaveLength(fields);
  }
});

test('a question is sent once it is answered or skipped, not while its first row only has the focus', async () => {
  const onResponse = vi.fn();
  const request = { sessionId: 't', requestId: 'skipped', questions: [question('Delete?', false)] };
  render(<AskUserQuestionPanel request={request} onResponse={onResponse} />);
  await userEvent.click(screen.getByText('Submit answers'));
  await userEvent.keyboard('{Enter}');
  await userEvent.click(screen.getByText('Skip'));
  // Submitting with nothing marked, pressing Enter and skipping have sent nothing so far. The next
  // submit sends, and the skipped question goes out with an empty list.
  expect(onResponse).not.toHaveBeenCalled();
  await userEvent.click(screen.getByText('Submit answers'));
  const answers = { 'Delete?': { answers: [] } };
  expect(onResponse.mock.calls).toEqual([[{ type: 'ask_user_question', answers }]]);
});

test.each([
  [false, 'Friday'],
  [true, ''],
])('with delivery %s the task answer field holds %j', async (isDelivered, left) => {
  // The main process answers whether the response was delivered, which decides between the two
  // rows: an empty field and a deleted draft, or the text still in place.
  const { sent } = installMainProcess({ 'session.respondToUserInput': () => ok(isDelivered) });
  const request = { requestId: 'r', sessionId: 's', threadId: '', turnId: '', itemId: '', questions };
  const prompt = { type: 'ask_user_question', requestId: 'r', request } as const;
  const { onResponse } = buildStructuredInputHandlers('s', prompt, {
    onRespondToUserInput: sessionStore.respondToUserInput,
  });
  render(<InlineQuestionChip defaultExpanded prompt={prompt} onResponse={onResponse} onRefuse={() => {}} />);
  await userEvent.type(screen.getByLabelText('Answer'), 'Friday');
  // Saving is delayed, so it is forced here; otherwise the call checked next might not have been
  // made yet.
  flushDraftSaves();
  expect(sent('session.setDraft')).toContainEqual({
    sessionId: answerDraftId(request, one),
    text: 'Friday',
  });
  await userEvent.click(screen.getByText('Send answer'));
  expect(screen.getByLabelText('Answer')).toHaveProperty('value', left);
  expect(sent('session.deleteDraft')).toHaveLength(isDelivered ? 1 : 0);
});

test('an answer that was begun in a window that has closed is marked in the next one', async () => {
  installMainProcess();
  const request = { sessionId: 's', requestId: 'closed window', questions };
  // Puts the text in the store before any panel exists, as if it had been left by an earlier
  // window.
  sessionStore.setInput(answerDraftId(request, one), 'my first');
  const onResponse = vi.fn();
  render(<AskUserQuestionPanel request={request} onResponse={onResponse} />);
  await userEvent.keyboard(`{Enter}{Escape}${SEND}`);
  expect(onResponse.mock.calls[0]?.[0].answers.one).toEqual({ answers: ['my first'] });
});
