import type { IntegrationListItem } from '@ostral/core/integrations/integration';
import type { ReviewItem } from '@ostral/core/tasks/review-item';
import { Inbox } from 'lucide-react';
import { Button } from '../../ui/button';
import { cn } from '../../ui/cn';
import { AppSourceIcon } from '../../ui/icons/app-source-icon';

export function ReviewItemIcon({ integration }: { integration: IntegrationListItem | undefined }) {
  if (!integration) return <Inbox className="size-3.5 shrink-0 text-muted-foreground" />;
  return <AppSourceIcon app={{ ...integration, kind: integration.type }} size="xs" chromeless />;
}

interface ReviewItemRowProps {
  item: ReviewItem;
  integration: IntegrationListItem | undefined;
  busy: boolean;
  onDismiss(): void;
  onTurnIntoTodo?: () => void;
}

export function ReviewItemRow({ item, integration, busy, onDismiss, onTurnIntoTodo }: ReviewItemRowProps) {
  return (
    <li
      className={cn(
        'group/item flex h-8 items-center gap-2 rounded-md pr-1 pl-7 hover:bg-foreground/3',
        busy && 'opacity-60',
      )}
    >
      <span className="flex size-5 shrink-0 items-center justify-center rounded-[5px] bg-foreground/5">
        <ReviewItemIcon integration={integration} />
      </span>
      <span className="min-w-0 flex-1 truncate text-sm" title={item.title}>
        {item.title}
      </span>
      <span className="flex shrink-0 opacity-0 transition-opacity focus-within:opacity-100 group-hover/item:opacity-100">
        {onTurnIntoTodo && (
          <Button variant="ghost" size="xs" disabled={busy} onClick={onTurnIntoTodo}>
            Add todo
          </Button>
        )}
        <Button
          variant="ghost"
          size="xs"
          aria-label={`Dismiss ${item.title}`}
          disabled={busy}
          onClick={onDismiss}
        >
          Dismiss
        </Button>
      </span>
    </li>
  );
}
