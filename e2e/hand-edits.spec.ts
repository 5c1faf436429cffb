import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from './fixtures';

test('hand edits of a skill, the labels and the themes show at once, and a broken config.json is reported', async ({
  signedIn: { app, page, workspaceId },
  driver,
}) => {
  const configFile = join(driver.configDir, 'config.json');
  const workspace = JSON.parse(readFileSync(configFile, 'utf8')).workspaces[0].rootPath.replace(
    '~',
    driver.home,
  );
  const writeJson = (path: string, value: object) => writeFileSync(path, JSON.stringify(value));
  const accent = () =>
    page.evaluate(() => getComputedStyle(document.documentElement).getPropertyValue('--accent'));

  await page.getByRole('button', { name: /^Skills/ }).click();
  await expect(page.getByRole('button', { name: /^Open menu for/ }).first()).toBeVisible();
  writeFileSync(
    join(workspace, 'skills/meeting-prep/SKILL.md'),
    '---\nname: Edited by hand\ndescription: Prepares.\ncategory: workflow\n---\nPrepare.',
  );
  await expect(page.getByText('Edited by hand').first()).toBeVisible();

  await page.getByRole('button', { name: 'Settings', exact: true }).click();
  await page
    .getByRole('navigation', { name: 'Settings pages' })
    .getByRole('button', { name: /^Labels/ })
    .click();
  await expect(page.getByRole('button', { name: 'New label' })).toBeVisible();
  const labels = [{ id: 'garden', name: 'Garden plans', icon: 'leaf' }];
  writeJson(join(workspace, 'labels/config.json'), { version: 2, labels });
  await expect(page.getByText('Garden plans')).toBeVisible();

  const preset = join(driver.configDir, 'themes/mine.json');
  writeJson(preset, { name: 'Mine', accent: '#112233' });
  await page.evaluate(
    (workspaceId) =>
      window.ostral.ipc({
        type: 'resource',
        resource: 'theme',
        op: 'update',
        params: { scope: 'workspace', workspaceId, themeId: 'mine' },
      }),
    workspaceId,
  );
  await expect.poll(accent).toBe('#112233');
  writeJson(preset, { name: 'Mine', accent: '#445566' });
  await expect.poll(accent).toBe('#445566');
  writeJson(join(driver.configDir, 'theme.json'), { name: 'Override', accent: '#778899' });
  await expect.poll(accent).toBe('#778899');

  writeFileSync(configFile, '{ "workspaces": [');
  await expect.poll(() => app.output).toContain('config.json is invalid');
});
