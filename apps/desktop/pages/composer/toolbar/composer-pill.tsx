/*
 * Draws the shared button of the toolbar's controls, with an optional icon, label, chevron and
 * tooltip. A variant combines two questions, whether there is room and whether something is
 * selected, and decides both the classes and how much of the label is visible. Callers usually get
 * it from the helper, and other button props pass through to the element.
 */
import { ChevronDown } from 'lucide-react';
import type { ComponentProps, ReactNode } from 'react';
import { cn } from '../../ui/cn';
import { Tooltip, TooltipPanel, TooltipTrigger } from '../../ui/tooltip';
import { FadeOverflowText } from './fade-overflow-text';

/**
 * The keys are also the PillVariant type and the data-variant attribute, which the toolbar's
 * styles select on. Renaming one means changing that selector too.
 */
const LOOKS = {
  'collapsed-empty': 'shrink-0 px-1.5 text-muted-foreground hover:text-foreground',
  'collapsed-selected': 'mx-0.5 bg-background px-2 shadow-minimal',
  'expanded-empty': 'px-2 text-muted-foreground hover:text-foreground',
  'expanded-selected': 'px-2',
};

type PillVariant = keyof typeof LOOKS;

/** An empty session has room to spell its controls out. */
export function pillVariant(isExpanded: boolean, isSelected: boolean): PillVariant {
  // Two booleans give the four keys of LOOKS: true and false make "expanded-empty", false and true
  // make "collapsed-selected".
  return `${isExpanded ? 'expanded' : 'collapsed'}-${isSelected ? 'selected' : 'empty'}`;
}

interface ComposerPillProps extends ComponentProps<'button'> {
  icon?: ReactNode;
  label: string;
  variant?: PillVariant;
  indicator?: 'none' | 'chevron';
  tooltip?: ReactNode;
  menuState?: 'closed' | 'open';
}

export function ComposerPill({
  icon,
  label,
  variant = 'collapsed-empty',
  indicator = 'none',
  tooltip,
  menuState = 'closed',
  className,
  ...props
}: ComposerPillProps) {
  // Both expanded variants show the label in a plain span, and "collapsed-selected" shows it with
  // a fading edge. "collapsed-empty" shows the icon alone, so the aria-label is then what names
  // the button.
  const isExpanded = variant.startsWith('expanded');
  // The remaining props are spread after the fixed ones, so a caller can replace the type or
  // aria-label. The label span has to stay a direct child of the button, because the toolbar hides
  // it through a child selector. An open menu drops the tooltip panel, so the two do not overlap.
  return (
    <Tooltip>
      <TooltipTrigger asChild>
        <button
          type="button"
          aria-label={label}
          data-variant={variant}
          className={cn(
            'focus-ring inline-flex h-7 min-w-0 select-none items-center gap-1.5 rounded-md text-sm transition-colors hover:bg-foreground/5 disabled:pointer-events-none disabled:opacity-50 [&>svg]:shrink-0',
            LOOKS[variant],
            className,
            menuState === 'open' && 'bg-foreground/5',
          )}
          {...props}
        >
          {icon}
          {variant === 'collapsed-selected' && (
            <FadeOverflowText fadeWidth={20} className="max-w-35">
              {label}
            </FadeOverflowText>
          )}
          {isExpanded && <span className="max-w-30 truncate">{label}</span>}
          {isExpanded && indicator === 'chevron' && (
            <ChevronDown className="-ml-0.5 size-3 text-muted-foreground" />
          )}
        </button>
      </TooltipTrigger>
      {tooltip && menuState === 'closed' && <TooltipPanel side="top">{tooltip}</TooltipPanel>}
    </Tooltip>
  );
}
