import { createHash } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { startEmptyBackend } from '@ostral/testkit/local-backend';
import { startLoopbackServer } from '@ostral/testkit/loopback-server';
import { SCRIPTED_API_KEY, startScriptedModel } from '@ostral/testkit/scripted-model';
import { expect, onTestFinished, test } from 'vitest';

const VERIFIER = 'the-verifier-that-only-the-app-knows';

async function setUp() {
  const model = await startScriptedModel({ apiKey: SCRIPTED_API_KEY });
  const codes: string[] = [];
  const exchanges: Response[] = [];
  const exchange = (verifier: string) =>
    fetch(`${backend.url}/auth/desktop/exchange`, {
      method: 'POST',
      body: JSON.stringify({ code: codes.at(-1), code_verifier: verifier }),
    });
  let verifier = VERIFIER;
  const app = await startLoopbackServer(async (request, response) => {
    codes.push(new URL(request.url!, 'http://app').searchParams.get('code')!);
    exchanges.push(await exchange(verifier));
    response.writeHead(204).end();
  });
  onTestFinished(async () => void (await Promise.all([model.close(), app.close()])));
  const backend = await startEmptyBackend({ appReturnPort: app.port });
  const challenge = createHash('sha256').update(VERIFIER).digest('base64url');
  const url = `${backend.url}/signin?desktop_handoff=1&code_challenge=${challenge}&state=s1`;
  return {
    backend,
    model,
    codes,
    begin: () => backend.noteOpenedUrl(url),
    submit: (fields = {}) =>
      fetch(url, {
        method: 'POST',
        body: new URLSearchParams({ name: 'Ada', apiKey: SCRIPTED_API_KEY, baseUrl: model.url, ...fields }),
      }),
    exchange,
    exchanges,
    /** Another program answers where the app should. */
    impersonateApp() {
      verifier = 'guessed';
    },
  };
}

test('signs in once per code, and stores the key only in encrypted form', async () => {
  const { backend, begin, submit, exchange, exchanges } = await setUp();
  begin();
  expect((await submit()).status).toBe(200);
  expect(await exchanges[0]?.json()).toMatchObject({
    data: { name: 'Ada', access_token: expect.any(String) },
  });
  expect((await exchange(VERIFIER)).status).toBe(400);

  const { dataDir, accounts } = backend.context;
  expect(accounts.modelAccess()?.apiKey).toBe(SCRIPTED_API_KEY);
  for (const name of readdirSync(dataDir))
    expect(readFileSync(join(dataDir, name)).includes(SCRIPTED_API_KEY)).toBe(false);
});

test('names the owner to the app only when they have entered another name', async () => {
  const { begin, submit, exchanges } = await setUp();
  for (const name of ['Ada', 'Ada', 'Bo']) {
    begin();
    await submit({ name });
  }
  const answers = await Promise.all(exchanges.map(async (answer) => JSON.parse(await answer.text()).data));
  expect(answers.map(({ name, email }) => [name, email])).toEqual([
    ['Ada', 'ada@ostral.localhost'],
    [undefined, 'ada@ostral.localhost'],
    ['Bo', 'bo@ostral.localhost'],
  ]);
});

test('stores nothing for a sign-in that the app did not begin or cannot prove', async () => {
  const { backend, begin, submit, exchanges, codes, impersonateApp } = await setUp();
  expect((await submit()).status).toBe(403);
  expect((await fetch(`${backend.url}/signin`)).status).toBe(403);
  expect(codes).toEqual([]);

  begin();
  impersonateApp();
  expect((await submit()).status).toBe(403);
  expect(exchanges[0]?.status).toBe(400);
  expect(backend.context.accounts.find()).toBeUndefined();
});

test('a form that is submitted again signs in once, and says so each time', async () => {
  const { begin, submit, codes } = await setUp();
  begin();
  const answers = await Promise.all([submit(), submit()]);
  answers.push(await submit());
  expect(answers.map(({ status }) => status)).toEqual([200, 200, 200]);
  expect(codes).toHaveLength(1);
});

test('refuses a wrong key without showing it again', async () => {
  const { begin, submit } = await setUp();
  begin();
  const page = await (await submit({ apiKey: 'sk-ant-wrong' })).text();
  expect(page).toContain('refused that key');
  expect(page).not.toContain('sk-ant-wrong');
});

test('accepts a key for a gateway that has no list of models, and refuses a wrong one', async () => {
  const { begin, submit } = await setUp();
  const gateway = await startLoopbackServer(({ url, headers }, response) => {
    const refusal = headers['x-api-key'] === SCRIPTED_API_KEY ? 400 : 401;
    response.writeHead(url === '/v1/messages' ? refusal : 404).end();
  });
  onTestFinished(() => gateway.close());
  begin();
  const submitTo = async (baseUrl: string, apiKey = SCRIPTED_API_KEY) =>
    (await submit({ baseUrl, apiKey })).text();
  expect(await submitTo(gateway.url, 'sk-ant-wrong')).toContain('refused that key');
  expect(await submitTo(`${gateway.url}/v1`)).toContain('Check the base URL');
  expect(await submitTo(gateway.url)).toContain('You are signed in');
});

test('keeps the stored key for its own host only', async () => {
  const { begin, submit } = await setUp();
  begin();
  await submit();

  begin();
  expect(await (await submit({ apiKey: '', baseUrl: 'https://other.example' })).text()).toContain(
    'Enter your API key.',
  );
  expect((await submit({ apiKey: '' })).status).toBe(200);
});
