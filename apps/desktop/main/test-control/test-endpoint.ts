import { jsonRequest } from '../backend/api-client';

/** The body of a successful answer. Any other fails as "<what> failed: <status> <body>". */
export async function readTestAnswer(response: Response, what: string): Promise<unknown> {
  if (response.ok) return response.json();
  throw new Error(`${what} failed: ${response.status} ${await response.text().catch(() => '')}`);
}

/** Calls "/auth/<endpoint>" with the test secret in place of the user's token. Only the backend judges it. */
export async function callTestEndpoint(
  backendUrl: string,
  endpoint: `test-${string}`,
  body: object = {},
  what: string = endpoint,
): Promise<unknown> {
  const request = jsonRequest('POST', { ...body, secret: process.env.E2E_TEST_SECRET });
  return readTestAnswer(await fetch(`${backendUrl}/auth/${endpoint}`, request), what);
}
