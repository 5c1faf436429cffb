import { stripTrailingSlashes } from '@ostral/core/links/strip-trailing-slashes';
import { z } from 'zod';
import type { ModelAccess } from '../account/account-store';
import type { SignInGrant } from './sign-in-attempts';

export const ANTHROPIC_API_URL = 'https://api.anthropic.com';

const KEY_TEST_TIMEOUT_MS = 15_000;

export const signInFormSchema = z.object({
  name: z.string().trim().default(''),
  apiKey: z.string().trim().default(''),
  baseUrl: z.string().trim().default(''),
});

export type SignInForm = z.output<typeof signInFormSchema>;

/** Answers what to grant, or the sentence that tells the owner what to correct. */
export async function checkSignInForm(
  form: SignInForm,
  stored: ModelAccess | undefined,
): Promise<SignInGrant | { problem: string }> {
  if (!form.name) return { problem: 'Enter your name.' };
  const baseUrl = stripTrailingSlashes(form.baseUrl || ANTHROPIC_API_URL);
  if (!/^https?:$/.test(URL.parse(baseUrl)?.protocol ?? ''))
    return { problem: 'The base URL must begin with https:// or http://.' };

  if (!form.apiKey) {
    // A stored key is never sent to a host other than the one it was given for.
    return stored?.baseUrl === baseUrl
      ? { name: form.name, modelAccess: stored }
      : { problem: 'Enter your API key.' };
  }
  if (!/^[!-~]+$/.test(form.apiKey))
    return { problem: 'That key holds spaces or unusual characters. Copy it again.' };

  const modelAccess = { baseUrl, apiKey: form.apiKey };
  const problem = await testKey(modelAccess);
  return problem ? { problem } : { name: form.name, modelAccess };
}

/** Proves the key at no cost. */
async function testKey({ baseUrl, apiKey }: ModelAccess): Promise<string | undefined> {
  const { host } = new URL(baseUrl);
  async function ask(path: string, request?: RequestInit): Promise<number | undefined> {
    const answer = await fetch(baseUrl + path, {
      ...request,
      headers: { 'x-api-key': apiKey, 'anthropic-version': '2023-06-01', 'content-type': 'application/json' },
      redirect: 'error',
      signal: AbortSignal.timeout(KEY_TEST_TIMEOUT_MS),
    }).catch(() => undefined);
    await answer?.body?.cancel();
    return answer?.status;
  }

  let status = await ask('/v1/models?limit=1');
  if (status === 404 || status === 405) {
    // A gateway may have no list of models. An empty message is refused as such only after the key was accepted.
    const messageStatus = await ask('/v1/messages', { method: 'POST', body: '{}' });
    if (messageStatus === 400 || messageStatus === 422) return undefined;
    status = messageStatus;
  }
  if (status === undefined) return `Could not reach ${host}. Check your connection and the base URL.`;
  if (status >= 200 && status < 300) return undefined;
  if (status === 401 || status === 403) return `${host} refused that key. Check it and try again.`;
  return `${host} answered the key test with status ${status}. Check the base URL, or try again shortly.`;
}
