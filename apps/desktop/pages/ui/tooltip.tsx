import { Tooltip as Primitive } from 'radix-ui';
import { type ComponentProps, createContext, type ReactElement, type ReactNode, useContext } from 'react';
import { cn } from './cn';
import { isUsingKeyboard } from './focus-trail';
import { Kbd } from './kbd';

const HasProviderContext = createContext(false);

export function TooltipProvider({ delayDuration = 0, ...props }: ComponentProps<typeof Primitive.Provider>) {
  return (
    <HasProviderContext value={true}>
      <Primitive.Provider delayDuration={delayDuration} disableHoverableContent {...props} />
    </HasProviderContext>
  );
}

/** Brings its own provider where there is none, so a control with a tooltip can stand on any page. */
export function Tooltip(props: ComponentProps<typeof Primitive.Root>) {
  const root = <Primitive.Root {...props} />;
  return useContext(HasProviderContext) ? root : <TooltipProvider>{root}</TooltipProvider>;
}

/** A closing menu or an opening dialog moves the focus here. Only who uses the keyboard wants a tooltip then. */
export function TooltipTrigger(props: ComponentProps<typeof Primitive.Trigger>) {
  return <Primitive.Trigger onFocus={(event) => isUsingKeyboard() || event.preventDefault()} {...props} />;
}

export function TooltipPanel({
  className,
  sideOffset = 4,
  ...props
}: ComponentProps<typeof Primitive.Content>) {
  return (
    <Primitive.Portal>
      <Primitive.Content
        data-slot="tooltip-content"
        sideOffset={sideOffset}
        collisionPadding={8}
        className={cn(
          'dark z-tooltip max-w-xs animate-fade-in select-none rounded-md bg-background/92 px-2 py-1 text-foreground text-xs shadow-medium backdrop-blur-md data-[state=closed]:animate-fade-out',
          className,
        )}
        {...props}
      />
    </Primitive.Portal>
  );
}

interface WithTooltipProps {
  /** Without content the child stands alone. */
  content: ReactNode;
  shortcut?: string | null;
  side?: 'top' | 'right' | 'bottom' | 'left';
  children: ReactElement;
}

export function WithTooltip({ content, shortcut, side, children }: WithTooltipProps) {
  if (!content) return children;
  return (
    <Tooltip>
      <TooltipTrigger asChild>{children}</TooltipTrigger>
      <TooltipPanel side={side} className={shortcut ? 'flex items-center gap-2 pr-1' : undefined}>
        {content}
        {shortcut && <Kbd>{shortcut}</Kbd>}
      </TooltipPanel>
    </Tooltip>
  );
}
