/*
 * Groups settings under a heading and draws the card that holds them. The section puts its title,
 * badge, description and action above whatever children it gets, and the card lines up its
 * children with thin dividers between them. Neither needs the other.
 */
import { Children, type ComponentProps, Fragment, isValidElement, type ReactNode } from 'react';
import { cn } from '../cn';

interface SettingsSectionProps {
  title: ReactNode;
  description?: ReactNode;
  titleBadge?: ReactNode;
  action?: ReactNode;
  /**
   * `danger` colours only the title.
   */
  variant?: 'default' | 'danger';
  className?: string;
  children?: ReactNode;
}

export function SettingsSection({
  title,
  description,
  titleBadge,
  action,
  variant,
  className,
  children,
}: SettingsSectionProps) {
  return (
    <section className={cn('flex flex-col gap-3', className)}>
      <div className="flex flex-wrap items-end justify-between gap-x-4 gap-y-2 px-1">
        <div className="min-w-0 grow basis-52">
          <div className="flex items-center gap-2">
            <h3
              className={cn(
                'font-semibold text-base tracking-tight',
                variant === 'danger' && 'text-destructive-text',
              )}
            >
              {title}
            </h3>
            {titleBadge}
          </div>
          {description && <div className="text-muted-foreground text-sm">{description}</div>}
        </div>
        {action && <div className="shrink-0">{action}</div>}
      </div>
      {children}
    </section>
  );
}

/**
 * `Children.toArray` drops null, undefined and booleans, and the filter drops empty strings, so a
 * row left out by a condition leaves no stray divider: A, false, '' and B give A, one divider and
 * B. A fragment counts as a single child and gets no dividers between its own rows.
 */
export function SettingsCard({
  divided = true,
  className,
  children,
  ...props
}: ComponentProps<'div'> & { divided?: boolean }) {
  return (
    <div className={cn('overflow-hidden rounded-xl bg-card shadow-minimal', className)} {...props}>
      {Children.toArray(children)
        .filter((child) => child !== '')
        .map((child, index) => (
          <Fragment key={isValidElement(child) ? child.key : index}>
            {divided && index > 0 && (
              <div data-slot="settings-divider" className="mx-4 h-px bg-foreground/7" />
            )}
            {child}
          </Fragment>
        ))}
    </div>
  );
}
