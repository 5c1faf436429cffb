/*
 * Lists values of different kinds that a drill can save as rising numbers and read back, to see
 * whether an acknowledged save was lost. They go through the bridge to separate parts of the
 * application's state: a chat, the settings, the preferences and the workspace.
 */
import type { BridgeClient } from '@ostral/testkit/app-driver/bridge-client';
import { readChat } from './chats';

/** A value that is saved over and over with a rising number. What was acknowledged must not go back. */
export interface Counter {
  name: string;
  /**
   * The save is acknowledged once this promise resolves, and not if it rejects. The number is
   * passed as text.
   */
  save(client: BridgeClient, value: string): Promise<unknown>;
  read(client: BridgeClient): Promise<string | null | undefined>;
}

/**
 * The ids are bound here but the client is passed at each call, because a restart brings a new
 * client while the ids stay.
 */
export function countersOf(workspaceId: string, sessionId: string): Counter[] {
  return [
    {
      name: "a chat's name",
      save: (client, name) =>
        client.resource('sessions', 'update', { sessionId, command: { type: 'rename', name } }),
      read: async (client) => (await readChat(client, sessionId)).name,
    },
    {
      name: "a chat's notes",
      save: (client, content) => client.rpc('session.setNotes', { sessionId, content }),
      read: (client) => client.rpc('session.getNotes', { sessionId }),
    },
    {
      name: 'a setting',
      save: (client, value) => client.resource('config', 'update', { key: 'vapiAssistantId', value }),
      read: async (client) => (await client.resource('config', 'get', undefined)).vapiAssistantId,
    },
    {
      name: 'the preferences',
      save: (client, name) => client.rpc('config.writePreferences', { name }),
      read: async (client) => (await client.rpc('config.readPreferences', undefined)).name,
    },
    {
      name: "the workspace's name",
      save: (client, value) => client.resource('workspaces', 'update', { workspaceId, key: 'name', value }),
      read: async (client) => (await client.resource('workspaces', 'get', { workspaceId })).name,
    },
  ];
}
