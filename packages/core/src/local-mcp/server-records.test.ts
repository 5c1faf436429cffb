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
const request = (status: object) => ({
  workspaceId: 'w',
  server,
  status: { ...identity, workspaceId: 'w', status: 'needs_auth', source: 'cache', checkedAt: 1, ...status },
});

test('a status that a page hands back is checked, and loses its failure code', () => {
  expect(
    schema.parse(request({ diagnostic: { message: 'Expired', reason: 'timeout' } })).status.diagnostic,
  ).toEqual({ message: 'Expired' });
  expect(schema.safeParse(request({ key: '' })).success).toBe(false);
  expect(schema.safeParse(request({ status: 'fine' })).success).toBe(false);
});
