/*
 * A closed list of completed tasks that opens ten at a time. One number, `shownCount`, holds the
 * whole state: zero means closed, and anything above is the length of the slice that is drawn, so
 * closing also forgets how far the user had paged.
 */
import type { TodoTask } from '@ostral/core/tasks/task';
import { CheckCheck } from 'lucide-react';
import { useState } from 'react';
import { Button } from '../../ui/button';
import { Collapsible } from '../../ui/collapse-transition';
import { DisclosureButton } from './disclosure-button';
import { TaskList } from './task-list';

const PAGE_SIZE = 10;

export function PagedCompletedSection({
  items,
  showProjectMenu,
}: {
  items: readonly TodoTask[];
  showProjectMenu?: boolean;
}) {
  const [shownCount, setShownCount] = useState(0);
  if (items.length === 0) return null;
  const expanded = shownCount > 0;
  // With 23 items the button offers 10, then 3. The last click sets `shownCount` to 30, past the
  // end, which `slice` allows; `nextCount` is then -7 and the button goes.
  const nextCount = Math.min(PAGE_SIZE, items.length - shownCount);
  return (
    <div>
      <DisclosureButton
        icon={CheckCheck}
        label="Completed"
        count={items.length}
        expanded={expanded}
        onToggle={() => setShownCount(expanded ? 0 : PAGE_SIZE)}
      />
      <Collapsible open={expanded}>
        <TaskList tasks={items.slice(0, shownCount)} showProjectMenu={showProjectMenu} />
        {nextCount > 0 && (
          <Button
            variant="ghost"
            size="xs"
            className="-ml-2 text-muted-foreground"
            onClick={() => setShownCount(shownCount + PAGE_SIZE)}
          >
            Show {nextCount} more
          </Button>
        )}
      </Collapsible>
    </div>
  );
}
