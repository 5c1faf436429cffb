/*
 * Wraps the shared page header with a button back to the dashboard and a small summary after the
 * title.
 */
import { ChevronLeft } from 'lucide-react';
import type { ComponentProps } from 'react';
import { Button } from '../../ui/button';
import { PageHeader } from '../../ui/page-header';
import { openTasksDashboard } from '../open-tasks-dashboard';

/** The header of a page that the dashboard leads to. `summary` stands beside the title. */
export function TasksPageHeader({
  summary,
  ...props
}: ComponentProps<typeof PageHeader> & { summary?: string }) {
  // The caller's props are spread last, so a leading or accessory passed in replaces the back
  // button or the summary set here.
  return (
    <PageHeader
      leading={
        <Button
          variant="ghost"
          size="xs"
          className="-ml-2 text-muted-foreground"
          onClick={openTasksDashboard}
        >
          <ChevronLeft />
          Dashboard
        </Button>
      }
      accessory={summary && <span className="ml-1 text-muted-foreground text-xs">{summary}</span>}
      {...props}
    />
  );
}
