import { expect, onTestFinished, test, vi } from 'vitest';

test('a starter without a built-in address is offered, in its place, only where its setting is given', async () => {
  onTestFinished(() => void vi.unstubAllEnvs());
  vi.stubEnv('OSTRAL_STARTER_RAMP_URL', ' https://ramp.example/mcp ');
  vi.stubEnv('OSTRAL_STARTER_GONG_URL', ' ');
  const { LOCAL_MCP_STARTERS } = await import('./starter-catalog');

  expect(LOCAL_MCP_STARTERS[5]).toMatchObject({
    id: 'ramp',
    config: { type: 'http', url: 'https://ramp.example/mcp', authType: 'oauth' },
  });
  expect(LOCAL_MCP_STARTERS.filter(({ id }) => id === 'gong' || id === 'memory-build')).toEqual([]);
});
