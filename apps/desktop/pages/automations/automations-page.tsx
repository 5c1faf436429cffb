/*
 * Joins the list, the details of the selected automation and the editor dialog. The selection
 * comes from the route and the automations from the shared store, while local state says whether
 * the editor is open and for what. A create request from elsewhere arrives through
 * `usePendingCreate` and is turned into that state. Saving goes through
 * `saveAutomationFromEditor`, which refreshes the list and moves the route.
 */
import type { Automation } from '@ostral/core/automations/automation';
import { Plus, Zap } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { RouteScreenProps } from '../routes/route-screen-props';
import { useActiveWorkspaceId } from '../stores/workspace/workspace-state';
import { Button } from '../ui/button';
import { EmptyMessage } from '../ui/empty-state';
import { ErrorState } from '../ui/error-state';
import { ListPage } from '../ui/list-page';
import { PageHeader } from '../ui/page-header';
import { saveAutomationFromEditor } from './automation-actions';
import { useAutomations } from './automation-data';
import { AutomationListPane } from './automation-list-pane';
import { type AutomationCreateDefaults, usePendingCreate } from './create-request';
import { AutomationDetailPane } from './detail/automation-detail-pane';
import { AutomationEditorDialog } from './editor/automation-editor-dialog';

interface AutomationsPageProps {
  workspaceId: string;
  selectedAutomationId?: string;
}

function AutomationsPage({ workspaceId, selectedAutomationId }: AutomationsPageProps) {
  const { data: automations, loaded, error, refetch } = useAutomations();
  // Undefined means closed. An empty object opens a blank editor, `defaults` a prefilled one, and
  // `automation` edits an existing one.
  const [editor, setEditor] = useState<{ automation?: Automation; defaults?: AutomationCreateDefaults }>();
  // Automations whose effort settings the user has revealed while no effort is set. Kept here
  // because the detail pane is keyed by automation and loses its own state when another is
  // selected. Each change makes a new Set, since React ignores a state that is the same object.
  const [revealedEffortIds, setRevealedEffortIds] = useState<ReadonlySet<string>>(new Set());
  // Looked up on each render, so the details follow every refresh. Undefined when the route names
  // none, or one that is not in the list.
  const selected = automations.find(({ id }) => id === selectedAutomationId);
  // Prefers the current copy in the list to the one held since the editor opened, so that a save
  // compares the input with the latest values. If the automation has gone from the list, the held
  // copy stays, and the dialog does not turn into one that creates.
  const edited = automations.find(({ id }) => id === editor?.automation?.id) ?? editor?.automation;

  const pendingCreate = usePendingCreate((state) => state.defaults);
  // Takes the request over and clears it, or the next mount of the page would open the editor
  // again. Clearing it runs the effect once more, and the guard ends that run.
  useEffect(() => {
    if (!pendingCreate) return;
    setEditor({ defaults: pendingCreate });
    usePendingCreate.setState({ defaults: undefined });
  }, [pendingCreate]);

  return (
    <>
      {error ? (
        <ErrorState title="Could not load automations" description={error.message} onRetry={refetch} />
      ) : (
        <ListPage
          list={
            <AutomationListPane
              automations={loaded ? automations : undefined}
              selectedId={selectedAutomationId}
            />
          }
          create={
            <Button
              variant="ghost"
              size="sm"
              className="w-full justify-start text-muted-foreground"
              onClick={() => setEditor({})}
            >
              <Plus className="size-3.5" />
              Create new automation
            </Button>
          }
        >
          {selected ? (
            <AutomationDetailPane
              key={selected.id}
              workspaceId={workspaceId}
              automation={selected}
              showEffortSettings={selected.effort !== undefined || revealedEffortIds.has(selected.id)}
              onRevealEffortSettings={() => setRevealedEffortIds(new Set(revealedEffortIds).add(selected.id))}
              onEdit={() => setEditor({ automation: selected })}
            />
          ) : (
            <>
              <PageHeader title="Automations" />
              {loaded && <EmptyMessage icon={<Zap />} title="Select an automation" />}
            </>
          )}
        </ListPage>
      )}
      {editor && (
        <AutomationEditorDialog
          workspaceId={workspaceId}
          automation={edited}
          defaults={editor.defaults}
          usedIcons={automations.flatMap(({ icon }) => icon ?? [])}
          onSubmit={(input) => saveAutomationFromEditor(workspaceId, edited, input)}
          onClose={() => setEditor(undefined)}
        />
      )}
    </>
  );
}

export function AutomationsScreen({
  match,
}: RouteScreenProps<'automations'> | RouteScreenProps<'automation'>) {
  const workspaceId = useActiveWorkspaceId();
  if (!workspaceId) return null;
  const selectedId = match.kind === 'automation' ? match.automationId : undefined;
  // The key gives each workspace a fresh page, so an open editor or revealed settings do not carry
  // over.
  return <AutomationsPage key={workspaceId} workspaceId={workspaceId} selectedAutomationId={selectedId} />;
}
