/*
 * Lets the user turn a server's edit tools off or on and shows which tools that concerns. The list
 * comes from the row model and holds every tool not classified as reading, so unknown ones are
 * included. The checkbox follows the server entry and keeps no copy of its own: a change goes
 * through setEditToolsDisabled, whose refresh brings back the new value.
 */
import type { LocalMcpToolSnapshot } from '@ostral/core/local-mcp/server-records';
import { countOf } from '@ostral/core/text/count-of';
import { useId } from 'react';
import { Checkbox } from '../../ui/checkbox';
import { Label } from '../../ui/label';
import { Spinner } from '../../ui/spinner';
import { Mono, ScrollingList } from '../facts';
import { usePending } from '../use-pending';
import type { ServerRowProps } from './server-actions';

/**
 * The same tools are listed in both states; only the heading tells whether they are off already or
 * would be.
 */
function LocalMcpEditPolicyTools({ disabled, tools }: { disabled: boolean; tools: LocalMcpToolSnapshot[] }) {
  return (
    <div className="mt-2 flex flex-col gap-1 text-xs">
      <p>
        <span className="font-medium">{disabled ? 'Disabled tools' : 'Tools that will be disabled'}</span>
        <span className="ml-2 text-muted-foreground">{countOf(tools.length, 'tool')}</span>
      </p>
      <ScrollingList className="flex max-h-24 flex-wrap gap-1 empty:hidden">
        {tools.map(({ name }) => (
          <li key={name} className="rounded-md bg-foreground/5 px-1.5">
            <Mono className="text-foreground">{name}</Mono>
          </li>
        ))}
      </ScrollingList>
    </div>
  );
}

/**
 * An undefined editTools means the tools were not listed yet, and the user is asked to check
 * first. An empty array is truthy, so a server with only reading tools gets the panel with a count
 * of zero.
 */
export function EditPolicy({ row: { server, editTools }, actions }: ServerRowProps) {
  // Ties the label to its own checkbox when several of these are on the page.
  const checkboxId = useId();
  // Saving locks the checkbox until the call has settled, so two changes cannot overlap.
  const [saving, track] = usePending();
  // After a failed save this is unchanged, so the checkbox still shows the setting the entry has.
  const disabled = server.editToolsDisabled;
  return (
    <div className="flex items-start gap-4 rounded-lg border p-3">
      <div className="min-w-0 flex-1">
        <h5 className="font-medium">Edit policy</h5>
        <p className="text-muted-foreground text-xs">
          {disabled
            ? 'Agents get only the tools that are known to read.'
            : 'Agents can use every tool, including those that change things.'}
        </p>
        {editTools ? (
          <LocalMcpEditPolicyTools disabled={disabled} tools={editTools} />
        ) : (
          <p className="mt-2 text-muted-foreground text-xs">
            Check this connection to see which tools Ostral will disable before agents use it with edits off.
          </p>
        )}
      </div>
      <div className="flex h-5 shrink-0 items-center gap-2">
        {saving && <Spinner className="text-muted-foreground" />}
        <Checkbox
          id={checkboxId}
          checked={disabled}
          disabled={saving || server.effectiveState !== 'active'}
          onCheckedChange={(checked) => void track(actions.setEditToolsDisabled(server, checked === true))}
        />
        <Label htmlFor={checkboxId}>Disable edit tools</Label>
      </div>
    </div>
  );
}
