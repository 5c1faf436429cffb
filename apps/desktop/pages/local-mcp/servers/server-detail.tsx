import type { LocalMcpServerEntry } from '@ostral/core/local-mcp/server-records';
import { Activity, KeyRound, ShieldCheck, Trash2 } from 'lucide-react';
import { Button } from '../../ui/button';
import { Spinner } from '../../ui/spinner';
import { Fact, FactList, Mono } from '../facts';
import { SCOPE_LABELS } from '../scope-labels';
import { CredentialsFact, DiagnosticFacts, ToolsFact } from './detail-facts';
import { EditPolicy } from './edit-policy';
import { RepairButton } from './repair-button';
import { type DisplayedStatus, localMcpStatusMessage } from './row-status';
import type { ServerRowProps } from './server-actions';

function browserProfileOf({ redactedConfig: { args } }: LocalMcpServerEntry): string | undefined {
  // Joining by line breaks lets one pattern find both spellings, `--user-data-dir=/tmp/p` as one
  // argument and `--user-data-dir` followed by `/tmp/p` as two. Both give `/tmp/p`. A path with
  // blanks stays whole, because an argument ends at the line break.
  const commandLine = Array.isArray(args) ? args.join('\n') : '';
  return /^--user-data-dir[=\n](.+)$/m.exec(commandLine)?.[1];
}

function lastCheckText({ status, checkedAt }: DisplayedStatus): string {
  if (status === 'checking') return 'Checking now';
  if (checkedAt === undefined) return 'Never';
  return new Date(checkedAt).toLocaleString(undefined, { dateStyle: 'medium', timeStyle: 'medium' });
}

function ActionBar({ row, actions }: ServerRowProps) {
  // The first two buttons exclude each other: while there are plaintext credentials, only
  // migrating is offered. Storing also waits until no `slotToAdd` is left. A server that is not
  // effective has no check button, and a running check disables it; removing is offered in each
  // state.
  const { server, checking, hasRealResult, hasPlaintextCredentials, slotToStore, slotToAdd } = row;
  return (
    <div className="flex flex-wrap items-center gap-2">
      {hasRealResult && hasPlaintextCredentials && (
        <Button variant="outline" size="xs" onClick={() => actions.migrateCredentials(server)}>
          <ShieldCheck className="size-3.5" />
          Migrate credentials
        </Button>
      )}
      {hasRealResult && !hasPlaintextCredentials && slotToStore && !slotToAdd && (
        <Button
          variant="outline"
          size="xs"
          onClick={() => actions.captureCredential({ server, slot: slotToStore })}
        >
          <KeyRound className="size-3.5" />
          Store credential
        </Button>
      )}
      <RepairButton row={row} actions={actions} inDetail />
      {server.effective && (
        <Button variant="outline" size="xs" disabled={checking} onClick={() => void actions.check(server)}>
          {checking ? <Spinner /> : <Activity className="size-3.5" />}
          Check connection
        </Button>
      )}
      <Button
        variant="ghost"
        size="xs"
        className="ml-auto text-destructive-text hover:bg-destructive/8 hover:text-destructive-text"
        onClick={() => actions.remove(server)}
      >
        <Trash2 className="size-3.5" />
        Remove
      </Button>
    </div>
  );
}

export function LocalMcpServerDetail(props: ServerRowProps) {
  const { server, displayed, hasRealResult } = props.row;
  const browserProfile = browserProfileOf(server);
  return (
    <div className="flex animate-fade-in flex-col gap-4 pt-1 pr-4 pb-4 pl-11">
      <FactList className="gap-y-2">
        <Fact label={displayed.status === 'connected' || !hasRealResult ? 'Status' : 'Problem'}>
          {localMcpStatusMessage(displayed, server)}
        </Fact>
        <Fact label="Config">
          <p>
            {SCOPE_LABELS[server.scope]} <Mono>{server.path}</Mono>
          </p>
        </Fact>
        <Fact label="Server key">
          <Mono className="text-foreground">{server.key}</Mono>
        </Fact>
        <Fact label="Last check">{lastCheckText(displayed)}</Fact>
        {browserProfile && (
          <Fact label="Browser profile">
            <Mono>{browserProfile}</Mono>
          </Fact>
        )}
      </FactList>
      <EditPolicy {...props} />
      <FactList className="empty:hidden">
        {hasRealResult && displayed.diagnostic && <DiagnosticFacts {...displayed.diagnostic} />}
        <CredentialsFact {...props} />
        <ToolsFact tools={displayed.tools} />
      </FactList>
      <ActionBar {...props} />
    </div>
  );
}
