/*
 * Tests the files page through its rendered output, with the bridge, the platform actions and the
 * file times replaced by mocks. showPage renders three records and hands back the mocks, together
 * with a function that plays session events to the page. The tests then cover opening records,
 * combining the filters, and listing anew after an agent stops.
 */
import { ok } from '@ostral/contract/envelope';
import type { WorkspaceFileItem } from '@ostral/core/files/workspace-file-item';
import type { SessionEvent } from '@ostral/core/sessions/session-event';
import { act, fireEvent, screen } from '@testing-library/react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { installBridge } from '../bridge-client/bridge.fixture';
import { PlatformActionsProvider } from '../platform/platform-actions';
import { useLocation } from '../routes/navigation';
import { useWorkspaceStore } from '../stores/workspace/workspace-state';
import { render } from '../ui/render.fixture';
import { FilesPage } from './files-page';

/**
 * The given fields are spread last, so they can replace a default, even with undefined as for the
 * name of the launch chat.
 */
function file(name: string, fields: Partial<WorkspaceFileItem>): WorkspaceFileItem {
  // The accent and the curly apostrophe are there for the search test, which types a plain
  // "ZOE'S".
  const chat = { sessionId: 'budget', sessionName: 'Zoë’s budget' };
  return {
    id: name,
    name,
    source: 'work_result_file',
    mimeType: '',
    attachmentType: 'text',
    attachedAt: 0,
    ...chat,
    ...fields,
  };
}

/**
 * An attachment with a reference and two paths, a made file whose name differs from its name on
 * disk, and a link from another, unnamed chat. The differences let the tests tell which field was
 * used.
 */
const FILES = [
  file('costs.csv', {
    source: 'attached',
    sessionRef: 'attachments/costs.csv',
    storedPath: '/old/costs.csv',
    originalPath: '/Berg Ltd/costs.csv',
  }),
  file('Our notes', { storedPath: '/work/meeting_3.md' }),
  file('Launch plan', {
    source: 'work_result_link',
    url: 'http://docs.example/plan',
    sessionId: 'launch',
    sessionName: undefined,
  }),
];

async function showPage() {
  const bridge = {
    openSessionFile: vi.fn(async () => {}),
    showInFolder: vi.fn(async () => {}),
    readFileStats: vi.fn(async () => ({ size: 0, modifiedAt: 0 })),
  };
  const actions = { onOpenFile: vi.fn(), onOpenUrl: vi.fn() };
  // This answers any call on the channel with the same list until a test sets another value.
  const ipc = vi.fn().mockResolvedValue(ok({ files: FILES }));
  // Does nothing until the page subscribes, when the real listener takes its place.
  let tell: (event: SessionEvent) => void = () => {};
  installBridge({
    ...bridge,
    ipc,
    onSessionEvent(listener) {
      tell = listener;
      return () => {};
    },
  });
  // Set before rendering, so that the page finds an active workspace at its first render.
  useWorkspaceStore.setState({ workspaceId: 'workspace' });
  const { user } = render(
    <PlatformActionsProvider actions={actions}>
      <FilesPage />
    </PlatformActionsProvider>,
  );
  // Waiting for the count also makes sure that the listener is in place: the return below copies
  // the present value of tell, and a copy taken too early would stay without effect.
  await screen.findByText('3 of 3');
  return { user, ipc, tell, ...bridge, ...actions };
}

test('opens each kind of record its own way, and leads back to its chat', async () => {
  const { user, openSessionFile, showInFolder, onOpenFile, onOpenUrl } = await showPage();
  for (const name of ['costs.csv', 'Our notes', 'Launch plan']) await user.click(screen.getByText(name));
  fireEvent.contextMenu(screen.getByText('Our notes'));
  // The launch chat has neither name nor preview, so its button bears the substitute title.
  await user.click(screen.getByRole('button', { name: 'Open chat "Untitled session"' }));

  // The attachment is opened through its chat and reference, not through either of its paths. The
  // made file goes by its stored path, both for opening and for the right click that shows it in
  // its folder.
  expect(openSessionFile.mock.calls).toEqual([['budget', 'attachments/costs.csv']]);
  expect(onOpenFile.mock.calls).toEqual([['/work/meeting_3.md']]);
  expect(showInFolder.mock.calls).toEqual([['/work/meeting_3.md']]);
  expect(onOpenUrl.mock.calls).toEqual([['http://docs.example/plan']]);
  expect(useLocation.getState().route).toBe('/sessions/launch');
});

