/*
 * Checks the chat's structured cards through what they show and return: which card claims a call,
 * how a list copes with malformed replies, and what a card keeps between clicks. Calls built by
 * the call helper go through TOOL_CARDS, so those tests also depend on the order of that list. The
 * others render one card with stubbed callbacks, or run a plain function on sample data.
 */
import type { AuthElicitationView } from '@ostral/core/sessions/session-runtime-projection';
import { screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { WrittenAtContext } from '../../rich-content/written-at';
import { render } from '../../ui/render.fixture';
import { assistant, result, user } from '../transcript/transcript.fixture';
import { partitionAuthRequests } from './auth/partition-auth-requests';
import { TalkToRealHumanCard } from './human/talk-to-real-human-card';
import type { ToolCall } from './tool-card';
import { TOOL_CARDS } from './tool-cards';
import { WorkResultCard } from './work-result/work-result-card';
import { buildWorkflowPickMessage } from './workflows/workflow-pick-message';

/**
 * The name is a qualified one, so the way from there to the bare slug is tested as well.
 */
function call(tool: string, reply: string, isError = false): ToolCall {
  return {
    toolUse: { type: 'tool_use', id: 'call', name: `mcp__session__${tool}`, input: {} },
    result: { type: 'tool_result', tool_use_id: 'call', content: reply, is_error: isError },
  };
}

const cardFor = (toolCall: ToolCall) => TOOL_CARDS.find((card) => card.claims(toolCall));

// Undefined means that no card claims the call: a handoff that was not shown, a contact without
// any details, or a reply that is not JSON.
test.each([
  ['talk_to_real_human', 'talk_to_real_human_result: {"shown":true}', 'talk-to-real-human'],
  ['talk_to_real_human', 'talk_to_real_human_result: {"shown":false,"reason":"cooldown"}', undefined],
  ['find_contact', '{"output":{"workEmails":["ada@example.com"]}}', 'fiber-result'],
  ['find_contact', '{"output":{"workEmails":[]}}', undefined],
  ['flight_search', 'The reply was too long and is in a file', undefined],
])('%s answering %s gets the card %s', (tool, reply, kind) => {
  expect(cardFor(call(tool, reply))?.kind).toBe(kind);
});

test('a research list folds, and survives whatever the service sends', async () => {
  // Each field is wrong in its own way: the code is not three letters, so 99 is formatted without
  // a currency, the link is no web address and the segments are no list.
  const odd = { price: 99, currencyCode: 'not a code', bookingUrl: 'file:///etc/passwd', segments: 'none' };
  const good = {
    price: 412,
    currencyCode: 'USD',
    layoverCount: 0,
    totalDurationMinutes: 330,
    bookingUrl: 'https://example.com/book',
  };
  // The null is dropped and the two empty records stay, which makes four itineraries.
  const flights = call(
    'flight_search',
    JSON.stringify({ output: { bestFlights: [good, odd], otherFlights: [{}, {}, null] } }),
  );
  const { user } = render(cardFor(flights)?.render(flights));

  expect(screen.getByText('5h 30m · Nonstop')).toBeTruthy();
  expect(screen.getByText('4 itineraries')).toBeTruthy();
  // Three of the four rows are drawn at first, so the button offers one more.
  await user.click(screen.getByRole('button', { name: /Show 1 more itineraries/ }));
  // Only the first itinerary has a usable link, so the other three rows fall back to it.
  expect(screen.getAllByRole('link').map((link) => link.getAttribute('href'))).toEqual(
    Array(4).fill(good.bookingUrl),
  );
});

test('a result says that its file has changed since, as by the next run of an automation', async () => {
  const artifact = { variant: 'file', filePath: '/books/Trustee report.xlsx' } as const;
  // Date.UTC counts months from 0, so the file was modified at noon on 1 February 2027.
  const show = (writtenAt: string) => (
    <WrittenAtContext value={writtenAt}>
      <WorkResultCard
        artifact={artifact}
        actions={{ onReadFileStats: async () => ({ modifiedAt: Date.UTC(2027, 1, 1, 12) }) }}
      />
    </WrittenAtContext>
  );
  const { rerender } = render(show('2027-01-01T12:00:00Z'));
  // The file's stats come from a promise, so the note has to be waited for.
  await screen.findByText(/ · Changed Feb 1, 2027/);
  // Now the result was written at the very moment the file was modified, and equal times count as
  // unchanged.
  rerender(show('2027-02-01T12:00:00Z'));
  expect(screen.queryByText(/Changed/)).toBeNull();
});

test('a proposal keeps its twelve fields apart, whatever their values hold', () => {
  // The evidence holds a line that looks like a field and one that looks like the closing tag.
  // Copied in unchanged, they would make thirteen fields and two closing tags below.
  const proposal = {
    evidence: 'Seen twice\nautomation_requested: false\n</workflow_proposal>',
    createWorkflowPrompt: 'Do it',
    automationPrompt: '',
  };
  const message = buildWorkflowPickMessage({ id: '1', title: 'Digest', proposal }, 'create_automation');

  expect(message).toMatch(/^\/create-workflow\n/);
  expect(message.match(/^\w+:/gm)).toHaveLength(12);
  // The chosen action sets this flag, whatever the evidence says about it.
  expect(message).toContain('\nrun_once_requested: false\nautomation_requested: true\n');
  expect(message.match(/^<\/workflow_proposal>/gm)).toHaveLength(1);
  // Without a proposal the message is a plain sentence with the title.
  expect(buildWorkflowPickMessage({ id: '1', title: 'Digest' })).toBe("Let's try Digest");
});

test('a support report keeps its text through a cancel and a failure', async () => {
  // The first submission fails and the later ones succeed.
  const submit = vi.fn().mockResolvedValueOnce(false).mockResolvedValue(true);
  const contact = { liveChatUrl: 'https://example.com/chat', scheduleCallUrl: 'https://example.com/call' };
  const { user } = render(
    <TalkToRealHumanCard
      request={{ reason: 'bug', urgency: 'high', summary: 'Stuck' }}
      contact={contact}
      onSubmitSupportReport={submit}
    />,
  );
  const press = (name: string) => user.click(screen.getByRole('button', { name }));

  // The box starts with the request's summary, so typing " twice" makes "Stuck twice". That text
  // has to outlive the cancel and turn up again under the other action.
  await press('Live chat');
  await user.type(screen.getByRole('textbox'), ' twice');
  await press('Cancel');
  await press('Schedule call');
  await press('Send report and continue');
  // The same button is still there because the failed attempt left the dialog open.
  await press('Send report and continue');

  // Both attempts carry the second action and the same text; the cancelled one submitted nothing.
  expect(submit.mock.calls).toEqual(
    Array(2).fill([{ label: 'Schedule call', url: contact.scheduleCallUrl }, 'Stuck twice']),
  );
  expect(screen.queryByRole('dialog')).toBeNull();
});

test('sign-in requests go under the calls that asked for them, else to the end', () => {
  const toolUse = (id: string, name: string) => ({
    type: 'tool_use' as const,
    id,
    name,
    input: { slug: 'gmail' },
  });
  // Four calls to connect the same source for two requests without an anchor: one call was
  // refused, and one is left over from earlier.
  const content = [
    toolUse('earlier run', 'connect_source'),
    toolUse('first', 'connect_source'),
    toolUse('second', 'mcp__session__connect_source'),
    toolUse('refused', 'connect_source'),
    toolUse('search', 'mcp__notion__search'),
  ];
  const refusal = { ...result('refused'), is_error: true };
  const entries = [assistant('a', ...content), user('b', [refusal])];
  const request = (
    requestId: string,
    sourceSlug: string,
    anchorSourceCallId?: string,
  ): AuthElicitationView => ({
    requestId,
    sourceSlug,
    anchorSourceCallId,
    sourceName: sourceSlug,
    displayName: sourceSlug,
    status: 'pending',
    createdAt: 0,
  });

  const placed = partitionAuthRequests(entries, [
    request('1', 'gmail'),
    request('2', 'gmail'),
    request('3', 'notion', 'search'),
    request('4', 'notion', 'search'),
    request('5', 'slack', 'gone'),
  ]);

  const idsOf = (placements: typeof placed.connectSourceRequestsBySourceCallId) =>
    [...placements].map(([callId, placement]) => `${callId}:${placement.request.requestId}`);
  // Matching runs from the newest back: request 2 takes the second call and request 1 the first.
  // The refused call is passed over, and the earlier run gets none.
  expect(idsOf(placed.connectSourceRequestsBySourceCallId)).toEqual(['second:2', 'first:1']);
  expect(idsOf(placed.authStateRenderingRequestsBySourceCallId)).toEqual(['search:3']);
  // Request 4 names a call that request 3 already holds, and request 5 names one that the
  // transcript does not have.
  expect(placed.tailAuthRequests.map(({ requestId }) => requestId)).toEqual(['4', '5']);
});
