/*
 * Draws the body of an error toast: an icon, a title with an error badge, and one line of message.
 */
import { CircleAlert } from 'lucide-react';
import { StatusBadge } from './status-badge';

export interface ErrorToastContent {
  title: string;
  message: string;
}

export function ErrorToastBody({ title, message }: ErrorToastContent) {
  // `min-w-0` lets the text column shrink below its content, without which `truncate` could not
  // cut long text. The full message remains readable as the paragraph's `title`.
  return (
    <div className="flex w-[356px] max-w-full gap-2.5 rounded-[10px] bg-popover-solid px-3.5 py-3 text-foreground text-sm shadow-floating">
      <CircleAlert className="mt-0.5 size-4 shrink-0 text-destructive" />
      <div className="min-w-0">
        <div className="flex items-center gap-2">
          <span className="truncate font-medium">{title}</span>
          <StatusBadge variant="error" size="sm">
            Error
          </StatusBadge>
        </div>
        <p title={message} className="truncate text-muted-foreground">
          {message}
        </p>
      </div>
    </div>
  );
}
