/*
 * Frames a card with a tinted header, a scrolling body and a footer that appears only when there
 * are actions. The brand colour becomes two CSS variables, one for each theme, and the classes
 * pick one of them as `--card-brand` for the header and the buttons.
 */
import type { ReactNode } from 'react';
import { cn } from '../../ui/cn';
import { type CardAction, CardActionButton } from './card-action-button';

interface BrandedCardShellProps {
  icon?: ReactNode;
  title: string;
  tag?: string;
  brandColor?: string | { light: string; dark?: string };
  actions?: CardAction[];
  /**
   * In pixels, 400 by default. It limits the body alone, so the header and footer stay in view
   * while the content scrolls.
   */
  maxHeight?: number;
  /** Primary actions are disabled while this is false. */
  sourceConnected?: boolean;
  className?: string;
  children: ReactNode;
}

export function BrandedCardShell(props: BrandedCardShellProps) {
  const {
    icon,
    title,
    tag,
    brandColor = 'var(--accent)',
    actions = [],
    maxHeight = 400,
    sourceConnected = true,
  } = props;
  // The string `red` gives `red` in both themes, and so does `{ light: 'red' }`.
  const { light, dark = light } = typeof brandColor === 'string' ? { light: brandColor } : brandColor;
  // Tests the prop itself, because the local `brandColor` already has its default. Without a brand
  // colour the header still gets the accent tint, but its text and the primary buttons keep their
  // usual colours.
  const useBrandColor = props.brandColor !== undefined;
  return (
    <section
      className={cn(
        'overflow-hidden rounded-lg bg-card shadow-minimal [--card-brand:var(--brand-light)] dark:[--card-brand:var(--brand-dark)]',
        props.className,
      )}
      style={{ '--brand-light': light, '--brand-dark': dark }}
    >
      <header
        className={cn(
          'flex items-center gap-2 bg-(--card-brand)/5 px-4 py-2.5',
          useBrandColor && 'text-(--card-brand)',
        )}
      >
        {icon && <span className="flex shrink-0 [&_svg]:size-4">{icon}</span>}
        <h3 className="flex-1 truncate font-medium">{title}</h3>
        {tag && <span className="max-w-50 truncate font-mono text-2xs text-muted-foreground">{tag}</span>}
      </header>
      <div className="overflow-y-auto dark:mask-y-from-[calc(100%-12px)]" style={{ maxHeight }}>
        {props.children}
      </div>
      {actions.length > 0 && (
        <footer className="flex justify-end gap-2 border-t px-3 py-2.5">
          {actions.map((action) => {
            // An action's own `disabledReason` wins over the message about the source. The key
            // below joins variant and label, so that pair must be unique within a card.
            const isBlocked = action.variant === 'primary' && !sourceConnected;
            return (
              <CardActionButton
                key={`${action.variant}:${action.label}`}
                {...action}
                disabled={action.disabled || isBlocked}
                disabledReason={action.disabledReason ?? (isBlocked ? 'Source not connected' : undefined)}
                useBrandColor={useBrandColor}
              />
            );
          })}
        </footer>
      )}
    </section>
  );
}
