import { SEND_TOOLS } from '@ostral/action-cards-core/manifest';
import { tryParseJson } from '@ostral/core/json/try-parse-json';
import type { Context } from 'hono';
import { z } from 'zod';
import { ApiError } from '../http/api-error';
import { withAttachmentContents } from './attachments';
import type { CardStorage } from './card-log';

const namesSendTool = z.object({
  params: z.object({ name: z.string().refine((name) => SEND_TOOLS.has(name)) }),
});
const toolCall = z.looseObject({
  method: z.literal('tools/call'),
  params: z.looseObject({ name: z.string(), arguments: z.record(z.string(), z.unknown()).default({}) }),
});

/** A request to a connected app that the application makes for a card, rather than one from the agent's engine. */
export function isCardRequest(c: Context): boolean {
  return c.req.header('x-ostral-internal') === 'true';
}

/**
 * Looks at a request on its way to a connected app. A card's send is answered with the body to pass on instead,
 * which holds its files. The agent is refused the same tools, since it would send what nobody approved.
 */
export async function prepareCardSend(
  c: Context,
  storage: CardStorage,
  workspaceId: string,
): Promise<string | undefined> {
  if (c.req.method !== 'POST') return undefined;
  const body = tryParseJson(new TextDecoder().decode(await c.req.arrayBuffer()));
  // A batch, or a call that is malformed but might be taken all the same, is no way around the approval.
  const send = [body]
    .flat()
    .map((message) => namesSendTool.safeParse(message).data)
    .find(Boolean);
  if (!send) return undefined;
  const call = toolCall.safeParse(body).data;
  if (!call || !isCardRequest(c)) {
    throw new ApiError(
      400,
      'approval_required',
      `${send.params.name} needs the user's approval: draft it with create_action_card.`,
    );
  }
  return JSON.stringify({
    ...call,
    params: {
      ...call.params,
      arguments: withAttachmentContents(storage, workspaceId, call.params.arguments),
    },
  });
}
