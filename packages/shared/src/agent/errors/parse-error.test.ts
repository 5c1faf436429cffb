/*
 * Checks the path from raw failure text to the error that a user reads, through the entry points
 * rather than the phrase tests beneath them. The tables pin the borders between neighbouring
 * codes, so a changed pattern or a moved cascade row can show up here. The other cases cover
 * errors by engine kind, the rewording for sign-in connections, and crashes judged by what the
 * process printed.
 */
import { expect, test } from 'vitest';
import { specializeConnectionError } from './claude-max-errors';
import { parseError } from './parse-error';
import { mapSDKErrorToTypedError } from './sdk-error-kinds';
import { classifyStreamFailure } from './stream-failure';

// Several rows hold two clues and fix which one wins: the refused connection has a port that looks
// like a payment status, and the usage limit arrives as a 400 but is a billing matter. The last
// three hold digits inside ids and token counts that must not be read as statuses.
test.each([
  ['401 oauth rejected', 'expired_oauth_token'],
  ['API Error: 401.', 'invalid_api_key'],
  ['fetch failed: invalid x-api-key', 'invalid_api_key'],
  ['connect ECONNREFUSED 127.0.0.1:402', 'network_error'],
  ['{"status":402}', 'billing_error'],
  ['API Error: 400 You have reached your specified API usage limits.', 'billing_error'],
  ['Request rejected (429)', 'rate_limited'],
  ['ThrottlingException', 'rate_limited'],
  ['API Error: 400 tools.9.custom.input_schema: input_schema does not support oneOf', 'invalid_request'],
  ['404 No endpoints found that support tool use', 'model_no_tool_support'],
  ['image dimensions exceed the limit', 'image_too_large'],
  ['Cannot find module feature-flags', 'subprocess_bootstrap_failed'],
  ['API Error: 400 request req_011C402x401', 'invalid_request'],
  ['failed in 7e1f-4021-401-aa', 'unknown_error'],
  ['used 15001, then 1,500 and 500 tokens', 'unknown_error'],
])('%j is %s', (text, code) => {
  // The rows keep their natural capitals because parseError lower-cases the text itself.
  expect(parseError(new Error(text)).code).toBe(code);
});

test.each([
  "API Error: Opus can't help with this.\n\nLearn more: https://www.anthropic.com/legal/aup",
  'API Error: 400 Output blocked by content filtering policy',
])('%j is a declined answer', (text) => {
  // The first row has a link two lines further down, which must not reach the details.
  expect(parseError(text)).toMatchObject({ title: 'Answer Declined', details: [text.split('\n')[0]] });
});

test('reads the causes, the API body and the token counts', () => {
  // The first count has no separators and the second has one, to show that both are read and
  // printed alike. The body also holds invalid_request_error, which must lose to the overlong
  // prompt.
  const body =
    '{"error":{"type":"invalid_request_error","message":"prompt is too long: 250000 tokens > 200,000 maximum"},"request_id":"req_1"}';
  // The outer message explains nothing, so the code and the details can only come from the cause.
  // originalError still holds the outer message alone, and the token counts stand before the lines
  // of the API body.
  expect(parseError(new Error('Failed', { cause: new Error(body) }))).toMatchObject({
    code: 'context_window_exceeded',
    originalError: 'Failed',
    details: [
      'Prompt tokens: 250,000',
      'Context limit: 200,000',
      expect.stringMatching(/^Error: prompt/),
      'Type: invalid_request_error',
      'Request ID: req_1',
    ],
  });
  // With nothing to tell, the property itself must be missing, not merely empty.
  expect(parseError('odd')).not.toHaveProperty('details');
});

