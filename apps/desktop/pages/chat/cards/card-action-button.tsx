/*
 * Draws one card action as a small button in the matching variant of the shared `Button`. A
 * primary button can take the brand colour from `--card-brand`, which an element around it has to
 * define, as `BrandedCardShell` does.
 */
import type { ReactNode } from 'react';
import { Button } from '../../ui/button';
import { cn } from '../../ui/cn';

export interface CardAction {
  label: string;
  variant: 'primary' | 'secondary' | 'ghost';
  /**
   * Called without the click event.
   */
  onClick: () => void;
  icon?: ReactNode;
  disabled?: boolean;
  /**
   * Shown as a tooltip, and only while `disabled` is true.
   */
  disabledReason?: string;
}

const BUTTON_VARIANTS = { primary: 'default', secondary: 'outline', ghost: 'ghost' } as const;

export function CardActionButton(props: CardAction & { useBrandColor?: boolean }) {
  const { label, variant, onClick, icon, disabled, disabledReason, useBrandColor } = props;
  return (
    // A disabled button takes no pointer events, so its reason needs an element around it.
    <span
      title={disabled ? disabledReason : undefined}
      className={cn('inline-flex', disabled && 'cursor-not-allowed')}
    >
      <Button
        size="sm"
        variant={BUTTON_VARIANTS[variant]}
        disabled={disabled}
        className={cn(
          variant === 'primary' && useBrandColor && 'bg-(--card-brand) text-white hover:bg-(--card-brand)/90',
        )}
        onClick={() => onClick()}
      >
        {icon}
        {label}
      </Button>
    </span>
  );
}
