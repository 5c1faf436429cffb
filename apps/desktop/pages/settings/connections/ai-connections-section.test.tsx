import { ok } from '@ostral/contract/envelope';
import { screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { installMainProcess } from '../../stores/main-process.fixture';
import { render } from '../../ui/render.fixture';
import { AiConnectionsSection } from './ai-connections-section';

test.each([
  ['Old', 'go on with “Firm”.'],
  ['Firm', 'go on with “Private”, which becomes the default.'],
])('whoever deletes the connection %s learns which one its chats go on with', async (name, answer) => {
  const llmConnections = ['Private', 'Old', 'Firm'].map((each) => ({
    slug: each,
    name: each,
    providerType: 'anthropic' as const,
    authType: 'api_key' as const,
    createdAt: 0,
    isAuthenticated: true,
    isDefault: each === 'Firm',
  }));
  installMainProcess({ 'llmConnections.list': () => ok(llmConnections) });
  const { user } = render(<AiConnectionsSection />);
  await user.click(await screen.findByRole('button', { name: `Options for ${name}` }));
  await user.click(screen.getByRole('menuitem', { name: 'Delete' }));
  expect((await screen.findByRole('alertdialog')).textContent).toContain(answer);
});
