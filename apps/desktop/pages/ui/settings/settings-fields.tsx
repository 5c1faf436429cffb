/*
 * Builds the labelled text fields of the settings: a single-line input, and a text area with an
 * optional counter. Both hand their label, description, error and action to one shared frame and
 * put the control inside it. One id ties the parts together: the label points to it, and the error
 * paragraph carries it with `-error` added, which the control names in `aria-describedby`. Callers
 * receive the new text itself and not the event.
 */
import { Eye, EyeOff } from 'lucide-react';
import { type ComponentProps, type ReactNode, type Ref, useId, useState } from 'react';
import { cn } from '../cn';
import { IconButton } from '../icon-button';
import { TextArea } from '../text-area';
import { TextInput } from '../text-input';
import { type SettingProps, SettingsDescription, SettingsLabel, settingPadding } from './settings-row';

interface FieldProps extends Partial<SettingProps> {
  /**
   * Undefined, null and an empty string all mean that there is no error.
   */
  error?: string | null;
  /** Stands to the right of the field. */
  action?: ReactNode;
}

/**
 * The children stand in a positioned box of their own, without the action. The reveal button and
 * the counter are placed against that box, so they stay over the field when an action stands
 * beside it.
 */
function Field({
  id,
  label,
  description,
  error,
  action,
  className,
  inCard = false,
  children,
}: FieldProps & { id: string; children: ReactNode }) {
  return (
    <div className={cn('flex flex-col gap-2', settingPadding(inCard), className)}>
      {(label || description) && (
        <div>
          {label && <SettingsLabel htmlFor={id}>{label}</SettingsLabel>}
          <SettingsDescription>{description}</SettingsDescription>
        </div>
      )}
      <div className="flex items-start gap-2">
        <div className="relative min-w-0 flex-1">{children}</div>
        {action}
      </div>
      {error && (
        <p id={`${id}-error`} role="alert" className="text-destructive-text text-xs">
          {error}
        </p>
      )}
    </div>
  );
}

interface SettingsInputProps extends FieldProps, Omit<ComponentProps<'input'>, 'onChange' | 'ref'> {
  onChange?: (text: string) => void;
  inputRef?: Ref<HTMLInputElement>;
}

/**
 * What remains in `input` is spread last and overrides the attributes set here, such as
 * `aria-describedby`.
 */
export function SettingsInput({
  label,
  description,
  error,
  action,
  className,
  inCard,
  onChange,
  inputRef,
  type = 'text',
  id: givenId,
  ...input
}: SettingsInputProps) {
  const generatedId = useId();
  // A caller gives an id when something outside the field has to refer to it.
  const id = givenId ?? generatedId;
  const [revealed, setRevealed] = useState(false);
  // Goes by the requested type and not by the one in use. A revealed password has the type `text`,
  // and its button must stay so that it can be hidden again.
  const isPassword = type === 'password';
  return (
    <Field {...{ id, label, description, error, action, className, inCard }}>
      <TextInput
        id={id}
        ref={inputRef}
        type={isPassword && revealed ? 'text' : type}
        aria-invalid={Boolean(error)}
        aria-describedby={error ? `${id}-error` : undefined}
        className={cn(isPassword && 'pr-9')}
        onChange={(event) => onChange?.(event.target.value)}
        {...input}
      />
      {isPassword && (
        <IconButton
          label={revealed ? 'Hide' : 'Show'}
          tooltip={null}
          tabIndex={-1}
          className="absolute top-1 right-1"
          onClick={() => setRevealed(!revealed)}
        >
          {revealed ? <EyeOff /> : <Eye />}
        </IconButton>
      )}
    </Field>
  );
}

interface SettingsTextareaProps extends FieldProps, Omit<ComponentProps<'textarea'>, 'onChange'> {
  /**
   * Required, unlike in a plain text area, because the counter reads its length.
   */
  value: string;
  onChange: (text: string) => void;
  /** Only shown, as a counter: the text is never cut. */
  maxLength?: number;
}

export function SettingsTextarea({
  label,
  description,
  error,
  action,
  className,
  inCard,
  onChange,
  maxLength,
  rows = 4,
  ...area
}: SettingsTextareaProps) {
  const id = useId();
  // The limit itself is allowed: with a `maxLength` of 10, ten characters pass and eleven turn the
  // counter red and mark the field invalid. Length counts UTF-16 units, so many an emoji counts as
  // two. The limit is not passed on to the text area, where the browser would stop the typing.
  const isTooLong = maxLength !== undefined && area.value.length > maxLength;
  return (
    <Field {...{ id, label, description, error, action, className, inCard }}>
      <TextArea
        id={id}
        rows={rows}
        aria-invalid={Boolean(error) || isTooLong}
        aria-describedby={error ? `${id}-error` : undefined}
        className={cn('field-sizing-fixed min-h-30 resize-y', maxLength !== undefined && 'pb-7')}
        onChange={(event) => onChange(event.target.value)}
        {...area}
      />
      {maxLength !== undefined && (
        <span
          className={cn(
            'pointer-events-none absolute right-3 bottom-2 text-xs tabular-nums',
            isTooLong ? 'text-destructive-text' : 'text-muted-foreground',
          )}
        >
          {area.value.length}/{maxLength}
        </span>
      )}
    </Field>
  );
}
