/*
 * Tells the agent which of the user's MCP servers it lacks for this message, in one block for
 * those busy in another chat and one for those that failed, as each calls for other advice.
 */
import { createOstralContextBlock, type OstralContextBlock } from '@ostral/core/agent/context-block';
import { quoteName } from '@ostral/core/text/quoted-text';
import { mayUseSource } from '../../../session-runtime/mcp/filter-servers';
import type { SessionInstance } from '../../session-instance';
import type { SessionRuntimeSourceSnapshot } from '../source-snapshot';
import type { Note } from './note';

/** Without it, the agent would tell a user who asks for such a server that there is none. */
export function describeMissingServers(
  session: SessionInstance,
  { additional, merged }: SessionRuntimeSourceSnapshot,
): Note {
  const { userServersInUse, skippedUserServerEntries, localMcpEditPolicySkippedServers } = additional;
  // A server that is in merged is there after all, and one that this chat may not use is none of
  // its concern. If no key is left, the result is an empty string, and the block is left out.
  const listMissing = (keys: string[]) =>
    keys
      .filter((key) => !(key in merged) && mayUseSource(session, key))
      .map(quoteName)
      .join(', ');
  const inUse = listMissing(userServersInUse);
  // A server in use is named only as such. With a in use and both a and b skipped, this list holds
  // b alone.
  const failed = listMissing(
    [...Object.keys(skippedUserServerEntries), ...localMcpEditPolicySkippedServers].filter(
      (key) => !userServersInUse.includes(key),
    ),
  );
  const contextBlocks: OstralContextBlock[] = [];
  if (inUse) {
    const text = `You do not have these MCP servers of the user for this message, because another chat is using them and each works in one chat at a time: ${inUse}. If the request needs one, tell the user so. It comes back once the other chat has finished, or for one with a browser of its own an hour later.`;
    contextBlocks.push(createOstralContextBlock('servers_in_use', text));
  }
  if (failed) {
    const text = `You do not have these MCP servers of the user for this message, because they did not start or want a sign-in: ${failed}. If the request needs one, tell the user so, and that Settings, under Local MCPs, says what is wrong. It comes back with the next message after that is mended.`;
    contextBlocks.push(createOstralContextBlock('servers_unavailable', text));
  }
  return { contextBlocks };
}
