/*
 * Tells the agent that the user's connected apps are missing from this message when their catalog
 * could not be loaded or refreshed.
 */
import { createOstralContextBlock } from '@ostral/core/agent/context-block';
import type { SessionRuntimeSourceSnapshot } from '../source-snapshot';
import type { Note } from './note';

/** Without it, the agent would take the user's apps for missing, and offer to connect them. */
export function describeLostApps({ additional }: SessionRuntimeSourceSnapshot): Note | undefined {
  const { managedCatalogStatus: status, managedCatalogLoadFailure: failure } = additional;
  if (status !== 'load_failed' && status !== 'refresh_failed') return undefined;
  // Only a permanent failure sends the user to the sidebar. Any other value, also none at all,
  // counts as one that may pass by itself.
  const remedy =
    failure === 'permanent'
      ? 'that Connected Apps, in the sidebar, says what is wrong'
      : 'that it may work again in a few minutes';
  const text = `The apps that the user has connected could not be loaded for this message, so their tools are missing. If the request needs one, tell the user so, and ${remedy}. Do not offer to connect it: it may well be connected.`;
  return { contextBlocks: [createOstralContextBlock('apps_unavailable', text)] };
}
