/*
 * Fills in the menu's commands from a session id; the type keeps callers from passing those
 * commands themselves.
 */
import { sessionCommands } from './session-commands';
import { SessionMenu, type SessionMenuProps } from './session-menu';

type Props = { sessionId: string } & Omit<SessionMenuProps, keyof ReturnType<typeof sessionCommands>>;

export function SessionMenuWithCommands({ sessionId, ...props }: Props) {
  return <SessionMenu {...props} {...sessionCommands(sessionId)} />;
}
