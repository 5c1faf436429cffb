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

/** Listing the models proves the key and costs nothing. */
async function testKey({ baseUrl, apiKey }: ModelAccess): Promise<string | undefined> {
  const { host } = new URL(baseUrl);
  const answer = await fetch(`${baseUrl}/v1/models?limit=1`, {
    headers: { 'x-api-key': apiKey, 'anthropic-version': '2023-06-01' },
    redirect: 'error',
    signal: AbortSignal.timeout(KEY_TEST_TIMEOUT_MS),
  }).catch(() => undefined);
  if (!answer) return `Could not reach ${host}. Check your connection and the base URL.`;
  await answer.body?.cancel();
  if (answer.ok) return undefined;
  if (answer.status === 401 || answer.status === 403)
    return `${host} refused that key. Check it and try again.`;
  return `${host} answered the key test with status ${answer.status}. Check the base URL, or try again shortly.`;
}
