import { getToolDisplayName, shouldHideTool } from '@ostral/core/tools/tool-display-names';
import { html } from 'hono/html';
import { z } from 'zod';
import type { Markup } from '../http/page';

/** Everything else in the payload is kept as it came. */
export const sharedChat = z.looseObject({
  id: z.string().min(1),
  name: z.string().optional(),
  entries: z.array(z.unknown()),
});

const messageEntry = z.object({
  type: z.enum(['user', 'assistant']),
  isSynthetic: z.boolean().optional(),
  parent_tool_use_id: z.string().nullish(),
  ostral: z.object({ internal: z.unknown().optional() }).optional(),
  message: z.object({ content: z.union([z.string(), z.array(z.unknown())]) }),
});

const shownBlock = z.discriminatedUnion('type', [
  z.object({ type: z.literal('text'), text: z.string().trim().min(1) }),
  z.object({
    type: z.literal('tool_use'),
    name: z.string().refine((name) => !shouldHideTool(name)),
    toolDisplayMeta: z.object({ displayName: z.string() }).optional(),
  }),
]);

function renderBlock(raw: unknown): Markup[] {
  const block = shownBlock.safeParse(raw).data;
  if (!block) return [];
  if (block.type === 'text') return [html`<pre>${block.text}</pre>`];
  return [html`<p>Used ${block.toolDisplayMeta?.displayName ?? getToolDisplayName(block.name)}</p>`];
}

/** What the user and the agent said. Tools are only named: their inputs and results may hold secrets. */
export function renderSharedChat({ entries }: z.output<typeof sharedChat>): Markup {
  const parts: Markup[] = [];
  let speaker: string | undefined;
  for (const raw of entries) {
    const entry = messageEntry.safeParse(raw).data;
    if (!entry || entry.isSynthetic || entry.ostral?.internal || entry.parent_tool_use_id) continue;
    const { content } = entry.message;
    const blocks = (typeof content === 'string' ? [{ type: 'text', text: content }] : content).flatMap(
      renderBlock,
    );
    if (blocks.length === 0) continue;
    if (entry.type !== speaker) parts.push(html`<h2>${entry.type === 'user' ? 'User' : 'Ostral'}</h2>`);
    speaker = entry.type;
    parts.push(...blocks);
  }
  return html`<p>A read-only copy of a chat in Ostral. This link opens only on this computer.</p>${parts}`;
}
