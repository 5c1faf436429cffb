/*
 * Checks what `readBackendEnvelope` answers or throws for replies built from a status and a body.
 */
import { expect, test } from 'vitest';
import { readBackendEnvelope } from './egress-envelope';

test('answers even an empty payload', async () => {
  expect(await readBackendEnvelope(Response.json({ ok: true, data: null }))).toBeNull();
});

// The most specific text wins: an empty message gives way to the code, and an empty body to the
// status text.
test.each([
  [502, '{"ok":false,"error":{"code":"upstream","message":""}}', 'upstream'],
  [502, '', 'Bad Gateway'],
  [200, '<html>', '<html>'],
  [200, '{"ok":true}', 'Backend response envelope was malformed'],
])('%i with %j fails with %j', async (status, body, message) => {
  await expect(
    readBackendEnvelope(new Response(body, { status, statusText: 'Bad Gateway' })),
  ).rejects.toThrow(message);
});
