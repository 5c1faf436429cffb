/*
 * Shows the skills library: a header with filter, view switch and search, above a list of cards or
 * rows. The list is derived on each render from the loaded skills, the selection and the search
 * text, so no filtered copy is kept in state. Which skill has its details open is held by the
 * route alone, so opening and closing the dialog are navigations. Files dropped anywhere on the
 * page are imported into the active workspace, and ignored when there is none.
 */
import { LayoutGrid, List, Workflow } from 'lucide-react';
import { useContext, useState } from 'react';
import { navigate } from '../routes/navigation';
import type { RouteScreenProps } from '../routes/route-screen-props';
import { storageKeys } from '../storage/storage-keys';
import { readStoredValue, writeStoredValue } from '../storage/stored-value';
import { useMobileCompanion, useResource } from '../stores/data/data-hooks';
import { useActiveWorkspaceId } from '../stores/workspace/workspace-state';
import { useAsyncAction } from '../telemetry/use-async-action';
import { ClearableSearchInput } from '../ui/clearable-search-input';
import { cn } from '../ui/cn';
import { EmptyMessage } from '../ui/empty-state';
import { ErrorState } from '../ui/error-state';
import { IconButton } from '../ui/icon-button';
import { PageBody } from '../ui/page-column';
import { StoplightContext } from '../ui/page-header';
import { Spinner } from '../ui/spinner';
import { CreateWorkflowContext } from './create-workflow-context';
import {
  defaultSelection,
  emptyListText,
  filterSkills,
  type LibrarySelection,
  personaOptionsOf,
} from './library-filter';
import { LibraryFilterBar } from './library-filter-bar';
import { NewWorkflowCard, NewWorkflowRow } from './new-workflow-items';
import { SkillDetailDialog } from './skill-detail-dialog';
import { SkillCard, SkillCardMenu } from './skill-items';
import { WorkflowDropZone } from './workflow-drop-zone';
import { importWorkflowFiles } from './workflow-tokens';

/**
 * A view bundles its components with its layout, so that the page renders either one without
 * branching. A column is at least 240px wide, or half the list less half the 1rem gap if that is
 * smaller, which keeps two columns in a narrow window. With a 16px rem, a 400px list gets two
 * columns of 192px, and a 1000px list gets three.
 */
const CARDS_VIEW = {
  mode: 'cards',
  label: 'Show skills as cards',
  icon: <LayoutGrid />,
  Item: SkillCardMenu,
  NewItem: NewWorkflowCard,
  className: 'grid grid-cols-[repeat(auto-fill,minmax(min(240px,50%-0.5rem),1fr))] gap-4',
};
/**
 * Needs the same fields as CARDS_VIEW, and its Item and NewItem must accept the same props, since
 * the page picks between the two at run time.
 */
const LIST_VIEW = {
  mode: 'list',
  label: 'Show skills as a list',
  icon: <List />,
  Item: SkillCard,
  NewItem: NewWorkflowRow,
  className: '-mx-2.5',
};
/**
 * The order here is the order of the buttons in the header.
 */
const VIEWS = [CARDS_VIEW, LIST_VIEW];

