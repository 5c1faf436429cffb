import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { putConfig, useFreshConfigFolder } from '@ostral/shared/config/config-folder.fixture';
import { assistantEntry } from '@ostral/shared/sessions/entries.fixture';
import { getSessionPath } from '@ostral/shared/sessions/session-paths';
import { expect, test } from 'vitest';
import { findOwnFile } from '../../attachments/own-file';
import {
  localClaudeSdkSidecarBindingFields,
  setLocalClaudeSdkRuntimeBinding,
} from '../../session-runtime/local/runtime-binding';
import { setUpStore, writeEngineTranscript } from './store.fixture';

useFreshConfigFolder();

const writtenAt = (path: string, text: string) => {
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, text);
  return path;
};

test('a result of an earlier version leads to the file itself, unless its copy was changed since', async () => {
  const { workspace, service, create, restart } = setUpStore();
  putConfig({ workspaces: [workspace] });
  const session = await create();
  const folder = getSessionPath(workspace.rootPath, session.id);
  const offer = writtenAt(join(process.env.HOME ?? '', 'Documents', 'offer.md'), 'Sum: 100');
  const copy = writtenAt(join(folder, 'downloads', 'offer.md'), 'Sum: 100');
  const present = (filePath: string) =>
    assistantEntry('a', [
      { type: 'tool_use', id: 't', name: 'mcp__session__present_work_result', input: { filePath } },
    ]);

  const { sdkCwd = '' } = localClaudeSdkSidecarBindingFields(session);
  const sdkSessionId = writeEngineTranscript(sdkCwd, [present(offer)]);
  setLocalClaudeSdkRuntimeBinding(session, { sdkSessionId, sdkCwd });
  session.entries = [present('downloads/offer.md')];
  service.persistSidecar(session);
  await service.ensureMessagesLoaded(await restart(session));
  expect(await findOwnFile(copy)).toBe(offer);

  writeFileSync(copy, 'Sum: 120');
  expect(await findOwnFile(copy)).toBe(copy);
});
