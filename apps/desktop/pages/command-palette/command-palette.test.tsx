/*
 * Drives the command palette and the find bar in a rendered page with keyboard and mouse, and
 * calls the text search directly for the finer cases. The palette tests fill the stores before
 * rendering and answer requests from a fake main process. Held answers let a test choose the order
 * in which replies arrive.
 */
import { ok } from '@ostral/contract/envelope';
import type { LoadedSkill } from '@ostral/core/skills/skill';
import { screen, waitFor } from '@testing-library/react';
import { Fragment } from 'react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { ActionRegistryProvider } from '../keyboard/action-registry-provider';
import { useLocation } from '../routes/navigation';
import { useDataStore } from '../stores/data/data-state';
import { heldAnswer, installMainProcess, sessionRecord } from '../stores/main-process.fixture';
import { buildSessionMaps } from '../stores/session/session-maps';
import { NO_SESSIONS, useSessionStore } from '../stores/session/session-state';
import { useWorkspaceStore } from '../stores/workspace/workspace-state';
import { render } from '../ui/render.fixture';
import { CommandPalette } from './command-palette';
import { FindInPageBar } from './find/find-in-page-bar';
import { findTextRanges, showMatch } from './find/find-text-ranges';

test('finds a session by its transcript, also one that is read late, whatever an older query answers later', async () => {
  const slow = heldAnswer();
  const rest = heldAnswer();
  const main = installMainProcess({
    'memory.list': () => ok({ files: [] }),
    'teamMemory.list': () => ok({ enabled: false }),
    'session.search': ({ query, goesOn }) => {
      // Holds back the reply to "ze", and to any longer beginning of the word that gets sent.
      if (query !== 'zebra') return slow.answer();
      // The first reply is not whole, so the hook asks again with goesOn set, and that request
      // waits for rest.
      return goesOn
        ? rest.answer()
        : ok({ results: [{ sessionId: 'new', title: 'Safari' }], isWhole: false });
    },
  });
  useWorkspaceStore.setState({ workspaceId: 'one' });
  const archived = sessionRecord('archived', { name: 'Zebra crossing', isArchived: true });
  useSessionStore.setState(buildSessionMaps([archived], {}, NO_SESSIONS));
  const { user } = render(
    <ActionRegistryProvider>
      <CommandPalette />
    </ActionRegistryProvider>,
  );
  await user.keyboard('{Control>}k{/Control}ze');
  // The pause of 150 ms must be over before typing goes on. Otherwise the next letter would cancel
  // the request for "ze", and no older answer could come late.
  await waitFor(() => expect(main.sent('session.search')).not.toEqual([]));
  await user.keyboard('bra');
  await screen.findByText('Safari');
  // The effect for "ze" has been cleaned up by now, so its reply is dropped although it calls
  // itself whole.
  await slow.release(ok({ results: [{ sessionId: 'old', title: 'Stale' }], isWhole: true }));
  expect(screen.queryByText('Stale')).toBeNull();
  screen.getByText('Searching…');
  // A reply replaces the one before it, so Safari is sent again and must still give one row. The
  // dates are local ones, which makes the expected 9:00 AM independent of the time zone; month 4
  // is May.
  await rest.release(
    ok({
      results: [
        { sessionId: 'new', title: 'Safari' },
        { sessionId: 'late', title: 'Zoo', lastMessageAt: new Date(2026, 4, 4, 9).getTime() },
        { sessionId: 'later', title: 'Zoo', lastMessageAt: new Date(2026, 4, 5, 9).getTime() },
      ],
      isWhole: true,
    }),
  );
  await screen.findAllByText('Zoo');
  expect(screen.queryByText('Searching…')).toBeNull();
  // A name comes before all texts, or fifty of these could hide it.
  expect(screen.getAllByRole('option').map(({ textContent }) => textContent)).toEqual([
    'Zebra crossingArchived',
    'SafariSession',
    'ZooMay 4, 2026, 9:00 AMSession',
    'ZooMay 5, 2026, 9:00 AMSession',
  ]);
  // The palette closes first and runs the action in the next animation frame, so the route changes
  // a little later.
  await user.click(screen.getByText('Safari'));
  await waitFor(() => expect(useLocation.getState().route).toBe('/sessions/new'));
});

test('a list that ends before the matches do says so', async () => {
  installMainProcess({
    'memory.list': () => ok({ files: [] }),
    'teamMemory.list': () => ok({ enabled: false }),
    'session.search': () => ok({ results: [], isWhole: true }),
  });
  useWorkspaceStore.setState({ workspaceId: 'one' });
  // All 60 names hold the word, so the rows are cut to 50 and the note appears. With "59" added,
  // fewer than 50 are left and it goes.
  const chats = Array.from({ length: 60 }, (_, index) =>
    sessionRecord(`${index}`, { name: `Invoice ${index}` }),
  );
  useSessionStore.setState(buildSessionMaps(chats, {}, NO_SESSIONS));
  const { user } = render(
    <ActionRegistryProvider>
      <CommandPalette />
    </ActionRegistryProvider>,
  );
  await user.keyboard('{Control>}k{/Control}invoice');
  await screen.findByText('These are the first 50. Type more to find others.');
  await user.keyboard(' 59');
  await waitFor(() => expect(screen.queryByText(/Type more/)).toBeNull());
});

