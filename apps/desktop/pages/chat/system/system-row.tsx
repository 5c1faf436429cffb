import type { SystemEntry } from '@ostral/core/transcript/session-entry';
import type { SystemSubtype } from '@ostral/core/transcript/system-subtypes';
import type { ComponentProps, ReactNode } from 'react';
import { cn } from '../../ui/cn';

export interface SystemRowProps<Subtype extends SystemSubtype> {
  entry: SystemEntry<Subtype>;
}

interface SystemRowFrameProps extends ComponentProps<'div'> {
  subtype: SystemSubtype;
  icon?: ReactNode;
}

/** The line that every system row is drawn in. The icon stays beside the first line of a text that wraps. */
export function SystemRow({ subtype, icon, className, children, ...props }: SystemRowFrameProps) {
  return (
    <div
      data-entry-type="system"
      data-subtype={subtype}
      className={cn('flex items-start gap-2 py-0.5 text-muted-foreground leading-5', className)}
      {...props}
    >
      {icon && <span className="flex h-5 shrink-0 items-center gap-2 [&>svg]:size-3.5">{icon}</span>}
      {children}
    </div>
  );
}

export const SYSTEM_PANEL = 'min-w-0 flex-1 space-y-1 rounded-lg bg-foreground/2 px-3 py-2.5 shadow-minimal';
