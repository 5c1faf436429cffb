import type { LlmConnectionWithStatus } from '@ostral/core/llm-connections/llm-connection';
import { CircleCheck, Ellipsis, Pencil, RefreshCw, Star, Trash2, TriangleAlert } from 'lucide-react';
import { useState } from 'react';
import { LlmConnectionIcon } from '../../composer/model/llm-connection-icon';
import { ColorPill } from '../../ui/color-pill';
import { ConfirmDialog } from '../../ui/confirm-dialog';
import {
  DropdownItem,
  DropdownMenu,
  DropdownPanel,
  DropdownSeparator,
  DropdownTrigger,
} from '../../ui/dropdown-menu';
import { IconButton } from '../../ui/icon-button';
import { RenameDialog } from '../../ui/rename-dialog';
import { SettingsRow } from '../../ui/settings/settings-row';
import { deleteConnection, renameConnection, setDefaultConnection } from './connection-changes';
import { authIssueLabel, connectionStatusLine } from './connection-status';
import { useConnectionValidation } from './use-connection-validation';

interface LlmConnectionRowProps {
  connection: LlmConnectionWithStatus;
  /** The name of the one that takes its place once it is deleted. The last one stays. */
  successor: string | undefined;
  onReauthenticate: () => void;
}

export function LlmConnectionRow({ connection, successor, onReauthenticate }: LlmConnectionRowProps) {
  const { slug, name, isDefault } = connection;
  const { validation, validate } = useConnectionValidation(slug);
  const [newName, setNewName] = useState<string | null>(null);
  const [isAsking, setAsking] = useState(false);
  const isManaged = connection.authType === 'managed';
  const issue = authIssueLabel(connection);
  const statusLine = connectionStatusLine(connection, validation);

  function submitRename(): void {
    const trimmed = newName?.trim();
    setNewName(null);
    if (trimmed && trimmed !== name) void renameConnection(slug, trimmed);
  }

  return (
    <SettingsRow
      label={
        <span className="flex items-center gap-2">
          <LlmConnectionIcon connection={connection} size={14} />
          <span className="truncate">{name}</span>
          {isDefault && <ColorPill>Default</ColorPill>}
          {issue && (
            <ColorPill color="warning" icon={<TriangleAlert />}>
              {issue}
            </ColorPill>
          )}
        </span>
      }
      description={<span role="status">{statusLine}</span>}
    >
      <DropdownMenu>
        <DropdownTrigger asChild>
          <IconButton label={`Options for ${name}`} tooltip={null}>
            <Ellipsis />
          </IconButton>
        </DropdownTrigger>
        <DropdownPanel align="end">
          <DropdownItem onSelect={() => requestAnimationFrame(() => setNewName(name))}>
            <Pencil />
            Rename
          </DropdownItem>
          {!isDefault && (
            <DropdownItem onSelect={() => void setDefaultConnection(slug)}>
              <Star />
              Set as default
            </DropdownItem>
          )}
          {!isManaged && (
            <DropdownItem onSelect={onReauthenticate}>
              <RefreshCw />
              Re-authenticate
            </DropdownItem>
          )}
          <DropdownItem disabled={validation.state === 'validating'} onSelect={() => void validate()}>
            <CircleCheck />
            Validate Connection
          </DropdownItem>
          <DropdownSeparator />
          <DropdownItem
            variant="destructive"
            disabled={!successor || isManaged}
            onSelect={() => requestAnimationFrame(() => setAsking(true))}
          >
            <Trash2 />
            Delete
          </DropdownItem>
        </DropdownPanel>
      </DropdownMenu>
      <ConfirmDialog
        open={isAsking}
        onOpenChange={setAsking}
        title="Delete connection"
        description={`Delete “${name}” and its key or sign-in? Chats that use it go on with “${successor}”${isDefault ? ', which becomes the default' : ''}.`}
        confirmLabel="Delete"
        destructive
        onConfirm={() => {
          setAsking(false);
          void deleteConnection(slug);
        }}
      />
      <RenameDialog
        open={newName !== null}
        onOpenChange={() => setNewName(null)}
        title="Rename Connection"
        placeholder="Enter connection name..."
        value={newName ?? name}
        onValueChange={setNewName}
        onSubmit={submitRename}
      />
    </SettingsRow>
  );
}