// The third row never says "hit your", so its limit stays unnamed. The last is the provider's own
// throttling and must not send a subscriber off to wait for a reset.
test.each([
  [
    "You've hit your 5-hour limit · resets 2:28pm (UTC)",
    'Claude Max 5-hour limit reached. It resets 2:28pm (UTC).',
  ],
  ["You've hit your Opus limit · resets Jan 2", 'Claude Max Opus limit reached. It resets Jan 2.'],
  ['Rate limit hit. Resets Monday 9am.', 'Claude Max limit reached. It resets Monday 9am.'],
  [
    'API Error: 429 Server is temporarily limiting requests (not your usage limit)',
    'Too many requests. Please wait a moment.',
  ],
])('a subscriber reads of %j which limit it is, however often it is specialised', (text, message) => {
  // An API key connection is used here to get the general error first; with OAuth the mapper would
  // already return the Claude Max one.
  const error = mapSDKErrorToTypedError('rate_limit', text, {
    providerType: 'anthropic',
    authType: 'api_key',
  });
  // The mapper sets no originalError on this path, yet the rewording reads the limit from it.
  const event = { ...error, error: { ...error.error, originalError: text } };
  const max = { providerType: 'anthropic', authType: 'oauth' };
  const once = specializeConnectionError(event, max);
  expect(once).toMatchObject({ error: { message } });
  // A second pass must neither repeat the provider's line nor lose the name of the limit.
  expect(specializeConnectionError(once, max)).toEqual(once);
  // toBe asks for the very same object, so an API key connection gets its event back without a
  // copy.
  expect(specializeConnectionError(event, { ...max, authType: 'api_key' })).toBe(event);
});

test('a refused managed connection leads to the sign-in, since the settings hold no key for it', () => {
  // The const assertion keeps the type field a literal, which the event union needs.
  const event = { type: 'typed_error', error: parseError('API Error: 401 invalid x-api-key') } as const;
  expect(specializeConnectionError(event, { authType: 'managed' })).toMatchObject({
    error: {
      message: expect.stringContaining('sign in again'),
      actions: [{ action: 'settings' }, { action: 'retry' }],
    },
  });
});

test.each([
  ['.claude.json is corrupted', { message: expect.stringContaining('Repaired') }],
  [
    "ENOENT: scandir 'D:\\skills'",
    { error: { title: 'Windows Setup Required', message: expect.stringContaining('D:\\skills') } },
  ],
  [
    'cannot be used with root/sudo privileges',
    { error: { message: expect.stringContaining('ordinary user') } },
  ],
  ['boom', { error: { code: 'billing_error', details: ['checked', 'SDK stderr: boom'] } }],
])('a crash that printed %j', async (stderrTail, expected) => {
  // The exit message is the same for each row, so only the printed text tells them apart. "boom"
  // matches nothing known, and the result then comes from this diagnosis, with the stderr line
  // added after its own details.
  const diagnose = async () => ({
    code: 'billing_error' as const,
    title: 'Pay',
    message: 'Pay',
    details: ['checked'],
  });
  expect(
    await classifyStreamFailure(new Error('process exited with code 1'), { stderrTail, diagnose }),
  ).toMatchObject(expected);
});

// Neither row has a kind in the table, so the wording alone decides between the two titles.
test.each([
  ['API Error: API returned an empty or malformed response (HTTP 200)', 'Unreadable Reply'],
  ['API Error: something else', 'Unknown Error'],
])('an error reply of no kind that says %j is titled %j', (text, title) => {
  expect(mapSDKErrorToTypedError('unknown', text, {}).error).toMatchObject({ title });
});

test('a billing error names whose account it is about', () => {
  // The two ways to a billing error, by text and by engine kind, must give the same explanation.
  for (const error of [
    parseError('API Error: 402 Payment required'),
    mapSDKErrorToTypedError('billing_error', 'Credit balance is too low', {}).error,
  ])
    expect(error.message).toContain('Your account with the AI provider');
});

test("an error reply keeps the provider's own reason", () => {
  const reason = 'API Error: 403 Your account is on hold';
  const shown = `Provider message: ${reason}`;
  // Here the general advice stays beside the reason, hence toContain.
  expect(mapSDKErrorToTypedError('authentication_failed', reason, {}).error.details).toContain(shown);
  // The exact list proves that the line about a missing reason has gone once there is a reason.
  expect(mapSDKErrorToTypedError('unknown', reason, {}).error.details).toEqual([shown]);
  // Without any text that line stays, as the only one.
  expect(mapSDKErrorToTypedError('unknown', undefined, {}).error.details).toHaveLength(1);
});
