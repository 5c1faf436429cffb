/*
 * Checks that the detail of a memory file shows its description as well as its body. The body
 * arrives through memory.read and has to be awaited; the description comes with the file prop, so
 * it is there by then.
 */
import { ok } from '@ostral/contract/envelope';
import { describeMemoryFile } from '@ostral/core/memory/memory-file';
import { screen } from '@testing-library/react';
import { test } from 'vitest';
import { installMainProcess } from '../../stores/main-process.fixture';
import { render } from '../../ui/render.fixture';
import { MemoryFileDetail } from './memory-file-detail';

test('a memory shows also what the agent has written above its text', async () => {
  installMainProcess(
    { 'memory.read': () => ok({ content: 'Moved to Bern' }) },
    { onTeamMemoriesChanged: () => () => {} },
  );
  const file = describeMemoryFile('anna.md', '/memory/anna.md')!;
  // Turns off editing alone and keeps the other capabilities as described.
  const capabilities = { ...file.capabilities, canEdit: false };
  render(
    <MemoryFileDetail
      file={{ ...file, capabilities, name: 'Anna', description: 'Anna lives in Basel' }}
      menuItems={null}
    />,
  );
  await screen.findByText('Moved to Bern');
  screen.getByText('Anna lives in Basel');
});
