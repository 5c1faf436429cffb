/*
 * Checks that the reconnect schema accepts a well-formed status and refuses unknown reasons,
 * unknown states and an empty key.
 */
import { expect, test } from 'vitest';
import { localMcpReconnectServerParamsSchema as schema } from './server-records';

const identity = { key: 'search', scope: 'global', path: '/mcp.json', configFingerprint: 'f' };
const server = {
  ...identity,
  editToolsDisabled: false,
  transport: 'http',
  preview: '',
  redactedConfig: {},
  effective: true,
  effectiveState: 'active',
};
/**
 * The overrides are spread last, so a case can replace one field of an otherwise valid status, and
 * a refusal can only come from that field.
 */
const request = (status: object) => ({
  workspaceId: 'w',
  server,
  status: { ...identity, workspaceId: 'w', status: 'needs_auth', source: 'cache', checkedAt: 1, ...status },
});

test('a status that a page hands back is checked', () => {
  const diagnostic = { message: 'Expired', reason: 'credential_expired' };
  expect(schema.parse(request({ diagnostic })).status.diagnostic).toEqual(diagnostic);
  // The message stays valid here, which leaves the reason as the cause.
  expect(schema.safeParse(request({ diagnostic: { ...diagnostic, reason: 'fine' } })).success).toBe(false);
  expect(schema.safeParse(request({ key: '' })).success).toBe(false);
  expect(schema.safeParse(request({ status: 'fine' })).success).toBe(false);
});