export function SkillsPage({ match }: RouteScreenProps<'skills' | 'skill'>) {
  const workspaceId = useActiveWorkspaceId();
  const { data: skills, loaded, error, refetch } = useResource('skills');
  const userPersona = useMobileCompanion().data?.useCase;
  // Without a value in this context the page offers no way to create a workflow, which also
  // decides what an empty library shows.
  const createWorkflow = useContext(CreateWorkflowContext);
  const create = useAsyncAction(() => createWorkflow?.());
  const isUnderWindowButtons = useContext(StoplightContext);
  const [search, setSearch] = useState('');
  // Holds only what the user has picked, and stays undefined until then. The defaults are kept out
  // of it because they depend on data that can arrive after the first render.
  const [choice, setChoice] = useState<LibrarySelection>();
  // Passed as a function so that storage is read on mount only, not on each render.
  const [viewMode, setViewMode] = useState(() => readStoredValue(storageKeys.skillsLibraryViewMode, 'cards'));

  const personaOptions = personaOptionsOf(skills);
  // Picked fields win over the defaults. If the user has only picked a filter, the other fields go
  // on following the defaults.
  const selection = { ...defaultSelection(personaOptions, userPersona), ...choice };
  const shown = filterSkills(skills, selection, search);
  // A stored mode that matches no view, such as "table", falls back to cards.
  const view = VIEWS.find(({ mode }) => mode === viewMode) ?? CARDS_VIEW;
  // Looked up among all skills, not the shown ones, so a search or filter doesn't close an open
  // dialog. It is falsy on the plain list route, and also while the slug is not in the list, for
  // instance before the skills have loaded.
  const detailed = match.kind === 'skill' && skills.find(({ slug }) => slug === match.skillSlug);

  function chooseView(mode: string): void {
    setViewMode(mode);
    writeStoredValue(storageKeys.skillsLibraryViewMode, mode);
  }

  // The order of the checks matters. An empty list means nothing before loading has finished, and
  // an error takes over the body only when there are no skills to show, so a failed reload leaves
  // existing skills on screen.
  function renderBody() {
    if (!loaded) return <Spinner className="m-auto text-lg text-muted-foreground" />;
    if (skills.length === 0 && error)
      return <ErrorState title="Could not load skills" description={error.message} onRetry={refetch} />;
    // Where workflows can be created, an empty library goes on to the list below, which then holds
    // just the entry for a new one.
    if (skills.length === 0 && !createWorkflow)
      return (
        <EmptyMessage
          icon={<Workflow />}
          title="No workflows yet"
          description="Workflows are reusable instructions that teach your agent specialized behaviors."
        />
      );
    return (
      <PageBody width="full" className="pt-2">
        {shown.length === 0 && !createWorkflow && (
          <p className="py-16 text-center text-muted-foreground">{emptyListText(selection.filter, search)}</p>
        )}
        <ul aria-label="Skills" className={view.className}>
          {shown.map((skill) => (
            <view.Item
              key={skill.slug}
              skill={skill}
              onViewDetails={() => navigate({ kind: 'skill', skillSlug: skill.slug })}
            />
          ))}
          {createWorkflow && <view.NewItem onCreate={create.trigger} />}
        </ul>
      </PageBody>
    );
  }

  return (
    <WorkflowDropZone onFiles={(files) => workspaceId && void importWorkflowFiles(workspaceId, files)}>
      <header
        className={cn(
          'titlebar-drag flex min-h-[50px] shrink-0 flex-wrap items-center gap-x-3 gap-y-1.5 px-6 py-2',
          isUnderWindowButtons && 'pl-21',
        )}
      >
        <h1 className="mr-auto font-semibold text-sm">Skills Library</h1>
        {skills.length > 0 && (
          <>
            <LibraryFilterBar
              selection={selection}
              personaOptions={personaOptions}
              onSelect={(next) => setChoice({ ...choice, ...next })}
            />
            <div className="flex gap-0.5 max-lg:order-last">
              {VIEWS.map(({ mode, label, icon }) => (
                <IconButton
                  key={mode}
                  label={label}
                  aria-pressed={mode === view.mode}
                  onClick={() => chooseView(mode)}
                >
                  {icon}
                </IconButton>
              ))}
            </div>
          </>
        )}
        <ClearableSearchInput
          className="w-56 max-lg:min-w-40 max-lg:flex-1"
          placeholder="Search skills..."
          value={search}
          onValueChange={setSearch}
        />
      </header>
      {renderBody()}
      {detailed && <SkillDetailDialog skill={detailed} onClose={() => navigate({ kind: 'skills' })} />}
    </WorkflowDropZone>
  );
}
