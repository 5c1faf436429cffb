/*
 * Calls the image handlers directly on a workspace set up on disk and checks both the replies and
 * the files left behind.
 */
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { setUpWorkspace, writeFiles } from '@ostral/shared/workspaces/workspace.fixture';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { createWorkspaceRpcs } from './workspace-rpc';

const rpcs = createWorkspaceRpcs();
const read = (relativePath: string) => rpcs['workspace.readImage']({ workspaceId: 'w1', relativePath });
/**
 * The default byte 'x' is no image, so it is stored unchanged and reads back as 'eA=='.
 */
const write = (relativePath: string, bytes = Buffer.from('x')) =>
  rpcs['workspace.writeImage']({
    workspaceId: 'w1',
    relativePath,
    base64: bytes.toString('base64'),
    mimeType: 'image/png',
  });

test('a large image is scaled down and stored as PNG', async () => {
  const { root } = setUpWorkspace();
  await write(
    'a.jpg',
    await sharp({ create: { width: 200, height: 300, channels: 3, background: 'red' } })
      .jpeg()
      .toBuffer(),
  );
  // The longer side goes from 300 to 256, and the width follows: 200 × 256 / 300 = 170.67, rounded
  // to 171. The file keeps its .jpg name.
  expect(await sharp(join(root, 'a.jpg')).metadata()).toMatchObject({
    format: 'png',
    width: 171,
    height: 256,
  });
});

test('a new icon replaces only the icons beside it', async () => {
  const { root } = setUpWorkspace();
  writeFiles(root, { 'icon.svg': '<svg/>', 'sub/icon.svg': '<svg/>' });
  await write('sub/icon.png');
  expect(readdirSync(join(root, 'sub'))).toEqual(['icon.png']);
  expect(await read('icon.svg')).toEqual({ ok: true, data: '<svg/>' });
  expect(await read('sub/icon.png')).toEqual({ ok: true, data: 'data:image/png;base64,eA==' });
});

// Each path fails for its own reason: leaving the folder, a type that is no image, and a type that
// can be read but not written.
test.each(['../icon.png', 'config.json', 'icon.ico'])('refuses to write %s', async (path) => {
  setUpWorkspace();
  expect(await write(path)).toMatchObject({ error: { category: 'input_invalid' } });
});
