/*
 * Checks where the route leads after deletions made from the context menu of a row. The fake main
 * process answers memory.list from an array that memory.delete shortens, so a row disappears for
 * good only when the view has listed the files again.
 */
import { ok } from '@ostral/contract/envelope';
import { describeMemoryFile } from '@ostral/core/memory/memory-file';
import { fireEvent, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { navigate, useLocation } from '../../routes/navigation';
import { installMainProcess } from '../../stores/main-process.fixture';
import { render } from '../../ui/render.fixture';
import { PersonalMemoryView } from './personal-memory-view';

test('the open memory stays when another is deleted, and gives way when it is deleted itself', async () => {
  let names = ['anna', 'terms'];
  const { sent } = installMainProcess({
    'memory.list': () =>
      ok({
        dirPath: '/memory',
        files: names.map((name) => ({ ...describeMemoryFile(`${name}.md`, `/memory/${name}.md`), name })),
      }),
    'memory.read': () => ok({ content: '' }),
    'memory.delete': ({ path }) => {
      names = names.filter((name) => path !== `/memory/${name}.md`);
      return ok({});
    },
  });
  // The view below is rendered without a selected filename, so the route alone says which memory
  // is open. The first pass deletes anna while terms is open, the second deletes terms itself.
  navigate({ kind: 'memory', selection: { filename: 'terms.md' } });
  const { user } = render(<PersonalMemoryView tabs={null} />);
  const routes: string[] = [];
  for (const name of ['anna', 'terms']) {
    fireEvent.contextMenu(await screen.findByRole('button', { name }));
    await user.click(await screen.findByText('Delete'));
    await user.click(await screen.findByText('Confirm delete?'));
    await expect.poll(() => screen.queryByRole('button', { name })).toBeNull();
    // Recorded in each pass, so that the final check sees the route kept after anna and cleared
    // after terms.
    routes.push(useLocation.getState().route);
  }
  expect(sent('memory.delete')).toHaveLength(2);
  expect(routes).toEqual(['/memory?filename=terms.md', '/memory']);
});
