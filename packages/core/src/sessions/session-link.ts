import { onOneLine } from '../text/quoted-text';

/** For the agent, which passes it on to the user. */
export function linkToSession(workspaceId: string, { id, name }: { id: string; name?: string }): string {
  return `["${onOneLine(name || 'Untitled')}"](ostral://${workspaceId}/sessions/${id})`;
}
