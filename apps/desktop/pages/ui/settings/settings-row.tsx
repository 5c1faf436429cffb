/*
 * Lays out one setting as a row, with its label and description on the left and a control on the
 * right. The plain row, the toggle and the select share one set of classes, so they line up in the
 * same card. The rows keep no state: values come in as props, and changes go out through the
 * callbacks. The label, the description and the padding are also used by the other kinds of
 * setting.
 */
import { type ReactNode, useId } from 'react';
import { cn } from '../cn';
import { Label } from '../label';
import { SearchableSelect, type SearchableSelectProps } from '../searchable-select';
import { Switch } from '../switch';

export interface SettingProps {
  label: ReactNode;
  description?: ReactNode;
  className?: string;
  /** Inside a `SettingsCard` a row brings its own padding at the sides. */
  inCard?: boolean;
}

/**
 * Outside a card there is no padding at the sides, so the text lines up with whatever surrounds
 * it.
 */
export function settingPadding(inCard: boolean): string {
  return inCard ? 'px-4 py-3.5' : 'py-3';
}

/** Inside a narrow `@container/rows`, the control goes under its label. */
const STACKED_WHEN_NARROW = '@max-sm/rows:flex-col @max-sm/rows:items-stretch @max-sm/rows:gap-1.5';

/** Without this much room beside it, the control wraps. */
const LABEL = 'min-w-32 flex-1';

/**
 * A row counts as being in a card unless told otherwise. The default also applies when a component
 * passes on an `inCard` that its caller left out.
 */
function rowClasses(inCard = true): string {
  return cn(
    'flex w-full flex-wrap items-center justify-between gap-x-4 gap-y-1.5 text-left',
    STACKED_WHEN_NARROW,
    settingPadding(inCard),
  );
}

export const SettingsLabel = Label;

/**
 * Returns nothing for an empty description, so callers can pass theirs on unchecked. It is a span
 * shown as a block because it also stands inside labels and buttons, where HTML allows no `div`.
 */
export function SettingsDescription({ children, className }: { children: ReactNode; className?: string }) {
  return children ? (
    <span className={cn('block font-normal text-muted-foreground text-sm', className)}>{children}</span>
  ) : null;
}

interface SettingsRowProps extends SettingProps {
  children?: ReactNode;
  action?: ReactNode;
  /** Makes the whole row a button. */
  onClick?: () => void;
}

/**
 * With `onClick` the whole row is a button, so `children` and `action` must then hold nothing that
 * can be pressed itself: HTML allows no button inside another. They are compared with null, so a
 * value of 0 is still shown.
 */
export function SettingsRow({
  label,
  description,
  children,
  action,
  onClick,
  className,
  inCard,
}: SettingsRowProps) {
  const content = (
    <>
      <span className={LABEL}>
        <span className="block font-medium text-sm">{label}</span>
        {/* Whole, since only the end of a long path or address may tell it from another. */}
        <SettingsDescription className="wrap-anywhere">{description}</SettingsDescription>
      </span>
      {(children != null || action != null) && (
        <span className="flex shrink-0 items-center gap-3">
          {children}
          {action}
        </span>
      )}
    </>
  );
  if (!onClick) return <div className={cn(rowClasses(inCard), className)}>{content}</div>;
  // The handler is called without the event, which one with an optional parameter would otherwise
  // take for its argument.
  return (
    <button
      type="button"
      className={cn(rowClasses(inCard), 'cursor-pointer transition-colors hover:bg-foreground/3', className)}
      onClick={() => onClick()}
    >
      {content}
    </button>
  );
}

interface SettingsToggleProps extends SettingProps {
  checked: boolean;
  onCheckedChange: (checked: boolean) => void;
  disabled?: boolean;
}

/**
 * The label is tied to the switch, so a press on the text toggles it too. A disabled row is dimmed
 * as a whole, and the switch gives up its own dimming; together they would leave it at 0.5 × 0.5 =
 * 0.25.
 */
export function SettingsToggle({ label, description, className, inCard, ...control }: SettingsToggleProps) {
  const id = useId();
  return (
    <div className={cn(rowClasses(inCard), control.disabled && 'opacity-50', className)}>
      <SettingsLabel htmlFor={id} className="min-w-0 flex-1">
        {label}
        <SettingsDescription>{description}</SettingsDescription>
      </SettingsLabel>
      <Switch id={id} className="disabled:opacity-100" {...control} />
    </div>
  );
}

export function SettingsSelect<Value extends string>({
  label,
  description,
  className,
  inCard,
  ...select
}: SettingProps & SearchableSelectProps<Value>) {
  // Marks the label text alone, so the longer description is not part of what the select refers
  // to.
  const labelId = useId();
  return (
    <div className={cn(rowClasses(inCard), className)}>
      <div className={LABEL}>
        <div id={labelId} className="font-medium text-sm">
          {label}
        </div>
        <SettingsDescription>{description}</SettingsDescription>
      </div>
      <SearchableSelect aria-describedby={labelId} {...select} />
    </div>
  );
}
