/*
 * Shows how many replies a message has and, where their content is at hand, a button that unfolds
 * them. The count and the loaded replies are separate values, so the block can show a bare count
 * or say how many replies are absent. Replies are drawn with the plain message view, so a reply's
 * own thread is not unfolded in turn.
 */
import type { ContextMessage } from '@ostral/action-cards-core/context-message';
import { ChevronDown, MessageSquare } from 'lucide-react';
import { useState } from 'react';
import { cn } from '../../ui/cn';
import { Collapsible } from '../../ui/collapse-transition';
import { ContextMessageView, contextMessageKey } from './context-message-view';

const LINE = 'mt-1.5 flex items-center gap-1 text-muted-foreground text-xs';

const replyNoun = (count: number) => (count === 1 ? 'reply' : 'replies');

export function ThreadRepliesBlock({ message }: { message: ContextMessage }) {
  // The defaults apply to undefined alone. Without a stated count, the number of loaded replies is
  // used.
  const { threadReplies = [], replyCount = threadReplies.length } = message;
  const [isExpanded, setExpanded] = useState(false);
  if (replyCount < 1) return null;

  const label = `${replyCount} ${replyNoun(replyCount)}`;
  // There is a count but nothing to unfold, so it is plain text and not a button.
  if (threadReplies.length === 0) {
    return (
      <p className={LINE}>
        <MessageSquare className="size-3" />
        {label}
      </p>
    );
  }
  // With a count of 5 and two replies loaded, the list ends in "3 more replies not shown". At zero
  // or below that line is left out.
  const hidden = replyCount - threadReplies.length;
  return (
    <>
      <Collapsible open={isExpanded}>
        <div className="mt-2 space-y-2 border-t border-dashed pt-2">
          {threadReplies.map((reply, index) => (
            <ContextMessageView key={contextMessageKey(reply, index)} message={reply} />
          ))}
          {hidden > 0 && <p className={LINE}>{`${hidden} more ${replyNoun(hidden)} not shown`}</p>}
        </div>
      </Collapsible>
      <button
        type="button"
        aria-expanded={isExpanded}
        className={cn(LINE, 'focus-ring rounded-sm hover:text-foreground')}
        onClick={() => setExpanded(!isExpanded)}
      >
        {label}
        <ChevronDown className={cn('size-3 transition-transform duration-200', isExpanded && 'rotate-180')} />
      </button>
    </>
  );
}
