/*
 * Shows a plan with a menu for accepting it, either as it is or with compaction. The card decides
 * nothing itself: each choice calls the matching callback from its props. The plan's text is
 * rendered as Markdown, and an entry without text shows the menu alone.
 */
import { Check, ChevronDown, ListTodo } from 'lucide-react';
import { MarkdownRenderer } from '../../rich-content/markdown/markdown-renderer';
import { DropdownItem, DropdownMenu, DropdownPanel, DropdownTrigger } from '../../ui/dropdown-menu';
import { BrandedCardShell } from '../cards/branded-card-shell';
import { SystemRow, type SystemRowProps } from './system-row';

interface PlanResolutionCardProps extends SystemRowProps<'ostral_plan_resolution'> {
  /**
   * Both callbacks are optional. The menu lists its two choices regardless, and selecting one
   * without a callback does nothing.
   */
  onAccept?: () => void;
  onAcceptWithCompact?: () => void;
}

/** A plan from a transcript of the older format. */
export function PlanResolutionCard({ entry, onAccept, onAcceptWithCompact }: PlanResolutionCardProps) {
  // Built on each render so that the items hold the current callbacks. The titles double as React
  // keys and must stay distinct. A further choice needs only another entry here, since the menu is
  // drawn from this list.
  const choices = [
    { title: 'Accept', hint: 'Execute the plan immediately', onSelect: onAccept },
    {
      title: 'Accept & Compact',
      hint: 'Works best for complex, longer plans',
      onSelect: onAcceptWithCompact,
    },
  ];
  return (
    <SystemRow subtype={entry.subtype} className="flex-col">
      {entry.plan_text && (
        <BrandedCardShell icon={<ListTodo />} title="Plan" className="w-full text-foreground">
          <MarkdownRenderer className="select-text px-4 py-3 text-base">{entry.plan_text}</MarkdownRenderer>
        </BrandedCardShell>
      )}
      <DropdownMenu>
        <DropdownTrigger className="focus-ring group/plan flex h-7 items-center gap-1.5 rounded-md bg-success/10 px-2.5 font-medium text-success-text text-xs">
          <Check className="size-3.5" />
          Accept Plan
          <ChevronDown className="size-3.5 transition-transform duration-150 group-aria-expanded/plan:rotate-180" />
        </DropdownTrigger>
        <DropdownPanel align="end" minWidth="min-w-70">
          {choices.map(({ title, hint, onSelect }) => (
            <DropdownItem
              key={title}
              className="h-auto flex-col items-start gap-0 py-1.5"
              onSelect={() => onSelect?.()}
            >
              <span className="font-medium">{title}</span>
              <span className="text-muted-foreground text-xs">{hint}</span>
            </DropdownItem>
          ))}
        </DropdownPanel>
      </DropdownMenu>
    </SystemRow>
  );
}
