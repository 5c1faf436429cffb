/*
 * Takes skills through export, deletion and import on a real workspace folder, with the save
 * dialog, the broadcast and the command runner mocked. One test follows a workflow out into a
 * picture and back in twice, one checks that the list follows the backend's features, and one
 * feeds in tokens with paths that must not be written.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { setMissingBackendFeatures } from '@ostral/shared/backend/backend-offer';
import { loadSkill } from '@ostral/shared/skills/skill-storage';
import { packWorkflowToken } from '@ostral/shared/skills/workflow-token';
import { setUpWorkspace, skillText, writeFiles } from '@ostral/shared/workspaces/workspace.fixture';
import sharp from 'sharp';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createSkillsHandler } from './skills-resource';
import { createSkillsRpcs } from './skills-rpc';

/**
 * Serves both as the token's picture and as a binary file inside a skill, which shows that bytes
 * survive the round trip.
 */
const picture = await sharp({ create: { width: 4, height: 4, channels: 3, background: 'red' } })
  .png()
  .toBuffer();

function setUp() {
  const { home, root, resources } = setUpWorkspace();
  writeFiles(resources, { 'workflow-tokens/a.PNG': picture });
  const saved = join(home, 'token.png');
  const deps = {
    dialogs: { saveFile: vi.fn(async () => saved) },
    getFocusedWindowId: () => 1,
    broadcastInvalidation: vi.fn(),
    platform: 'darwin' as const,
    run: vi.fn().mockRejectedValue(new Error('no such tool')),
  };
  // Both handlers get the same mocks, so a broadcast from either is seen in one place.
  return { root, saved, deps, rpcs: createSkillsRpcs(deps), resource: createSkillsHandler(deps) };
}

test('an exported workflow is still a picture, and imports under free slugs', async () => {
  const { root, saved, deps, rpcs, resource } = setUp();
  // The skill file has a lower-case name and is marked as not for the user to invoke. The list
  // leaves it out, yet it can be exported, and the imported copy no longer carries that mark.
  writeFiles(root, {
    'skills/notes/skill.md': skillText('Notes', 'user-invocable: false'),
    'skills/notes/refs/a.bin': picture,
  });
  // The spaces around the slug are trimmed by the parameters, and the name holds characters that
  // the suggested file name must replace.
  const request = {
    workspaceId: 'SALES',
    skillSlug: ' notes ',
    skillName: 'Notes: in/out?',
    __windowWebContentsId: 1,
  };
  expect(await resource.list(request)).toEqual({ ok: true, data: [] });

  expect(await rpcs['skills.exportToken'](request)).toEqual({
    ok: true,
    data: { saved: true, path: saved, files: ['refs/a.bin'] },
  });
  expect(deps.dialogs.saveFile).toHaveBeenCalledWith(
    expect.objectContaining({ defaultPath: 'Notes_ in_out_.png' }),
  );
  // The mocked command rejects, yet the export above succeeded, since hiding the extension may
  // fail without harm to the token.
  expect(deps.run).toHaveBeenCalledWith('/usr/bin/xattr', expect.arrayContaining([saved]));
  // 4 × 4 pixels of 3 channels are 48 bytes, so the file still decodes as the picture in spite of
  // the workflow packed into it.
  expect(await sharp(saved).raw().toBuffer()).toHaveLength(48);
  // Frees the slug, so the first import gets `notes` and the second has to move on to `notes-2`.
  await resource.delete(request);

  for (const finalSlug of ['notes', 'notes-2']) {
    const answer = await rpcs['skills.importToken']({
      workspaceId: 'w1',
      pngBase64: readFileSync(saved, 'base64'),
    });
    expect(answer).toEqual({ ok: true, data: { imported: [{ originalSlug: 'notes', finalSlug }] } });
    expect(readFileSync(join(root, 'skills', finalSlug, 'refs/a.bin'))).toEqual(picture);
    expect(loadSkill(root, finalSlug)?.metadata).toEqual({
      name: 'Notes',
      description: 'About Notes',
      category: 'workflow',
    });
  }
});

test('the library offers no move to a web application that the backend lacks', async () => {
  const { root, resource } = setUp();
  writeFiles(root, { 'skills/move-to-ostral-web/SKILL.md': skillText('Move') });
  const request = { workspaceId: 'w1', __windowWebContentsId: 1 };
  expect(await resource.list(request)).toMatchObject({ data: [{ slug: 'move-to-ostral-web' }] });
  setMissingBackendFeatures(['syncToWeb']);
  // The feature list outlives the test, so it is reset even if the expectation below fails.
  onTestFinished(() => void setMissingBackendFeatures([]));
  expect(await resource.list(request)).toMatchObject({ data: [] });
});

// The paths climb out of the folder, start at a root or a drive, are empty, or treat the file
// SKILL.md as a folder.
test.each(['../x', 'a\\..\\x', '/x', 'C:x', '', 'SKILL.md/x'])(
  'a token with the path %j installs nothing',
  async (path) => {
    const { root, deps, rpcs } = setUp();
    const files = new Map([['SKILL.md', Buffer.from(skillText('a'))]]);
    // The sound workflow comes first, so an import that wrote each one before checking the next
    // would leave it behind.
    const token = packWorkflowToken(picture, [
      { slug: 'good', files },
      { slug: 'bad', files: new Map(files).set(path, picture) },
    ]);

    const answer = await rpcs['skills.importToken']({
      workspaceId: 'w1',
      pngBase64: token.toString('base64'),
    });
    expect(answer).toMatchObject({ ok: false, error: { category: 'internal' } });
    // Only the marker file is there, so the good workflow was held back along with the bad one.
    expect(readdirSync(join(root, 'skills'))).toEqual(['.starter-seeded']);
    expect(deps.broadcastInvalidation).not.toHaveBeenCalled();
  },
);
