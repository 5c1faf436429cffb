import { expect, test } from 'vitest';
import { writeCopy } from '../../rich-content/markdown/copied-text';
import { render } from '../../ui/render.fixture';
import { UserMessageBubble } from './user-message-bubble';

test('a message is copied with the names of the files in it', () => {
  const rawText = '[file:/tmp/May.pdf]';
  const badge = { type: 'file', label: 'May.pdf', rawText, start: 8, end: 8 + rawText.length } as const;
  const { container } = render(
    <UserMessageBubble content={`Compare ${rawText} with the plan`} badges={[badge]} />,
  );
  expect(writeCopy(container.cloneNode(true) as HTMLElement).text.trim()).toBe(
    'Compare May.pdf with the plan',
  );
});
