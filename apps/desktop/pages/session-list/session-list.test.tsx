import { screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { EscapeInterruptProvider } from '../composer/escape-interrupt';
import { ActionRegistryProvider } from '../keyboard/action-registry-provider';
import { FocusProvider } from '../keyboard/focus-zones';
import { installMainProcess, sessionRecord } from '../stores/main-process.fixture';
import { buildSessionMaps } from '../stores/session/session-maps';
import { NO_SESSIONS, useSessionStore } from '../stores/session/session-state';
import { render } from '../ui/render.fixture';
import { SessionList } from './session-list';

test("a row's menu is for all that are selected with it, and the question before a deletion names them", async () => {
  const showDeleteSessionConfirmation = vi.fn(async () => true);
  const main = installMainProcess({}, { showDeleteSessionConfirmation });
  const names = ['Ada', 'Bo', 'Cy', 'Di'];
  const sessions = names.map((name) => sessionRecord(name, { name, messageCount: 1 }));
  useSessionStore.setState(buildSessionMaps(sessions, {}, NO_SESSIONS));
  const onArchive = vi.fn();
  const { user } = render(
    <ActionRegistryProvider>
      <FocusProvider>
        <EscapeInterruptProvider>
          <SessionList
            items={[...useSessionStore.getState().meta.values()]}
            currentFilter={{ kind: 'allSessions' }}
            groupBy="none"
            onArchive={onArchive}
            onFocusChatInput={() => {}}
          />
        </EscapeInterruptProvider>
      </FocusProvider>
    </ActionRegistryProvider>,
  );
  const row = (name: string) => screen.getByRole('option', { name: new RegExp(name) });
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
  expect(onArchive.mock.calls).toEqual([['Bo'], ['Ada', 'Cy']]);

  // On a Mac, Control makes a click a right-click.
  const platform = vi.spyOn(navigator, 'platform', 'get').mockReturnValue('MacIntel');
  await user.keyboard('{Control>}');
  await user.click(row('Di'));
  await user.keyboard('{/Control}');
  platform.mockRestore();
  await choose('Cy', 'Delete');
  await vi.waitFor(() => expect(main.sent('sessions.delete')).toHaveLength(2));
  expect(showDeleteSessionConfirmation.mock.calls).toEqual([['Ada', 'Cy']]);
  expect([...useSessionStore.getState().meta.keys()]).toEqual(['Bo', 'Di']);
});
