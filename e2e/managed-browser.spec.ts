/*
 * Tests the browser that agents control through tools, against small local sites and with real
 * processes. startAgent keeps a chat in one open model turn, so a test can call tools one at a
 * time and read each result as text. The tests find browser and server processes by their command
 * lines, kill some of them, and check that the next call still works and that chats stay out of
 * each other's tabs.
 */
import { execFileSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { startLoopbackServer } from '@ostral/testkit/loopback-server';
import { lastToolResults, type ScriptedModel, toolUse } from '@ostral/testkit/scripted-model';
import type { Page } from '@playwright/test';
import { pressUntilGone, send } from './chat-steps';
import { expect, test } from './fixtures';

/** The processes whose line, which has their parent before the command, has this in it. */
function findPids(part: string): number[] {
  // The ww option keeps long command lines from being cut off before the part searched for. The
  // pid comes first on each line and parseInt stops after it, so "  812 1 /bin/x" gives 812.
  return execFileSync('ps', ['-Aww', '-o', 'pid=,ppid=,command='], { encoding: 'utf8' })
    .split('\n')
    .filter((line) => line.includes(part))
    .map((line) => Number.parseInt(line, 10));
}

/** A chat whose agent stays in one turn and calls whatever the test asks for. */
async function startAgent(page: Page, model: ScriptedModel, name: string) {
  // These two promises are the meeting point of test and model: next is the reply that the model
  // still owes, and result is what the last tool call returned. Both are replaced for every step,
  // so an agent can have only one call under way.
  let next = Promise.withResolvers<ReturnType<typeof toolUse>>();
  let result = Promise.withResolvers<string>();
  model.intercept((request) => {
    // A chat is recognised by its name in the first message, so that name has to be sent first and
    // must not occur in another chat's opening message. Other requests are left alone.
    if (!request.body.tools?.length || !JSON.stringify(request.body.messages[0]).includes(name))
      return undefined;
    next = Promise.withResolvers();
    result.resolve(lastToolResults(request).join('\n'));
    // The request hangs on this promise, which keeps the turn open until the test makes its next
    // call.
    return next.promise;
  });
  await page.getByRole('button', { name: 'New Session' }).click();
  // Until the new chat shows, the composer is still that of the other agent.
  await expect(page.getByRole('button', { name: 'Stop', exact: true })).toBeHidden();
  const say = async (text: string) => {
    // Replaced before sending, so that the request caused by this message settles the new promise.
    // Once it has, the model is waiting and call can be used.
    result = Promise.withResolvers();
    await send(page, text);
    await result.promise;
  };
  await say(name);
  const call = (tool: string, input: Record<string, unknown> = {}) => {
    result = Promise.withResolvers();
    // A name with a double underscore is passed as it is. Others get the browser's prefix, so
    // list_pages becomes mcp__chrome-browser__list_pages.
    next.resolve(toolUse(tool.includes('__') ? tool : `mcp__chrome-browser__${tool}`, input));
    return result.promise;
  };
  return Object.assign(call, { say });
}

test('two chats share one browser but not their tabs, through crashes and a wait for the user', async ({
  signedIn: { app, page },
  driver,
  model,
}) => {
  // Each path sets a cookie of its own name, so /last sets "last". The Max-Age makes it
  // persistent, which is why it can be looked for on disk after the browser has gone.
  const site = await startLoopbackServer((request, response) =>
    response
      .setHeader('content-type', 'text/html')
      .setHeader('set-cookie', `${request.url?.slice(1)}=1; Max-Age=3600`)
      .end(`<h1>Sign in to ${request.url}</h1><a href="https://127.0.0.1:1/away" target="_blank">Away</a>`),
  );
  const profile = join(driver.configDir, 'chrome-profile');
  const browserPids = () => findPids(`--user-data-dir=${profile}`);
  const first = await startAgent(page, model, 'Agent one');
  const second = await startAgent(page, model, 'Agent two');
  expect(browserPids()).toEqual([]);

  const visit = async (agent: typeof first, path: string) =>
    expect(await agent('navigate_page', { url: `${site.url}${path}` })).toContain(path);

  // Both agents make their first call at once, so starting the browser has to cope with two
  // callers.
  await Promise.all([visit(first, '/one'), visit(second, '/two')]);
  const listing = await first('list_pages');
  expect(listing).toContain('/one');
  expect(listing).not.toContain('/two');
  // Either agent may have received page 1, so the other's id is worked out from the first agent's
  // own listing.
  const foreignId = listing.includes('"id":1,') ? 2 : 1;
  expect(await first('select_page', { pageId: foreignId })).toContain('belongs to another session');

  // Not awaited here, because the call returns only after the button has been pressed below.
  const waiting = second('mcp__session__browser_wait_for_user', { reason: 'Sign in' });
  await expect(page.getByRole('img', { name: `${site.url}/two` })).toBeVisible();
  const done = page.getByRole('button', { name: 'Done in Chrome' });
  await pressUntilGone(done);
  expect(await waiting).toContain('User confirmed');

  const pages = findPids('--type=renderer');
  // Renderers are looked up on the whole machine, so only those that also carry this test's
  // profile are killed.
  for (const pid of browserPids()) if (pages.includes(pid)) process.kill(pid, 'SIGKILL');
  // A server is found as a child of its proxy. With proxy 812 the search is for " 812 " followed
  // by the path of the running executable, which matches the parent column just before the
  // command. The leading space keeps 5812 from matching.
  const serverPids = () =>
    findPids(`--userDataDir=${profile}`).flatMap((proxy) => findPids(` ${proxy} ${process.execPath}`));
  for (const pid of serverPids()) process.kill(pid, 'SIGKILL');
  await expect.poll(serverPids).toEqual([]);
  await visit(first, '/again');

  const renderers = findPids('--type=');
  // Chrome's helper processes carry a --type flag and its main process does not, so this kills the
  // main process alone. The poll then waits for the helpers to go as well.
  for (const pid of browserPids()) if (!renderers.includes(pid)) process.kill(pid, 'SIGKILL');
  await expect.poll(browserPids).toEqual([]);
  await visit(second, '/last');
  // The relaunched browser numbers its pages anew, and an old id must not lead to the other chat's tab.
  await expect.poll(() => first('take_snapshot')).toContain('about:blank');

  void second('mcp__session__browser_wait_for_user', { reason: 'Sign in again' });
  await expect(done).toBeVisible();
  // The card stands in for the composer, so the turn is stopped from the keyboard. The first press only warns.
  await expect(async () => {
    await page.keyboard.press('Escape');
    await page.keyboard.press('Escape');
    await expect(done).toBeHidden({ timeout: 2000 });
  }).toPass();

  await app.quit();
  // The cookie database is opened only when no process uses the profile any more, so that the
  // browser has finished writing to it.
  await expect.poll(() => findPids(profile)).toEqual([]);
  using cookies = new DatabaseSync(join(profile, 'Default/Cookies'));
  expect(cookies.prepare('SELECT name FROM cookies').all()).toContainEqual({ name: 'last' });
  await site.close();
});

test('a click tells what it opened, and a stopped chat goes on in the page that it left', async ({
  signedIn: { app, page },
  driver,
  model,
}) => {
  const site = await startLoopbackServer((request, response) => {
    if (request.url === '/report.csv') response.setHeader('content-disposition', 'attachment');
    response.setHeader('content-type', 'text/html').end(
      `<title>Page ${request.url}</title><input aria-label="Name"><input type="file" aria-label="Lease"><a href="/ordered" target="_blank">Order</a>
      <button onclick="open('/sign-in', 'x', 'width=300')">Sign in</button><a href="/report.csv">Report</a>
      <button onclick="print()">Print</button>`,
    );
  });
  const agent = await startAgent(page, model, 'Order it');
  // Takes a new snapshot for each lookup, so the id belongs to the page as it is now. The result
  // is undefined if nothing has that name.
  const find = async (name: string) =>
    new RegExp(`"id":"([^"]+)","role":"\\w+","name":"${name}"`).exec(await agent('take_snapshot'))?.[1];
  const press = async (name: string) =>
    agent(name === 'Name' ? 'fill' : 'click', {
      uid: await find(name),
      ...(name === 'Name' && { value: 'Ada' }),
    });

  await agent('navigate_page', { url: `${site.url}/shop` });
  expect(await press('Order')).toMatch(/new tab was opened.*\/ordered/);
  expect(await press('Sign in')).toMatch(/new tab was opened.*\/sign-in/);
  // The download may be reported by the click or only by the following call, so both answers are
  // searched as one text.
  expect((await press('Report')) + (await agent('list_pages'))).toMatch(/downloaded to \S+report/);
  expect(await press('Print')).toContain('wants to print');
  await agent('handle_dialog', { action: 'dismiss' });
  // The typed value marks the page: finding Ada after the stop shows that the page was neither
  // reloaded nor replaced.
  await press('Name');

  await page.getByRole('button', { name: 'Stop', exact: true }).click();
  await expect(page.getByRole('button', { name: 'Stop', exact: true })).toBeHidden();
  const proxy = `--userDataDir=${join(driver.configDir, 'chrome-profile')}`;
  // The proxy's flag is spelled differently from the browser's, so this waits for the proxy to end
  // and says nothing about the browser.
  await expect.poll(() => findPids(proxy)).toEqual([]);
  const lease = join(driver.home, 'Lease.pdf');
  writeFileSync(lease, 'Rent: 900');
  await app.answerNextDialog([lease]);
  await page.getByTestId('attach-button').click();
  await agent.say('Go on');
  expect(await agent('take_snapshot')).toMatch(/"name":"Name".*Ada/);
  // The path comes from what the model was told about the attachment. The match is an array with
  // one element, so it can be passed as the list of files.
  const stored = /[^" ]*\/attachments\/[^" ]*Lease\.pdf/.exec(JSON.stringify(model.turns.at(-1)));
  await agent('upload_file', { uid: await find('Lease'), filePaths: stored });
  const name = '() => document.querySelector("[type=file]").files[0].name';
  // The opening quote demands that the name begins with Lease, although the pattern above allows
  // the stored file a prefix.
  expect(await agent('evaluate_script', { function: name })).toContain('"Lease.pdf');
  expect(await agent('list_pages')).toContain('/ordered');
  await site.close();
});

test("a chat's browser works beside the stuck pages of another, and leaves them as they are", async ({
  signedIn: { page },
  model,
}) => {
  let answers = 0;
  const site = await startLoopbackServer((request, response) => {
    if (request.url === '/answered') answers++;
    // Both pages get stuck half a second after loading, which gives the navigation time to finish.
    // The fetch runs only after confirm returns, so an answer count of 0 shows that nobody closed
    // the dialog.
    const script = {
      '/asks': "setTimeout(() => { confirm('Sure?'); fetch('/answered'); }, 500)",
      '/hangs': 'setTimeout(() => { for (;;); }, 500)',
    }[request.url ?? ''];
    response.setHeader('content-type', 'text/html').end(`<h1>${request.url}</h1><script>${script}</script>`);
  });
  const first = await startAgent(page, model, 'Agent one');
  await first('navigate_page', { url: `${site.url}/asks` });
  await first('new_page', { url: `${site.url}/hangs` });
  const second = await startAgent(page, model, 'Agent two');
  expect(await second('navigate_page', { url: `${site.url}/two` })).toContain('/two');
  expect(await second('new_page', { url: `${site.url}/three` })).toContain('/three');
  expect(answers).toBe(0);
  await site.close();
});

test('the agent goes on in the page that the user has opened anew from its request', async ({
  signedIn: { page },
  driver,
  model,
}) => {
  const opened: unknown[] = [];
  const site = await startLoopbackServer((request, response) => {
    // Only requests for the form are counted, which leaves out others such as one for an icon.
    if (request.url?.startsWith('/form')) opened.push(request.url);
    response.setHeader('content-type', 'text/html').end(`<h1>${request.url}</h1>`);
  });
  const agent = await startAgent(page, model, 'Register me');
  await agent('navigate_page', { url: `${site.url}/form` });
  const waiting = agent('mcp__session__browser_wait_for_user', { reason: 'Sign' });
  const view = page.getByRole('button', { name: 'View tab' });
  await view.waitFor();
  const renderers = findPids('--type=');
  for (const pid of findPids(`--user-data-dir=${join(driver.configDir, 'chrome-profile')}`))
    if (!renderers.includes(pid)) process.kill(pid, 'SIGKILL');

  // A press right after the card has opened could have been meant for what was there before.
  await view.click({ delay: 700 });
  // The first request came from the agent and the second from View tab after the browser was
  // killed. Pressing it again must show the same page, so the count is still 2 at the end.
  await expect.poll(() => opened).toHaveLength(2);
  await view.click();
  await pressUntilGone(page.getByRole('button', { name: 'Done in Chrome' }));
  await waiting;
  expect(await agent('take_snapshot')).toMatch(/"name":"\/form".*opened it anew/);
  expect(opened).toHaveLength(2);
  await site.close();
});
