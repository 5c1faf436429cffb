/*
 * Offers a choice of one among several cards, each built around a native radio input. The group
 * shares its value, its callback and a generated input name through a context. A card compares its
 * own value with the group's to see whether it is checked, and reports a pick to the callback. The
 * choice is not stored here, so the mark moves only when the parent passes a new value.
 */
import { AnimatePresence, motion, useReducedMotion } from 'motion/react';
import { createContext, type ReactNode, useContext, useId } from 'react';
import { cn } from '../cn';
import { type SettingProps, SettingsDescription } from './settings-row';
import { SettingsCard } from './settings-section';

interface RadioGroupState<Value extends string = string> {
  /**
   * Undefined leaves every card unchecked.
   */
  value: Value | undefined;
  /**
   * Declared as a method, whose parameter TypeScript checks loosely. A group with a narrow
   * `Value`, such as a union of two strings, can therefore go into the context, which is typed for
   * any string.
   */
  onValueChange(value: Value): void;
}

/**
 * Null tells a card that it stands outside a group.
 */
const GroupContext = createContext<(RadioGroupState & { name: string }) | null>(null);

interface SettingsRadioGroupProps<Value extends string> extends RadioGroupState<Value> {
  children: ReactNode;
  className?: string;
  'aria-label'?: string;
}

export function SettingsRadioGroup<Value extends string>({
  value,
  onValueChange,
  ...card
}: SettingsRadioGroupProps<Value>) {
  // Radio inputs with one name form a native group, in which the arrow keys move the choice. A
  // generated name keeps two groups on the same page apart.
  const name = useId();
  return (
    <GroupContext value={{ name, value, onValueChange }}>
      <SettingsCard role="radiogroup" {...card} />
    </GroupContext>
  );
}

interface SettingsRadioCardProps extends SettingProps {
  value: string;
  icon?: ReactNode;
  badge?: ReactNode;
  disabled?: boolean;
  /** Opens below the row while the card is checked. */
  expandedContent?: ReactNode;
  /** `selected` and `onClick` serve a card outside a group. */
  selected?: boolean;
  /**
   * Runs on the input's change event, so pressing a card that is already checked does not call it.
   */
  onClick?: () => void;
}

/**
 * The invisible input covers the whole label, so that a press anywhere on the row and the keyboard
 * both reach the native control. The expanded content lies outside the label: a press in it does
 * not pick the card, and focus in it does not draw the card's ring.
 */
export function SettingsRadioCard({
  value,
  label,
  description,
  icon,
  badge,
  disabled,
  expandedContent,
  className,
  selected = false,
  onClick,
  inCard,
}: SettingsRadioCardProps) {
  // Serves as the input name of a card without a group. Such cards are unrelated to the browser,
  // and their parent has to see to it that only one is selected.
  const id = useId();
  const group = useContext(GroupContext);
  // With reduced motion the content opens and closes at once. A card that is checked from the
  // start shows its content without an animation either way.
  const reducedMotion = useReducedMotion();
  // Inside a group `selected` has no effect.
  const checked = group ? group.value === value : selected;

  return (
    <div
      className={cn(
        'ring-ring ring-inset first:rounded-t-[inherit] last:rounded-b-[inherit] has-[>label_:focus-visible]:ring-1',
        !group && !inCard && 'overflow-hidden rounded-xl! bg-card shadow-minimal',
        disabled && 'opacity-50',
        className,
      )}
    >
      <label
        className={cn(
          'relative flex items-start gap-3.5 px-4 py-3.5 transition-colors',
          disabled ? 'cursor-not-allowed' : 'cursor-pointer hover:bg-foreground/2',
        )}
      >
        <input
          type="radio"
          name={group?.name ?? id}
          value={value}
          checked={checked}
          disabled={disabled}
          className="absolute inset-0 size-full cursor-[inherit] appearance-none opacity-0"
          onChange={() => (group ? group.onValueChange(value) : onClick?.())}
        />
        <span
          className={cn(
            'mt-0.5 flex size-4 shrink-0 items-center justify-center rounded-full border-[1.5px]',
            checked ? 'border-foreground bg-foreground' : 'border-foreground/35',
          )}
        >
          {checked && <span className="size-1.5 rounded-full bg-background" />}
        </span>
        <span className="min-w-0 flex-1">
          <span className="flex items-center gap-2 font-medium text-sm">
            {label}
            {badge}
          </span>
          <SettingsDescription>{description}</SettingsDescription>
        </span>
        {icon && <span className="shrink-0 self-center text-muted-foreground">{icon}</span>}
      </label>
      <AnimatePresence initial={false}>
        {checked && expandedContent && (
          <motion.div
            className="overflow-hidden"
            initial={{ height: 0, opacity: 0 }}
            animate={{ height: 'auto', opacity: 1 }}
            exit={{ height: 0, opacity: 0 }}
            transition={reducedMotion ? { duration: 0 } : { type: 'spring', stiffness: 500, damping: 40 }}
          >
            <div className="ml-[30px] px-4 pt-px pb-4">{expandedContent}</div>
          </motion.div>
        )}
      </AnimatePresence>
    </div>
  );
}