test('Enter opens the chat that has the word, and starts nothing that only has its letters', async () => {
  installMainProcess({
    'memory.list': () => ok({ files: [] }),
    'teamMemory.list': () => ok({ enabled: false }),
    'session.search': ({ query }) =>
      ok({ results: query === 'elin' ? [{ sessionId: 'guests', title: 'Guests' }] : [], isWhole: true }),
  });
  useWorkspaceStore.setState({ workspaceId: 'one' });
  const workflow = (slug: string, name: string): LoadedSkill => ({
    slug,
    sdkCommand: slug,
    metadata: { name, description: '' },
    content: '',
    path: '',
    source: 'workspace',
  });
  // The letters "elin" stand inside "pipeline", so a filter that looked for bare letters would
  // offer this workflow for that query.
  useDataStore.setState({
    skills: [workflow('hire', 'Build a candidate pipeline'), workflow('合同', '生成合同')],
  });
  const { user } = render(
    <ActionRegistryProvider>
      <CommandPalette />
    </ActionRegistryProvider>,
  );
  await user.keyboard('{Control>}k{/Control}pipe cand');
  await screen.findByRole('option', { name: /pipeline/ });
  await user.clear(screen.getByRole('combobox'));
  await user.keyboard('合同');
  await screen.findByRole('option', { name: /生成合同/ });
  await user.clear(screen.getByRole('combobox'));
  // This Enter comes before the content search has answered. If the workflow were offered, Enter
  // would choose it and close the palette, and Guests would not be found below.
  await user.keyboard('elin{Enter}');
  await screen.findByRole('option', { name: /Guests/ });
  await user.keyboard('{Enter}');
  await waitFor(() => expect(useLocation.getState().route).toBe('/sessions/guests'));
});

test('the find bar gives the focus back to the text that had it last, not to the one in which it was opened', async () => {
  installMainProcess({}, { onMenuFind: () => () => {} });
  const { user } = render(
    <ActionRegistryProvider>
      <textarea aria-label="Mail" />
      <textarea aria-label="Message" />
      <FindInPageBar />
    </ActionRegistryProvider>,
  );
  const message = screen.getByLabelText('Message');
  await user.click(screen.getByLabelText('Mail'));
  await user.keyboard('{Control>}f{/Control}');
  await screen.findByLabelText('Find in page');
  // The focus leaves the bar here. The next click brings it back from Message, which then replaces
  // Mail as the text to return to.
  await user.click(message);
  await user.click(screen.getByLabelText('Close find bar'));
  expect(document.activeElement).toBe(message);
});

// Each row has a query and the texts its matches cover, in page order. "link next" finds nothing,
// as its words stand in two paragraphs. A line break counts as white space, so "quarter days"
// matches across it and "quarterdays" does not. The hyphen that splits "agreement" at a line end
// is passed over.
test.each([
  ['a.b(', ['A.B(', 'a.b(']],
  ['the bold word or link', ['The bold\nword or link']],
  ['d wor', ['d\nwor']],
  ['link next', []],
  ['b\u00fcro', ['Bu\u0308ro']],
  ['munoz المستأجر', ['Mu\u00f1oz المُستأجِر']],
  ['strasse 5', ['straße 5']],
  ['-4\'711 "due"', ['−4’711\u202f“due”']],
  ['quarter days', ['quarterdays']],
  ['quarterdays', []],
  ['agreement third-party ', ['agree-mentthird-party']],
])('find takes %j literally, in any case and across marks, and skips its own bar', (query, expected) => {
  // The paragraph marked data-find-bar holds "a.b(" once more; it must not add a third match for
  // that query.
  render(
    <>
      <p>A.B( a.b( axb(</p>
      <p data-find-bar>a.b(</p>
      <p>
        The <b>bold</b>
        {'\nword or '}
        <a href="https://example.com">
          li<code>nk</code>
        </a>
      </p>
      <p>next</p>
      <p>{'Bu\u0308ro'}</p>
      <p>{'Mu\u00f1oz المُستأجِر'}</p>
      <p>
        Linden<b>stra</b>ße 5
      </p>
      <p>{'−4’711\u202f“due”'}</p>
      <p>
        {['The quarter', 'days of this agree-', 'ment', 'third-', 'party'].map((line) => (
          <Fragment key={line}>
            <span>{line}</span>
            <br />
          </Fragment>
        ))}
      </p>
    </>,
  );
  // A live range gives back the text it covers. It joins text nodes only, so a br leaves no trace
  // in the result, as in "quarterdays".
  const found = findTextRanges(query).map(({ startContainer, startOffset, endContainer, endOffset }) => {
    const range = document.createRange();
    range.setStart(startContainer, startOffset);
    range.setEnd(endContainer, endOffset);
    return range.toString();
  });
  expect(found).toEqual(expected);
});

test('find goes on where a text has become shorter since it was searched', () => {
  render(<p>Saved 10 minutes ago</p>);
  const [match] = findTextRanges('ago');
  // The match was found at 17 to 20, and the text now has 9 characters. A range set past the end
  // throws, so showMatch has to cut both offsets to 9.
  match!.startContainer.nodeValue = 'Saved now';
  expect(() => showMatch(match!)).not.toThrow();
});

test('a text that holds a letter a thousand times is asked once whether it can be seen', () => {
  const checkVisibility = vi.fn(() => true);
  Element.prototype.checkVisibility = checkVisibility;
  onTestFinished(() => void Reflect.deleteProperty(Element.prototype, 'checkVisibility'));
  render(<pre>{'e '.repeat(1000)}</pre>);
  // All these matches lie in one text node, and findTextRanges remembers its answer for each node
  // during a search.
  expect(findTextRanges('e')).toHaveLength(1000);
  expect(checkVisibility).toHaveBeenCalledOnce();
});
