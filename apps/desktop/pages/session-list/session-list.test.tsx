/*
 * Renders the whole list against a filled session store and a faked main process, and checks it
 * through roles and names as a user would meet it. A test first installs the main process and
 * fills the store, and only then renders, since the rows are read from the store at that moment.
 */
import { screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { actionCard } from '../action-cards/action-card.fixture';
import { EscapeInterruptProvider } from '../composer/escape-interrupt';
import { ActionRegistryProvider } from '../keyboard/action-registry-provider';
import { FocusProvider } from '../keyboard/focus-zones';
import { useDataStore } from '../stores/data/data-state';
import { installMainProcess, sessionRecord } from '../stores/main-process.fixture';
import { buildSessionMaps } from '../stores/session/session-maps';
import { NO_SESSIONS, useSessionStore } from '../stores/session/session-state';
import { render } from '../ui/render.fixture';
import { multiSelection } from './multi-selection-store';
import { SessionList } from './session-list';

/**
 * The default for `items` is evaluated at the call, so the store has to be filled before.
 */
function renderList(onArchive = () => {}, items = [...useSessionStore.getState().meta.values()]) {
  return render(
    <ActionRegistryProvider>
      <FocusProvider>
        <EscapeInterruptProvider>
          <SessionList
            items={items}
            currentFilter={{ kind: 'allSessions' }}
            groupBy="none"
            onArchive={onArchive}
            onFocusChatInput={() => {}}
          />
        </EscapeInterruptProvider>
      </FocusProvider>
    </ActionRegistryProvider>,
  );
}

test('the row of an automation is the selected one while an earlier run than the one it leads to is open', async () => {
  installMainProcess();
  const triggeredBy = { automationId: 'digest' };
  const sessions = ['June', 'May'].map((name) => sessionRecord(name, { name, triggeredBy }));
  useSessionStore.setState(buildSessionMaps([...sessions, sessionRecord('Ada')], {}, NO_SESSIONS));
  // Opens the run that gets no row of its own: only "Ada" and "June" are passed as items.
  multiSelection.select('May');
  renderList(
    undefined,
    ['Ada', 'June'].flatMap((id) => useSessionStore.getState().meta.get(id) ?? []),
  );
  expect(screen.getByRole('option', { selected: true }).dataset).toMatchObject({
    sessionId: 'June',
    selected: 'true',
  });
  // The selected row is also the one that Tab reaches.
  expect(screen.getByRole('option', { selected: true }).tabIndex).toBe(0);
});

test("a row's menu is for all that are selected with it, and the question before a deletion names them", async () => {
  const showDeleteSessionConfirmation = vi.fn(async () => true);
  const main = installMainProcess({}, { showDeleteSessionConfirmation });
  const names = ['Ada', 'Bo', 'Cy', 'Di'];
  const sessions = names.map((name) => sessionRecord(name, { name, messageCount: 1 }));
  useSessionStore.setState(buildSessionMaps(sessions, {}, NO_SESSIONS));
  const onArchive = vi.fn();
  const { user } = renderList(onArchive);
  const row = (name: string) => screen.getByRole('option', { name: new RegExp(name) });
  // Right-clicks the row and waits for the menu, which does not appear in the same step.
  async function choose(name: string, command: string) {
    await user.pointer({ keys: '[MouseRight]', target: row(name) });
    await user.click(await screen.findByRole('menuitem', { name: command }));
  }
  await user.click(row('Ada'));
  await user.keyboard('{Control>}');
  await user.click(row('Cy'));
  await user.keyboard('{/Control}');
  await choose('Bo', 'Archive');
  await choose('Ada', 'Archive');
  // "Bo" was not selected, so its menu is about it alone. "Ada" was selected along with "Cy", so
  // one call carries both. The mock archives nothing, so the rows and the selection are still
  // there for the next part.
  expect(onArchive.mock.calls).toEqual([['Bo'], ['Ada', 'Cy']]);

  // On a Mac, Control makes a click a right-click.
  const platform = vi.spyOn(navigator, 'platform', 'get').mockReturnValue('MacIntel');
  // On this platform the click must not add "Di" to the selection, which the deletion below
  // proves.
  await user.keyboard('{Control>}');
  await user.click(row('Di'));
  await user.keyboard('{/Control}');
  platform.mockRestore();
  await choose('Cy', 'Delete');
  // One message is sent for each deleted session, after the confirmation has resolved, hence the
  // wait.
  await vi.waitFor(() => expect(main.sent('sessions.delete')).toHaveLength(2));
  // A single question names both sessions, and "Di" is not among them.
  expect(showDeleteSessionConfirmation.mock.calls).toEqual([['Ada', 'Cy']]);
  expect([...useSessionStore.getState().meta.keys()]).toEqual(['Bo', 'Di']);
});

test('a chat with a draft that waits is counted among those out of view, also once it has been read', async () => {
  installMainProcess();
  const sessions = [{ name: 'Reminder' }, { name: 'News', hasUnread: true }, { name: 'Rates' }];
  useSessionStore.setState(
    buildSessionMaps(
      sessions.map((fields) => sessionRecord(fields.name, fields)),
      {},
      NO_SESSIONS,
    ),
  );
  // "Reminder" is not unread; the card alone makes it wait. "Rates" has neither and stays out of
  // the count.
  useDataStore.setState({ actionCards: [actionCard('Ada', { sessionId: 'Reminder' })] });
  renderList();
  // Nothing has a place here, so all of them are out of view.
  await screen.findByRole('button', { name: 'Jump to waiting or unread session below (2)' });
  // Throws when nothing matches, so it needs no `expect`. Rectangles of zero size pass both tests
  // of `findHidden`, so the text can stand on both pills.
  screen.getAllByText('1 waiting, 1 unread');
});