test('narrows by chat, type and search', async () => {
  const { user } = await showPage();
  // The text occurs only in the stored path, not in the displayed name.
  await user.type(screen.getByRole('searchbox'), 'meeting_3.md');
  expect(screen.getByText('Our notes')).toBeTruthy();
  await user.clear(screen.getByRole('searchbox'));
  // The button stands in the heading of a group, and only the budget chat has more than one file,
  // so there is exactly one match.
  await user.click(screen.getByRole('button', { name: 'Show only files from this chat' }));
  await user.click(screen.getByRole('button', { name: /^Filter by type/ }));
  const types = screen.getAllByRole('menuitemradio').map((item) => item.textContent);
  // Two files are left, one Markdown and one CSV. Label and count run together in textContent, and
  // types without a file are absent.
  expect(types).toEqual(['All types2', 'Documents1', 'Spreadsheets1']);

  await user.click(screen.getByText('Spreadsheets'));
  // The words are matched one by one, without regard to case or accents, and can come from
  // different fields: "berg" is in the original folder, "ZOE'S" in the chat's name.
  await user.type(screen.getByRole('searchbox'), "ZOE'S attach berg");
  expect(screen.getByText('1 of 3')).toBeTruthy();
  // A further word narrows the result, so a file must match all of them and not just one.
  await user.type(screen.getByRole('searchbox'), ' launch');
  expect(screen.getByText('No files match the current filters.')).toBeTruthy();
});

test('lists what an agent has made meanwhile, and goes on counting its age', async () => {
  // Around midnight, they would be of two days, which stand apart.
  vi.useFakeTimers({ shouldAdvanceTime: true, now: new Date().setHours(12) });
  // Restores the clock even when the test fails. The fake clock also moves along with real time,
  // without which the waiting queries below could stall.
  onTestFinished(() => void vi.useRealTimers());
  const { ipc, tell, readFileStats } = await showPage();
  const modifiedAt = Date.now();
  // From here on, any file that is asked about was changed at this same moment.
  readFileStats.mockResolvedValue({ size: 0, modifiedAt });
  // Both reports were written to one path, so the later one has overwritten what the earlier
  // message spoke of.
  const former = { storedPath: '/books/report.pdf', isListedAgain: true } as const;
  const reports = [
    file('February', { ...former, attachedAt: modifiedAt }),
    file('January', { ...former, attachedAt: modifiedAt - 3_600_000 }),
  ];
  // Only the chat has it. On a new computer, all its copies are newer than their messages.
  const pasted = file('Pasted.txt', { source: 'attached', storedPath: '/old/Pasted.txt' });
  ipc.mockResolvedValue(ok({ files: [...reports, pasted, ...FILES] }));
  // A chat that turns idle makes the page fetch the list again: two reports, the pasted file and
  // the first three make six.
  tell({ type: 'ostral_update', sessionId: 'budget', patch: { kind: 'session_state', state: 'idle' } });
  await screen.findByText('6 of 6');

  act(() => void vi.advanceTimersByTime(3 * 3_600_000));
  // The user comes back from the program in which they have changed one.
  fireEvent.focus(window);
  // January was listed one hour before the change, so three hours later it reads 4 hours for
  // itself and 3 for the change.
  await screen.findByText('Changed 3 hours ago · books · 4 hours ago');
  // February was listed at the very moment of the change. That is not later, so it has no note.
  expect(screen.getByText('books · 3 hours ago')).toBeTruthy();
  await screen.findByText(/^Changed 3 hours ago · Berg Ltd/);
  // January and costs.csv have one. The pasted file has no original path to compare with, and the
  // others are neither attached nor listed again.
  expect(screen.getAllByText(/^Changed/)).toHaveLength(2);
});
