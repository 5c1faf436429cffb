/*
 * Walks through the life of a connected app in the interface: found, connected, inspected,
 * disconnected, and finally demanded by a workflow that cannot run without it. Small local servers
 * stand in for the apps and enter themselves in the backend directory, from where "Check again"
 * picks them up. The workflow is written to the workspace on disk, and its `requiredSources` is
 * what holds the message back until Linear is connected.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { startLoopbackApp } from '@ostral/testkit/connected-app';
import { toolUse } from '@ostral/testkit/scripted-model';
import { expect, test } from './fixtures';

test('apps are listed, connected and disconnected, and a held workflow runs once its app is there', async ({
  signedIn: { page, workspaceId },
  driver,
  model,
}) => {
  // The names have to match exactly, since "Connect Notion" is also the beginning of "Connect
  // Notion to Ostral".
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  const openApps = () =>
    page
      .getByRole('navigation')
      .getByText(/^(Connected )?apps$/i)
      .click();
  await openApps();
  const isMac = await page.evaluate(() => navigator.platform.startsWith('Mac'));
  // A Mac's own apps are always listed.
  await expect(
    page.getByRole('main').getByText(isMac ? 'Add an app' : 'Add your first app', { exact: true }),
  ).toBeVisible();

  const backendDir = join(driver.configDir, 'backend');
  const notion = await startLoopbackApp(backendDir, {
    slug: 'notion',
    name: 'Notion',
    tools: { search: () => 'Roadmap' },
  });
  const linear = await startLoopbackApp(backendDir, {
    slug: 'linear',
    name: 'Linear',
    tools: { issues: () => 'None' },
  });
  // Started and closed at once, so that the app is listed but nobody answers when it is connected.
  await (await startLoopbackApp(backendDir, { slug: 'gone', name: 'Gone' })).close();
  await button('Check again').click();
  await expect(page.getByText('Add an app')).toBeVisible();
  // Connecting starts a chat that learns from the app.
  model.intercept(({ body }) =>
    JSON.stringify(body.messages).includes('I just connected') ? 'Learned.' : undefined,
  );

  const accounts = page.getByRole('region', { name: 'Connected', exact: true }).getByRole('listitem');
  await button('Connect Notion').click();
  await button('Connect Notion to Ostral').click();
  await expect(page.getByText('Connected Notion')).toBeVisible();
  await expect(accounts).toHaveCount(1);
  await expect(button('Connect Notion')).toHaveCount(0);
  await button('Connect Gone').click();
  await expect(page.getByText('Gone did not answer as an MCP server')).toBeVisible();

  await accounts.getByText('Account 1').click();
  await expect(page.getByRole('cell', { name: 'Runs search' })).toBeVisible();
  await expect(accounts).toHaveCount(1);
  await accounts.click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Disconnect' }).click();
  // Disconnecting takes two presses: the first one turns the menu item into a question.
  await page.getByRole('menuitem', { name: 'Confirm disconnect?' }).click();
  await expect(accounts).toHaveCount(0);

  const { workspaces } = JSON.parse(readFileSync(join(driver.configDir, 'config.json'), 'utf8'));
  const { rootPath } = workspaces.find(({ id }: { id: string }) => id === workspaceId);
  // The configuration may write the home as "~", which Node's file functions do not expand.
  const skill = join(rootPath.replace(/^~/, driver.home), 'skills/triage');
  mkdirSync(skill, { recursive: true });
  writeFileSync(
    join(skill, 'SKILL.md'),
    '---\nname: Triage\ndescription: Sorts issues\nrequiredSources: [linear]\n---\nSort the open issues.',
  );
  // Connecting also sets off a heartbeat, whose turn would take replies that were merely queued.
  const replies = [toolUse('mcp__linear__issues', {}), 'Nothing to sort.'];
  model.intercept(({ body, raw }) =>
    body.tools?.length && raw.includes('Sort the open issues.') ? replies.shift() : undefined,
  );
  await page.getByRole('button', { name: 'New Session' }).click();
  await page.getByRole('textbox', { name: 'Message' }).pressSequentially('/Triag');
  await page.getByRole('option', { name: 'Triage', exact: true }).click();
  await button('Send message').click();

  const gate = page.getByRole('dialog', { name: 'Connect required apps' });
  await gate.getByRole('button', { name: 'Connect', exact: true }).click();
  await expect(page.getByRole('region', { name: 'Conversation' })).toContainText('Nothing to sort.');
  // Exactly one call shows that the held message went out once after connecting, and that its tool
  // call reached the app.
  expect(linear.calls).toHaveLength(1);
  await Promise.all([notion.close(), linear.close()]);
});
