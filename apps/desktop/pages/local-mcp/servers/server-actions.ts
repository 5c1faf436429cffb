/*
 * Sets out what a server's row is given: its row model, and the callbacks through which it hands a
 * server, or a slot to store a credential in, back to the page.
 */
import type { LocalMcpServerEntry } from '@ostral/core/local-mcp/server-records';
import type { ServerOperations } from '../server-operations';
import type { ServerRow } from './row-model';

export interface LocalMcpCredentialRequest {
  server: LocalMcpServerEntry;
  slot: string;
  verifyConnection?: boolean;
}

/** What the list asks of the page. It starts no request itself. */
export interface ServerActions
  extends Pick<ServerOperations, 'check' | 'connectAccount' | 'reconnect' | 'setEditToolsDisabled'> {
  remove(server: LocalMcpServerEntry): void;
  migrateCredentials(server: LocalMcpServerEntry): void;
  captureCredential(request: LocalMcpCredentialRequest): void;
}

export interface ServerRowProps {
  row: ServerRow;
  actions: ServerActions;
}
