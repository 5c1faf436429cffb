/*
 * Checks that copying a drawn message gives a badge's label in place of its raw text, without its
 * icon or mark.
 */
import type { ContentBadge } from '@ostral/core/transcript/content-badge';
import { expect, test } from 'vitest';
import { writeCopy } from '../../rich-content/markdown/copied-text';
import { render } from '../../ui/render.fixture';
import { UserMessageBubble } from './user-message-bubble';

test('a message is copied with the names of the files and apps in it, and not with their signs', () => {
  const rawText = '[file:/tmp/May.pdf]';
  const iconDataUrl = 'data:image/png;base64,';
  // "Compare " has 8 characters and the raw text 19, so the badge spans 8 to 27. Offsets that miss
  // the raw text would leave no badge to test.
  const badge: ContentBadge = { type: 'file', label: 'May.pdf', rawText, start: 8, end: 8 + rawText.length };
  for (const each of [badge, { ...badge, iconDataUrl }]) {
    const { container } = render(
      <UserMessageBubble content={`Compare ${rawText} with the plan`} badges={[each]} />,
    );
    const { html, text } = writeCopy(container);
    expect(text.trim()).toBe('Compare May.pdf with the plan');
    expect(html).not.toContain('<img');
  }
});
